/** A page of an extension runs its own script and talks to nobody: no network, no frames, no forms. */
const POLICY = [
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  'img-src data: blob:',
  'media-src data: blob:',
  'font-src data:',
  "connect-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
  "frame-src 'none'",
].join('; ');

/**
 * The page of a renderer or of a provider's panel, with its policy in front of everything that the extension wrote:
 * behind a tag that only looks like the head, in a comment for instance, it would not hold.
 */
export const sealExtensionDocument = (html: string): string =>
  `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}">${html}`;
