// Brings a new machine to the point where the application can be built and run.
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowser } from './find_browser.mjs';

export const projectRoot = resolve(dirname(fileURLToPath(import.meta.url)), '..');

function fail(message) {
  console.error(message);
  process.exit(1);
}

function readPackages(file) {
  try {
    return JSON.parse(readFileSync(join(projectRoot, file), 'utf8')).packages ?? {};
  } catch {
    return {};
  }
}

/** Some are there for one kind of computer each, and the folder may have come from another one. */
const areForThisSystem = ({ os, cpu }) =>
  (!os || os.includes(process.platform)) && (!cpu || cpu.includes(process.arch));

function arePackagesCurrent() {
  const installed = readPackages('node_modules/.package-lock.json');
  if (!Object.values(installed).every(areForThisSystem)) return false;
  return Object.entries(readPackages('package-lock.json')).every(
    ([path, { version, optional }]) =>
      path === '' || installed[path]?.version === version || (optional && !installed[path]),
  );
}

/** After a start as root, what was installed and built belongs to root. */
export function requireWritable(folder) {
  let place = folder;
  while (!existsSync(place)) place = dirname(place);
  const inside = place === folder ? readdirSync(folder) : [];
  for (const path of [place, ...inside.map((name) => join(folder, name))]) {
    try {
      accessSync(path, constants.W_OK);
    } catch ({ code }) {
      if (code !== 'EACCES') continue;
      const project = projectRoot.replaceAll("'", "'\\''");
      fail(`${path} belongs to another user; this makes it yours: sudo chown -R $(id -u) '${project}'`);
    }
  }
}

function run(command, parameters) {
  const { status, error } = spawnSync(command, parameters, {
    cwd: projectRoot,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  });
  return !error && status === 0;
}

function installBrowser() {
  const isDebianRoot = process.getuid?.() === 0 && existsSync('/etc/debian_version');
  if (!isDebianRoot) return;
  console.log('Installing the browser that shows the windows (Debian package chromium) …');
  process.env.DEBIAN_FRONTEND = 'noninteractive';
  run('apt-get', ['update', '-qq']);
  run('apt-get', ['install', '-y', '-qq', 'chromium', 'fonts-noto-cjk', 'fonts-noto-color-emoji']);
}

/** Installs packages and browser where they are missing or old; answers the browser's path. */
export function setUp() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    fail(`tessarin needs Node 20.19 or later; this is ${process.versions.node}.`);
  if (!arePackagesCurrent()) {
    requireWritable(join(projectRoot, 'node_modules'));
    console.log('Installing packages …');
    // Those that build it are wanted in a production environment, too.
    if (!run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--loglevel=error']))
      fail('The packages could not be installed; npm says why above.');
  }
  try {
    if (!findBrowser()) installBrowser();
    const browser = findBrowser();
    if (browser) return browser;
  } catch (error) {
    fail(error.message);
  }
  return fail(
    'tessarin shows its windows with a browser of the Chromium family: install Chromium, Chrome or Edge, or name one in TESSARIN_BROWSER_PATH.',
  );
}
