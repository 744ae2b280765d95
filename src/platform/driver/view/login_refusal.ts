import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const MANIFEST = {
  manifest_version: 3,
  name: 'Refused log-ins',
  version: '1',
  permissions: ['webRequest', 'webRequestAuthProvider'],
  host_permissions: ['<all_urls>'],
  background: { service_worker: 'refusal.js' },
};

const SCRIPT = `chrome.webRequest.onAuthRequired.addListener(
  ({ isProxy }) => (isProxy ? {} : { cancel: true }),
  { urls: ['<all_urls>'] },
  ['blocking'],
);
`;

/**
 * Writes an extension of the host's own and answers its folder. Where the server of a picture or of a script's request
 * wants a log-in, the browser would ask for it in a window that nobody sees; with this the page gets the refusal. To hold
 * the requests themselves would bring each upload's body to the host.
 */
export function writeLoginRefusal(profilePath: string): string {
  const folder = join(profilePath, 'login-refusal');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(MANIFEST));
  writeFileSync(join(folder, 'refusal.js'), SCRIPT);
  return folder;
}
