/** Language ids of the syntax highlighter. */
const DIFF_LANGUAGE_BY_EXTENSION: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ts: 'typescript',
    tsx: 'tsx',
    js: 'javascript',
    mjs: 'javascript',
    cjs: 'javascript',
    jsx: 'jsx',
    svelte: 'svelte',
    vue: 'vue',
    rs: 'rust',
    py: 'python',
    go: 'go',
    java: 'java',
    kt: 'kotlin',
    rb: 'ruby',
    php: 'php',
    css: 'css',
    scss: 'scss',
    less: 'less',
    html: 'html',
    htm: 'html',
    xml: 'xml',
    svg: 'xml',
    json: 'json',
    yaml: 'yaml',
    yml: 'yaml',
    toml: 'toml',
    md: 'markdown',
    mdx: 'mdx',
    sql: 'sql',
    sh: 'shellscript',
    bash: 'shellscript',
  }),
);

/**
 * Goes by what follows the last dot, provided no slash or backslash comes after it: a.b/Makefile
 * has no extension and gives text, while .bash is all extension and gives shellscript.
 */
export function diffLanguageFor(path: string): string {
  const [, extension = ''] = /\.([^./\\]*)$/.exec(path) ?? [];
  // The keys are in lower case, so TSX has to be lowered to be found.
  return DIFF_LANGUAGE_BY_EXTENSION.get(extension.toLowerCase()) ?? 'text';
}
