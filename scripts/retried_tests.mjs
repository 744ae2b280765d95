/** Names the tests that passed only when they were run once more. */
export default class RetriedTests {
  onTestCaseResult(test) {
    if (test.diagnostic()?.flaky)
      console.log(`Needed its retry: ${test.module.relativeModuleId} > ${test.fullName}`);
  }
}
