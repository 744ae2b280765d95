const TEXT_ATTACHMENT_MAX_BYTES = 512 * 1024;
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

/** How large a file may be: text goes into the model's context, everything else does not. */
export function attachmentBudgetBytes(name: string): number {
  const extension = /[^/]\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
  return TEXT_ATTACHMENT_EXTS.includes(extension) ? TEXT_ATTACHMENT_MAX_BYTES : BINARY_ATTACHMENT_MAX_BYTES;
}
