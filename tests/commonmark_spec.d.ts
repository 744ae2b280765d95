/**
 * Types the package's examples, each pairing Markdown with its HTML.
 */
declare module 'commonmark-spec' {
  export const tests: readonly { number: number; section: string; markdown: string; html: string }[];
}
