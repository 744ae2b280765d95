import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

// The pages of the interface. Host, bridge script and daemon are bundled by scripts/build.mjs.
const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'));

/** Nothing runs in a window but its own scripts, whatever a message or a file brings along. */
function addContentPolicy(): Plugin {
  return {
    name: 'content-policy',
    // A development server writes scripts of its own into the page.
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const hashes = [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(
          ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
        );
        const policy = [
          `script-src 'self' ${hashes.join(' ')}`,
          "object-src 'none'",
          "base-uri 'none'",
          "form-action 'none'",
        ].join('; ');
        return [
          {
            tag: 'meta',
            attrs: { 'http-equiv': 'Content-Security-Policy', content: policy },
            injectTo: 'head-prepend',
          },
        ];
      },
    },
  };
}

/**
 * One letter outside ASCII makes the engine hold a whole script in wide letters, and read it half as fast. The Chinese
 * catalog has a file of its own and stays as it is: its letters are most of it.
 */
function narrowScripts(): Plugin {
  const escapeLetter = (letter: string) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`;
  return {
    name: 'narrow-scripts',
    apply: 'build',
    generateBundle(_options, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'chunk' || file.name === 'chinese') continue;
        // A backslash before such a letter means nothing, but would take away the meaning of the next one.
        file.code = file.code.replace(/\\[\0-\x7f]|\\?([^\0-\x7f])/g, (text, letter) =>
          letter ? escapeLetter(letter) : text,
        );
      }
    },
  };
}

/** Names the scripts that follow the first picture, so that the page can have them read while it draws that. */
function nameNextScripts(names: readonly string[]): Plugin {
  return {
    name: 'next-scripts',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (_html, { bundle = {} }) =>
        Object.values(bundle)
          .filter((file) => file.type === 'chunk' && names.includes(file.name))
          .map(({ fileName }) => ({
            tag: 'link',
            attrs: { rel: 'next', crossorigin: true, href: `./${fileName}` },
            injectTo: 'body',
          })),
    },
  };
}

export default defineConfig(({ mode }) => ({
  define: {
    'import.meta.env.VITE_APP_ENV': JSON.stringify(mode === 'production' ? 'prod' : 'dev'),
    'import.meta.env.VITE_APP_VERSION': JSON.stringify(version),
  },
  root: fileURLToPath(new URL('src/interface', import.meta.url)),
  base: './',
  plugins: [
    react(),
    tailwindcss(),
    addContentPolicy(),
    narrowScripts(),
    nameNextScripts(['window', 'chinese']),
  ],
  // They fetch parts of themselves later.
  worker: { format: 'es' },
  build: {
    outDir: fileURLToPath(new URL('dist/interface', import.meta.url)),
    emptyOutDir: true,
    target: 'chrome120',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: [
            // Read beside the rest of the first picture's script.
            { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/, priority: 4 },
            { name: 'first_picture', tags: ['$initial'], priority: 3 },
            { name: 'chinese', test: /texts[\\/]zh_cn[\\/]/, priority: 2 },
            // What comes right behind it, in one file rather than in dozens.
            { name: 'window', test: /[\\/](window_parts|page_services)\.tsx?$/, priority: 1 },
          ],
        },
      },
    },
  },
}));
