import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';

/** How a file is shown; `code` is any plain text. */
export type FileKind = 'image' | 'video' | 'audio' | 'pdf' | 'markdown' | 'code' | 'binary';

const setOf = (extensions: string): ReadonlySet<string> => new Set(extensions.split(' '));

const MEDIA: readonly (readonly [kind: 'image' | 'video' | 'audio', extensions: ReadonlySet<string>])[] = [
  ['image', setOf('png jpg jpeg jfif webp gif svg bmp avif ico')],
  ['video', setOf('mp4 webm mov m4v')],
  ['audio', setOf('mp3 wav m4a ogg oga flac aac opus')],
];
const MARKDOWN = setOf('md markdown mdx');
const CODE = setOf(
  'json jsonl json5 ts tsx js jsx mjs cjs svelte vue py rs toml yaml yml css scss less html htm xml sh bash zsh sql txt csv tsv log ini conf env lock diff patch',
);

export const MAX_TEXT_BYTES = 1024 * 1024;
export const MAX_PDF_BYTES = 10 * 1024 * 1024;

/** In lower case; a dot at either end of the name begins none. */
function fileExtensionOf(name = ''): string {
  const trimmed = name.trim();
  const dot = trimmed.lastIndexOf('.');
  return dot > 0 ? trimmed.slice(dot + 1).toLowerCase() : '';
}

export function fileKindOf({ name, mimeType = '' }: Pick<TeamWorkspaceEntry, 'name' | 'mimeType'>): FileKind {
  const mime = mimeType.toLowerCase();
  const extension = fileExtensionOf(name);
  const media = MEDIA.find(([kind, extensions]) => mime.startsWith(`${kind}/`) || extensions.has(extension));
  if (media) return media[0];
  if (mime === 'application/pdf' || extension === 'pdf') return 'pdf';
  if (MARKDOWN.has(extension)) return 'markdown';
  const isText = mime.startsWith('text/') || mime === 'application/json' || CODE.has(extension);
  return isText ? 'code' : 'binary';
}

export const isTextKind = (kind: FileKind): boolean => kind === 'code' || kind === 'markdown';

const canInlineText = (kind: FileKind, sizeBytes = Number.POSITIVE_INFINITY): boolean =>
  isTextKind(kind) && sizeBytes <= MAX_TEXT_BYTES;

/** Whether a file is too large to be read for its preview; pictures and recordings never are. */
export const isTooLarge = (kind: FileKind, sizeBytes?: number): boolean =>
  isTextKind(kind) ? !canInlineText(kind, sizeBytes) : kind === 'pdf' && (sizeBytes ?? 0) > MAX_PDF_BYTES;

/** As a file manager has it: "1 MB", "1.5 KB". */
export function formatFileSize(bytes = Number.NaN): string {
  if (!Number.isFinite(bytes) || bytes < 0) return '—';
  if (bytes < 1024) return `${Math.round(bytes)} B`;
  const units = ['KB', 'MB', 'GB', 'TB'];
  let size = bytes / 1024;
  while (size >= 1024 && units.length > 1) {
    size /= 1024;
    units.shift();
  }
  return `${size < 100 ? Math.round(size * 10) / 10 : Math.round(size)} ${units[0]}`;
}

export function formatFileTime(unixMs?: number): string {
  const time = new Date(unixMs && unixMs > 0 ? unixMs : Number.NaN);
  if (Number.isNaN(time.getTime())) return '—';
  const [month, day, hour, minute] = [
    time.getMonth() + 1,
    time.getDate(),
    time.getHours(),
    time.getMinutes(),
  ].map((value) => String(value).padStart(2, '0'));
  return `${time.getFullYear()}-${month}-${day} ${hour}:${minute}`;
}
