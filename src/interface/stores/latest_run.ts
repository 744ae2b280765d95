/**
 * For answers that a later question overtakes: each call starts a run and answers whether it is still the latest one.
 * Starting one that asks nothing gives up the run before.
 */
export function createRuns(): () => () => boolean {
  let latest = 0;
  return () => {
    latest += 1;
    const own = latest;
    return () => own === latest;
  };
}
