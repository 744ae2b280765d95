// npm run dev: opens the application with an interface that shows changes as soon as they are saved. Host and daemon are
// built as with `npm start`; after a change in them, start it again.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { projectRoot, setUp } from './setup.mjs';

setUp();
const { createServer } = await import('vite');
const server = await createServer({ configFile: join(projectRoot, 'vite.config.ts') });
await server.listen();
const url = `http://localhost:${server.httpServer.address().port}/`;
// While it reads the sources and bundles the libraries, the application would find it too slow and show the built interface.
let askedAt;
do {
  askedAt = performance.now();
  for (const path of ['@id/react', '']) await (await fetch(url + path)).text();
} while (performance.now() - askedAt > 1000);
const application = spawn(
  process.execPath,
  [join(projectRoot, 'scripts/start.mjs'), ...process.argv.slice(2)],
  {
    stdio: 'inherit',
    env: { ...process.env, TESSARIN_ENV: 'dev', TESSARIN_DEV_SERVER_URL: url },
  },
);
// Ctrl+C reaches the application as well, which may have to ask about unsaved work.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => application.kill('SIGTERM'));
application.on('exit', async (code) => {
  await server.close();
  process.exit(code ?? 1);
});
