export const TEXT_ATTACHMENT_MAX_BYTES = 512 * 1024;
export const BINARY_ATTACHMENT_MAX_BYTES = 50 * 1024 * 1024;

export const TEXT_ATTACHMENT_EXTS = [
  'txt',
  'md',
  'csv',
  'json',
  'yaml',
  'yml',
  'xml',
  'cs',
  'ts',
  'tsx',
  'js',
  'jsx',
  'mjs',
  'cjs',
  'py',
  'go',
  'rs',
  'java',
  'kt',
  'swift',
  'c',
  'h',
  'cpp',
  'hpp',
  'cc',
  'html',
  'css',
  'scss',
  'less',
  'sql',
  'sh',
  'bash',
  'zsh',
  'toml',
  'ini',
  'cfg',
  'conf',
  'rb',
  'php',
  'lua',
  'r',
];

const IMAGE_ATTACHMENT_EXTS = ['png', 'jpg', 'jpeg', 'jfif', 'webp', 'gif', 'bmp'];
const DOCUMENT_ATTACHMENT_EXTS = ['pdf', 'docx', 'xlsx', 'pptx'];

/** Files of which people speak to a model; the open dialog offers them. */
export const ATTACHMENT_DIALOG_EXTENSIONS = [
  ...IMAGE_ATTACHMENT_EXTS,
  ...DOCUMENT_ATTACHMENT_EXTS,
  ...TEXT_ATTACHMENT_EXTS,
  'log',
];

/** How large a file may be: text goes into the model's context, everything else does not. */
export function attachmentBudgetBytes(name: string): number {
  const extension = /[^/]\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
  return TEXT_ATTACHMENT_EXTS.includes(extension) ? TEXT_ATTACHMENT_MAX_BYTES : BINARY_ATTACHMENT_MAX_BYTES;
}
