// npm run types: checks every project, also when an earlier one has errors.
import { spawnSync } from 'node:child_process';
import { projectRoot } from './setup.mjs';

const results = ['host', 'interface', 'tests'].map((name) =>
  spawnSync(process.execPath, ['node_modules/typescript/bin/tsc', '-p', `tsconfig.${name}.json`], {
    cwd: projectRoot,
    stdio: 'inherit',
  }),
);
process.exit(results.every(({ status }) => status === 0) ? 0 : 1);
