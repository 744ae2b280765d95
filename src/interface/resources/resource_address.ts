export const PROJECT_SCHEMES = ['image', 'video', 'audio', 'file'] as const;
type ProjectScheme = (typeof PROJECT_SCHEMES)[number];

const UNSUPPORTED_SCHEMES = ['memory', 'skill', 'context', 'browser', 'agent', 'shell'] as const;

type RejectionReason =
  | 'empty'
  | 'unknown-scheme'
  | 'javascript'
  | 'data'
  | 'blob'
  | 'app-scheme'
  | 'invalid-path'
  | 'absolute-file';

/** The target of an address in a message, a tool's result or a preview. */
export type ResourceLocator =
  | { kind: 'project'; scheme: ProjectScheme; path: string }
  | { kind: 'attachment'; scheme: 'attachment'; attachmentId: string; path: string }
  | { kind: 'task'; scheme: 'task'; taskId: string; index: number; filename: string; path: string }
  | { kind: 'http'; href: string }
  | { kind: 'unsupported'; scheme: (typeof UNSUPPORTED_SCHEMES)[number] }
  | { kind: 'rejected'; scheme: string; reason: RejectionReason };

const REJECTED_SCHEMES = new Map<string, RejectionReason>([
  ['javascript', 'javascript'],
  ['vbscript', 'javascript'],
  ['data', 'data'],
  ['blob', 'blob'],
  ['tessarin', 'app-scheme'],
  ['tessarin-file', 'app-scheme'],
  ['yurn', 'app-scheme'],
  ['yurn-file', 'app-scheme'],
]);

/** Stands in a name that was never encoded, such as `100%.txt`. */
const BARE_PERCENT = /%(?![\da-f]{2})/gi;

/** The address of a file, whose name may hold what means something else in an address. */
export const addressOfPath = (path: string, scheme: ProjectScheme = 'file'): string =>
  `${scheme}://${path.replace(/[%#?]/g, encodeURIComponent)}`;

/** The text that an encoded one stands for, or null when it stands for none. */
function decode(text: string, decodeText: (text: string) => string): string | null {
  try {
    return decodeText(text);
  } catch {
    return null;
  }
}

const decodePath = (place: string) =>
  decode(place.replace(/[#?].*$/s, '').replace(BARE_PERCENT, '%25'), decodeURIComponent)
    ?.replaceAll('\\', '/')
    .replace(/^\.\//, '')
    .replace(/\/+$/, '');

/** Without those that are meant in the file. */
const withoutLines = (path: string) => path.replace(/:\d+([-:]\d+)?$/, '');

const WHOLE_PATH = /^(\/|[a-z]:[\\/])/i;

/** The path on this computer that an address names, such as `file:///home/me/a.md`; null when it names none. */
export function wholePathOf(address: string): string | null {
  const [, place = ''] = /^(?:file|image|video|audio):\/\/(.*)$/is.exec(address.trim()) ?? [];
  const path = WHOLE_PATH.test(place) ? decodePath(place.replace(/^\/(?=[a-z]:[\\/])/i, '')) : '';
  return path ? withoutLines(path) : null;
}

export function parseResourceLocator(address: unknown): ResourceLocator {
  const text = String(address ?? '').trim();
  const [, writtenScheme = '', rest = ''] = text.match(/^([a-z][a-z0-9+.-]*):(.*)$/is) ?? [];
  const scheme = writtenScheme.toLowerCase();
  const reject = (reason: RejectionReason): ResourceLocator => ({ kind: 'rejected', scheme, reason });

  if (text === '') return reject('empty');
  const reason = REJECTED_SCHEMES.get(scheme);
  if (reason) return reject(reason);
  if (scheme === 'http' || scheme === 'https') {
    const address = `${scheme}:${rest}`;
    return URL.canParse(address) ? { kind: 'http', href: new URL(address).href } : reject('invalid-path');
  }
  if (scheme === 'task') return parseTaskArtifact(rest) ?? reject('invalid-path');
  const unsupported = UNSUPPORTED_SCHEMES.find((name) => name === scheme);
  if (unsupported) return { kind: 'unsupported', scheme: unsupported };
  const projectScheme = PROJECT_SCHEMES.find((name) => name === scheme);
  if (!projectScheme && scheme !== 'attachment') return reject('unknown-scheme');

  if (!rest.startsWith('//')) return reject('invalid-path');
  // The project's own folder `repo` is also written as if it lay at the root.
  const place = rest.slice(projectScheme && /^\/\/\/repo(\/|$)/.test(rest) ? 3 : 2);
  if (WHOLE_PATH.test(place)) return reject('absolute-file');
  const path = decodePath(place);
  if (path === undefined) return reject('invalid-path');

  if (projectScheme) {
    const file = withoutLines(path);
    return file ? { kind: 'project', scheme: projectScheme, path: file } : reject('empty');
  }
  if (path === '') return reject('empty');
  if (path.includes('..') || path.startsWith('/')) return reject('invalid-path');
  return { kind: 'attachment', scheme: 'attachment', attachmentId: path, path };
}

function parseTaskArtifact(rest: string): ResourceLocator | null {
  const [, id = '', index = '', name = ''] = rest.match(/^\/\/([^/?#]+)\/artifacts\/(\d+)\/([^?#]+)$/) ?? [];
  const taskId = decode(id, decodeURIComponent);
  const filename = decode(name, decodeURIComponent);
  if (!taskId || !filename || taskId.includes('..') || /[\\/]|\.\./.test(filename)) return null;
  return { kind: 'task', scheme: 'task', taskId, index: Number(index), filename, path: filename };
}
