// npm test: sets up, then checks types and lint and runs every test; ends with "N passed, N failed".
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { projectRoot, setUp } from './setup.mjs';

process.env.TESSARIN_BROWSER_PATH = setUp();
const { buildChanged } = await import('./build.mjs');

/** Many times what any step takes: a step that hangs ends with what it has said so far, not in silence. */
const LONGEST_STEP_MINUTES = 15;

/** Runs a script with this Node: the commands that packages bring need a shell on Windows, which takes paths apart. */
function run(...parameters) {
  return new Promise((resolve) => {
    const chunks = [];
    const child = spawn(process.execPath, parameters, {
      cwd: projectRoot,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    const limit = setTimeout(() => {
      chunks.push(Buffer.from(`\nStopped: not done after ${LONGEST_STEP_MINUTES} minutes.`));
      child.kill('SIGKILL');
    }, LONGEST_STEP_MINUTES * 60_000);
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => chunks.push(chunk));
    child.on('error', (error) => resolve({ isGood: false, output: error.message }));
    child.on('exit', (code) => {
      clearTimeout(limit);
      resolve({ isGood: code === 0, output: Buffer.concat(chunks).toString() });
    });
  });
}

let passed = 0;
let failed = 0;

async function check(title, work) {
  const { isGood, output } = await work;
  console.log(`${isGood ? '✓' : '✗'} ${title}`);
  if (isGood) passed += 1;
  else {
    failed += 1;
    console.log(output.trim());
  }
}

const reportFolder = mkdtempSync(join(tmpdir(), 'tessarin-tests-'));

/** Runs test projects and counts what their report says; a run without a report is a failure. */
async function runTests(title, projects) {
  const report = join(reportFolder, `${projects.join('-')}.json`);
  const { isGood, output } = await run(
    'node_modules/vitest/vitest.mjs',
    'run',
    ...projects.flatMap((project) => ['--project', project]),
    '--reporter=default',
    '--reporter=json',
    '--reporter=./scripts/retried_tests.mjs',
    `--outputFile.json=${report}`,
  );
  let counts = { numPassedTests: 0, numFailedTests: 0, numFailedTestSuites: 0 };
  try {
    counts = JSON.parse(readFileSync(report, 'utf8'));
  } catch {
    // The output below says why there is no report.
  }
  passed += counts.numPassedTests;
  failed += counts.numFailedTests;
  if (!isGood && counts.numFailedTests === 0) failed += 1;
  console.log(
    `${isGood ? '✓' : '✗'} ${title}: ${counts.numPassedTests} passed, ${counts.numFailedTests} failed`,
  );
  if (!isGood) console.log(output.trim());
  else
    for (const [line] of output.matchAll(/^(Needed its retry: |.*unexpectedly reloaded ).*$/gm))
      console.log(line);
}

const compiler = 'node_modules/typescript/bin/tsc';
const build = buildChanged({ withTestBuild: true }).then(
  () => ({ isGood: true, output: '' }),
  (error) => ({ isGood: false, output: error.stack }),
);
await Promise.all([
  check('build', build),
  check('types of the host', run(compiler, '-p', 'tsconfig.host.json')),
  check('types of the interface', run(compiler, '-p', 'tsconfig.interface.json')),
  check('types of the tests', run(compiler, '-p', 'tsconfig.tests.json')),
  check('lint', run('scripts/lint.mjs')),
]);
await runTests('rules and services', ['node']);
await runTests('components in the browser', ['browser']);
await runTests('the application as a whole', ['application']);

rmSync(reportFolder, { recursive: true, force: true });
console.log(`${passed} passed, ${failed} failed`);
process.exit(failed > 0 ? 1 : 0);
