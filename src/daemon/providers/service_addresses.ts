/** Documents mostly show the whole address of a question. */
const QUESTION_PATH = /\/(chat\/completions|completions|responses|messages)$/;

/** The addresses that somebody may mean: people leave out the version that most interfaces have in their paths. */
export function addressesOf(address: string): readonly string[] {
  const baseUrl = address.trim().replace(/\/+$/, '').replace(QUESTION_PATH, '');
  return /\/v\d+\w*$/.test(baseUrl) ? [baseUrl] : [baseUrl, `${baseUrl}/v1`];
}
