// How long the conversation takes to follow an event of its stream, and whether a long turn slows it down.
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
const { measureReducer } = await modules.ssrLoadModule('/tests/benchmarks/conversation_reducer.ts');
measureReducer();
await modules.close();
process.exit();
