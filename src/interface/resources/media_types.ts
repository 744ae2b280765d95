/*
 * Tells a file's MIME type, its media kind and its highlighting language from its name and, where
 * given, its declared type. A declared type goes first and the extension is asked when that says
 * too little. The media tables serve both the type and the kind, so an extension added there is
 * known to both; languages have their own table and their own, simpler reading of the extension.
 */
import { UNKNOWN_MEDIA_TYPE } from '../../shared/unknown_media_type';
export type MediaKind = 'image' | 'video' | 'audio';

/** By extension. */
const MEDIA_TYPES: Record<MediaKind, ReadonlyMap<string, string>> = {
  audio: new Map([
    ['mp3', 'audio/mpeg'],
    ['wav', 'audio/wav'],
    ['m4a', 'audio/mp4'],
    ['ogg', 'audio/ogg'],
    ['oga', 'audio/ogg'],
    ['flac', 'audio/flac'],
    ['aac', 'audio/aac'],
    ['opus', 'audio/opus'],
  ]),
  image: new Map([
    ['png', 'image/png'],
    ['jpg', 'image/jpeg'],
    ['jpeg', 'image/jpeg'],
    ['jfif', 'image/jpeg'],
    ['gif', 'image/gif'],
    ['webp', 'image/webp'],
    ['svg', 'image/svg+xml'],
    ['avif', 'image/avif'],
  ]),
  video: new Map([
    ['mp4', 'video/mp4'],
    ['webm', 'video/webm'],
    ['mov', 'video/quicktime'],
  ]),
};
const MEDIA_KINDS = ['audio', 'image', 'video'] as const;

/** Extensions whose language has another name. */
const LANGUAGES = new Map(
  Object.entries({
    ts: 'typescript',
    tsx: 'typescript',
    js: 'javascript',
    mjs: 'javascript',
    cjs: 'javascript',
    htm: 'html',
    md: 'markdown',
    py: 'python',
    rs: 'rust',
    cs: 'csharp',
    sh: 'bash',
    zsh: 'bash',
    yml: 'yaml',
  }),
);

/**
 * `Text/HTML; charset=utf-8` becomes `text/html`; a missing type becomes an empty string.
 */
const baseType = (type = '') => (type.split(';')[0] ?? '').trim().toLowerCase();

/** Without its dot; empty when the file name has none. */
function extensionOf(path: string): string {
  // The pattern allows no slash after the dot, so the folder in `a.png/b` lends the file no
  // extension.
  const readEnd = (text: string) => text.match(/\.([^./\\]*)$/)?.[1]?.toLowerCase() ?? '';
  // These signs end the path of an address, and stand in the names of files.
  const extension = readEnd(path.replace(/[?#].*$/s, ''));
  // The shortened path counts only if it ends in a known media extension; otherwise `#` or `?` is
  // taken as part of the name.
  const isKnown = MEDIA_KINDS.some((kind) => MEDIA_TYPES[kind].has(extension));
  return isKnown ? extension : readEnd(path);
}

/** The declared type where it says something, else the type that the file's name tells. */
export function resolveMimeType(path: string, declaredType = ''): string {
  const declared = declaredType.trim();
  const isTelling = !['', UNKNOWN_MEDIA_TYPE].includes(baseType(declared));
  // Returned with its parameters, such as the charset, though they were ignored for the
  // comparison.
  if (isTelling) return declared;
  const extension = extensionOf(path);
  const known = MEDIA_KINDS.map((kind) => MEDIA_TYPES[kind].get(extension)).find(Boolean);
  // An unknown extension keeps the declared generic type, parameters included.
  return known ?? (declared || UNKNOWN_MEDIA_TYPE);
}

export function mediaKindFromMime(type?: string): MediaKind | 'file' {
  return MEDIA_KINDS.find((kind) => baseType(type).startsWith(`${kind}/`)) ?? 'file';
}

/**
 * A declared type that is no media type does not settle it: `text/plain` with `a.png` still gives
 * `image`.
 */
export function mediaKindFromPath(path: string, type?: string): MediaKind | 'file' {
  const declared = mediaKindFromMime(type);
  if (declared !== 'file') return declared;
  const extension = extensionOf(path);
  return MEDIA_KINDS.find((kind) => MEDIA_TYPES[kind].has(extension)) ?? 'file';
}

/**
 * Accepts `music` too, which `MediaKind` does not have.
 */
export function isMediaKind(kind: unknown): boolean {
  return ['image', 'video', 'audio', 'music'].some((known) => known === kind);
}

/** The id of a file's language for highlighting. */
export function languageFromPath(path: string): string {
  const dot = path.lastIndexOf('.');
  if (dot === -1) return 'text';
  const extension = path.slice(dot + 1).toLowerCase();
  // An extension without an entry is itself the language id, as `json` is.
  return LANGUAGES.get(extension) ?? extension;
}

/**
 * Skips empty parts, so `a/b/` gives `b`; a path of slashes alone comes back as it is.
 */
export function basenameOfPath(path: string): string {
  return path.split('/').findLast(Boolean) ?? path;
}
