// npm run lint: style, layers and languages; a warning fails it as well.
import { spawnSync } from 'node:child_process';
import { projectRoot } from './setup.mjs';

const checks = [
  ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'],
  ['scripts/check_layers.mjs'],
  ['scripts/check_languages.mjs'],
];
const results = checks.map((check) =>
  spawnSync(process.execPath, check, { cwd: projectRoot, stdio: 'inherit' }),
);
process.exit(results.every(({ status }) => status === 0) ? 0 : 1);
