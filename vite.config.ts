import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

// The pages of the interface. Host, bridge script and daemon are bundled by scripts/build.mjs.
const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8'));

export default defineConfig(({ mode }) => ({
  define: {
    'import.meta.env.VITE_APP_ENV': JSON.stringify(mode === 'production' ? 'prod' : 'dev'),
    'import.meta.env.VITE_APP_VERSION': JSON.stringify(version),
  },
  root: fileURLToPath(new URL('src/interface', import.meta.url)),
  base: './',
  plugins: [react(), tailwindcss()],
  build: {
    outDir: fileURLToPath(new URL('dist/interface', import.meta.url)),
    emptyOutDir: true,
    target: 'chrome120',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 1500,
  },
}));
