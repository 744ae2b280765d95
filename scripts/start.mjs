// npm start: sets up, builds what changed and opens the application.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

const browser = setUp();
const { buildChanged, keepBuild, noteUser } = await import('./build.mjs');
await buildChanged();
const folder = await keepBuild();

const host = spawn(process.execPath, [join(folder, 'dist/host/main.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...process.env, TESSARIN_BROWSER_PATH: browser },
});
noteUser(folder, host.pid);
// Ctrl+C reaches the host as well; it ends everything that it started, and this process waits for it.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => host.kill('SIGTERM'));
host.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
