// How long an event of a running chat takes from the daemon's frame to the page's callback, against a bare loop
// over the same frames.
import { createServer } from 'vite';
import { projectRoot } from './setup.mjs';

const modules = await createServer({
  root: projectRoot,
  configFile: false,
  logLevel: 'warn',
  appType: 'custom',
  server: { middlewareMode: true, hmr: false, watch: null },
  optimizeDeps: { noDiscovery: true },
});
const { measureStreamRoad } = await modules.ssrLoadModule('/tests/benchmarks/stream_road.ts');
await measureStreamRoad();
await modules.close();
process.exit();
