import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './scripts/find_browser.mjs';

/** How long tests wait for what takes its time on a busy machine. */
const patience = {
  setupFiles: [fileURLToPath(new URL('scripts/patient_tests.ts', import.meta.url))],
  expect: { poll: { timeout: 15_000 } },
};

// `*.browser.test.tsx` needs layout, focus or frames and runs in Chromium; everything else runs in Node.
export default defineConfig({
  test: {
    // Read here alone: on a busy machine the first page waits long until its packages are bundled.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          ...patience,
          name: 'node',
          environment: 'node',
          // Some tests start real processes, which takes its time on a busy machine.
          testTimeout: 60_000,
          hookTimeout: 60_000,
          // Pages that they drive may miss a press there. A real fault fails twice, and each retry is named.
          retry: 1,
          // Starting a process for each file would take longer than most files.
          pool: 'threads',
          include: ['src/**/*.test.{ts,tsx}', 'scripts/**/*.test.ts'],
          exclude: ['**/*.browser.test.{ts,tsx}'],
        },
      },
      {
        plugins: [react(), tailwindcss()],
        publicDir: 'src/interface/public',
        // No search for packages looks into workers; one found later reloads the page under its tests.
        optimizeDeps: { entries: ['src/interface/**/*_worker.ts'], include: ['katex/contrib/mhchem'] },
        test: {
          ...patience,
          name: 'browser',
          testTimeout: 60_000,
          // Such a page may miss a key or a frame, which is no fault of what it shows. A real one fails twice.
          retry: 1,
          include: ['src/**/*.browser.test.{ts,tsx}'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findBrowser() ?? 'chromium',
                // Pages make sounds without a press.
                args: ['--autoplay-policy=no-user-gesture-required'],
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          ...patience,
          name: 'application',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 60_000,
          // Each of these runs a host, a daemon and a browser of several processes.
          maxWorkers: '50%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
