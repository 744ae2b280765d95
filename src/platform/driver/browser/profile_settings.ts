import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { type JsonRecord, parseRecord, recordOf } from '../../../shared/api/json_record';
import { moveSync } from '../../move';

const NEVER = 2;
/** Nobody is there. */
const MAIL_ADDRESS = 'https://mail.invalid/?';

function readSettings(path: string): JsonRecord {
  try {
    return parseRecord(readFileSync(path, 'utf8')) ?? {};
  } catch {
    return {};
  }
}

/** For what no argument of the browser does. Only while the browser is off. */
function changeSettings(profilePath: string, group: string, changes: JsonRecord): void {
  const path = join(profilePath, 'Default', 'Preferences');
  const settings = readSettings(path);
  const known = recordOf(settings[group]);
  if (Object.entries(changes).every(([name, value]) => isDeepStrictEqual(known[name], value))) return;
  mkdirSync(dirname(path), { recursive: true });
  // Of a file that is broken off the browser would forget everything.
  const temporary = `${path}.new`;
  writeFileSync(temporary, JSON.stringify({ ...settings, [group]: { ...known, ...changes } }), {
    flush: true,
  });
  moveSync(temporary, path);
}

/**
 * Keeps a profile's browser from looking up and greeting the servers of navigations that are then refused: a host name
 * alone can carry out what a sealed frame knows.
 */
export function forbidPredictions(profilePath: string): void {
  changeSettings(profilePath, 'net', { network_prediction_options: NEVER });
}

/** How large the browser draws all pages; it counts in steps of a fifth. */
export function setPageZoom(profilePath: string, factor: number): void {
  changeSettings(profilePath, 'partition', { default_zoom_level: { x: Math.log(factor) / Math.log(1.2) } });
}

/**
 * Keeps what a browser does for pages of the web from the application's windows. They all have one
 * size, which a size for single addresses would take the place of, speak the user's language already, and tell
 * themselves of the files that they save.
 */
export function forbidPageHelp(profilePath: string): void {
  changeSettings(profilePath, 'partition', { per_host_zoom_levels: {} });
  changeSettings(profilePath, 'translate', { enabled: false });
  changeSettings(profilePath, 'download_bubble', { partial_view_enabled: false });
}

/**
 * Keeps a profile's browser from starting the system's mail program, which it does by itself for any frame of any
 * page. It asks for an address of the web instead, which `readMailRequest` knows.
 */
export function catchMailAddresses(profilePath: string): void {
  const handler = { protocol: 'mailto', url: `${MAIL_ADDRESS}%s`, title: 'mail', default: true };
  changeSettings(profilePath, 'custom_handlers', {
    enabled: true,
    registered_protocol_handlers: [{ ...handler, last_modified: '13300000000000000' }],
  });
}

/** What the browser opens itself, and mails. All other addresses are for other programs. */
const OWN_SCHEMES = [
  'about',
  'blob',
  'chrome',
  'chrome-error',
  'chrome-extension',
  'chrome-untrusted',
  'data',
  'devtools',
  'file',
  'filesystem',
  'http',
  'https',
  'javascript',
  'mailto',
  'view-source',
];

/** Matches an address for which the browser would ask its user whether to start another program. */
export const OTHER_PROGRAM = new RegExp(`^(?!(${OWN_SCHEMES.join('|')}):)[a-z][a-z0-9+.-]*:`, 'i');

/**
 * Keeps a profile's browser from asking whether to start another program, in a window that nobody sees. What leads there
 * gets its page about a failure, so that pages are better kept from trying.
 */
export function refuseOtherPrograms(profilePath: string): void {
  const allowed = OWN_SCHEMES.map((scheme) => (scheme.startsWith('http') ? `${scheme}://*` : `${scheme}:*`));
  changeSettings(profilePath, 'policy', { url_blocklist: ['*'], url_allowlist: allowed });
}

/** Keeps a profile's browser from noting addresses and what is typed into forms: nothing in the application shows or clears that. */
export function keepNoNotes(profilePath: string): void {
  changeSettings(profilePath, 'history', { saving_disabled: true });
  changeSettings(profilePath, 'autofill', { profile_enabled: false });
}

/** The `mailto:` address for which a request stands, if it does. Pages can also ask for any other by themselves. */
export function readMailRequest(url: string): string | undefined {
  if (!url.startsWith(MAIL_ADDRESS)) return undefined;
  try {
    const address = decodeURIComponent(url.slice(MAIL_ADDRESS.length));
    return /^mailto:/i.test(address) ? address : undefined;
  } catch {
    return undefined;
  }
}
