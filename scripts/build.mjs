// Builds what changed since the last build: the interface's pages, the host, the bridge script and the daemon.
import { createHash } from 'node:crypto';
import {
  chmodSync,
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { deflateRawSync, gzipSync } from 'node:zlib';
import { requireWritable } from './setup.mjs';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const output = join(root, 'dist');
const stampFile = join(output, 'build-stamps.json');

function filesBelow(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    // On Windows all that lies in OneDrive is listed as links.
    const found = entry.isSymbolicLink() ? lstatSync(path) : entry;
    if (found.isDirectory()) return filesBelow(path);
    return found.isFile() && !/\.test\.tsx?$/.test(path) ? [path] : [];
  });
}

/** One digest over names and contents. */
function fingerprint(folders, files = []) {
  const digest = createHash('sha256');
  const found = folders.flatMap((folder) => filesBelow(join(root, folder)).sort());
  for (const file of [...found, ...files.map((name) => join(root, name))]) {
    digest.update(relative(root, file)).update('\0').update(readFileSync(file)).update('\0');
  }
  return digest.digest('hex');
}

/**
 * Runs in a script that holds its parts as texts, and starts the first one; each is compiled when it is wanted. All of
 * them at once would take longer than everything else that happens at the start.
 */
function startPacked(packed, first) {
  const load = process.getBuiltinModule;
  const { compileFunction, constants } = load('node:vm');
  const loaded = {};
  const requirePart = (name) => {
    if (!(name in packed)) return load(name);
    if (!loaded[name]) {
      const part = { exports: {} };
      loaded[name] = part;
      const text = load('node:zlib').inflateRawSync(Buffer.from(packed[name], 'base64')).toString();
      const run = compileFunction(text, ['require', 'module', 'exports'], {
        filename: name,
        importModuleDynamically: constants.USE_MAIN_CONTEXT_DEFAULT_LOADER,
      });
      run(requirePart, part, part.exports);
    }
    return loaded[name].exports;
  };
  requirePart(first);
}

/**
 * Makes one file of a script and the parts that it loads. It may lie anywhere, and a manifest in some folder above it
 * decides whether Node takes it for a module or a plain script: it runs as either.
 */
const inOneFile = {
  name: 'in-one-file',
  generateBundle(_options, files) {
    const script = Object.values(files).find(({ isEntry }) => isEntry);
    const packed = {};
    for (const part of Object.values(files)) {
      packed[`./${part.fileName}`] = deflateRawSync(part.code).toString('base64');
      if (part !== script) delete files[part.fileName];
    }
    const values = `${JSON.stringify(packed)}, './${script.fileName}'`;
    script.code = `#!/usr/bin/env node\n(${startPacked})(${values});\n`;
  },
};

/** One file for Node or for a page's first script, without a page around it; parts that load later lie beside it. */
async function bundle(entry, outputFile, { format, isNode, hasLaterParts = false, plugins = [] }) {
  const { build } = await import('vite');
  await build({
    configFile: false,
    root,
    logLevel: 'warn',
    publicDir: false,
    plugins,
    define: {
      'process.env.NODE_ENV': JSON.stringify('production'),
      // Scripts have none; packages that ask for it do without.
      ...(format === 'cjs' ? { 'import.meta': '{}', __dirname: "''" } : {}),
    },
    ...(isNode ? { ssr: { noExternal: true } } : {}),
    build: {
      ssr: isNode ? entry : undefined,
      outDir: dirname(outputFile),
      emptyOutDir: false,
      copyPublicDir: false,
      target: isNode ? 'node20' : 'chrome120',
      minify: false,
      rollupOptions: {
        input: join(root, entry),
        output: {
          format,
          entryFileNames: basename(outputFile),
          codeSplitting: hasLaterParts,
          chunkFileNames: '[name].js',
          ...(format === 'iife' ? { name: 'tessarinBridgeScript' } : {}),
        },
      },
    },
  });
}

const targets = {
  interface: {
    inputs: ['src/interface', 'src/shared'],
    async build(folder) {
      const { build } = await import('vite');
      await build({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn', build: { outDir: folder } });
    },
  },
  host: {
    inputs: ['src/host', 'src/platform', 'src/shared'],
    build: (folder) =>
      bundle('src/host/main/main.ts', join(folder, 'main.js'), {
        format: 'es',
        isNode: true,
        hasLaterParts: true,
      }),
  },
  bridge: {
    inputs: ['src/bridge', 'src/shared'],
    build: (folder) =>
      bundle('src/bridge/bridge.ts', join(folder, 'bridge.js'), { format: 'iife', isNode: false }),
  },
  daemon: {
    inputs: ['src/daemon', 'src/shared'],
    async build(folder) {
      await bundle('src/daemon/main.ts', join(folder, 'reraviziv'), {
        format: 'cjs',
        isNode: true,
        hasLaterParts: true,
        plugins: [inOneFile],
      });
      chmodSync(join(folder, 'reraviziv'), 0o755);
    },
  },
};

/** The host and the bridge with an echo, for looking at the application and for its tests. */
const testBuild = {
  inputs: ['src/host', 'src/platform', 'src/bridge', 'src/shared'],
  async build(folder) {
    await bundle('src/host/main/test_build.ts', join(folder, 'host/main.js'), {
      format: 'es',
      isNode: true,
      hasLaterParts: true,
    });
    await bundle('src/bridge/test_build.ts', join(folder, 'bridge/bridge.js'), {
      format: 'iife',
      isNode: false,
    });
  },
};

function readStamps() {
  try {
    return JSON.parse(readFileSync(stampFile, 'utf8'));
  } catch {
    return {};
  }
}

const PAUSES_MS = process.platform === 'win32' ? [50, 100, 200, 400, 800, 1600, 3200] : [];

/** On Windows a virus scanner that reads what was just built keeps its folder from being moved. */
async function move(from, to) {
  for (const pause of PAUSES_MS) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (!['EPERM', 'EACCES', 'EBUSY'].includes(error.code) || existsSync(to)) throw error;
    }
    await wait(pause);
  }
  renameSync(from, to);
}

/** Ends the start, and removes the folders that it would leave behind. */
function giveUp({ message }, ...folders) {
  console.error(`What was just built can't be put into its place: ${message}`);
  console.error('If a virus scanner is still reading it, start again in a minute.');
  for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  process.exit(1);
}

/** Builds beside the present files and then takes their place: someone may be running them. */
async function buildInto(folder, build) {
  const [next, previous] = ['next', 'previous'].map((name) => `${folder}.${name}-${process.pid}`);
  await build(next);
  try {
    if (existsSync(folder)) await move(folder, previous);
    await move(next, folder);
  } catch (error) {
    giveUp(error, next, previous);
  }
  rmSync(previous, { recursive: true, force: true });
}

const common = ['package-lock.json', 'vite.config.ts', 'scripts/build.mjs'];

const DAY_MS = 24 * 3_600_000;

const isAlive = (processId) => {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
};

/** Whether nobody has asked for it for a day, and none of the processes that it names still runs. */
function isForgotten(folder) {
  const { mtimeMs } = statSync(folder, { throwIfNoEntry: false }) ?? {};
  const users = join(folder, 'users');
  return (
    mtimeMs < Date.now() - DAY_MS && !(existsSync(users) && readdirSync(users).map(Number).some(isAlive))
  );
}

/**
 * A folder for this state of the sources: several may ask for it side by side, and none takes away what another one
 * runs.
 */
async function keepState(kind, state, fill) {
  const states = join(root, '.cache', kind);
  const folder = join(states, state.slice(0, 16));
  if (existsSync(folder)) {
    try {
      utimesSync(folder, new Date(), new Date());
    } catch {
      // Another user's. It runs all the same.
    }
    return folder;
  }
  requireWritable(states);
  mkdirSync(states, { recursive: true });
  for (const path of readdirSync(states).map((name) => join(states, name)))
    if (isForgotten(path)) rmSync(path, { recursive: true, force: true });
  const next = `${folder}.next-${process.pid}`;
  await fill(next);
  try {
    await move(next, folder);
  } catch (error) {
    if (!existsSync(folder)) giveUp(error, next);
    // Another one was faster, with the same content.
    rmSync(next, { recursive: true, force: true });
  }
  return folder;
}

/** For tests. Answers the executable. */
async function buildTestDaemon() {
  const { inputs, build } = targets.daemon;
  return join(await keepState('daemon', fingerprint(inputs, common), build), 'reraviziv');
}

/**
 * The application as it is built now, in a folder that the next build leaves alone: it reads its files for as long as
 * it runs. Whoever starts it there notes the process with `noteUser`.
 */
export function keepBuild() {
  const parts = [...Object.keys(targets), 'build-meta.json'].map((name) => join('dist', name));
  const stamps = readStamps();
  const state = createHash('sha256');
  for (const file of ['package.json', 'dist/build-meta.json']) state.update(readFileSync(join(root, file)));
  for (const name of Object.keys(targets)) state.update(stamps[name]);
  return keepState('builds', state.digest('hex'), (folder) => {
    for (const part of ['package.json', 'build', ...parts])
      cpSync(join(root, part), join(folder, part), { recursive: true });
  });
}

export function noteUser(folder, processId) {
  try {
    mkdirSync(join(folder, 'users'), { recursive: true });
    writeFileSync(join(folder, 'users', String(processId)), '');
  } catch {
    // Another user's folder.
  }
}

/** Builds the targets whose sources changed; answers their names. */
export async function buildChanged({ withTestBuild = false } = {}) {
  const built = [];
  for (const [name, target] of Object.entries({
    ...targets,
    ...(withTestBuild ? { 'test-build': testBuild } : {}),
  })) {
    const stamp = fingerprint(target.inputs, common);
    if (readStamps()[name] === stamp && existsSync(join(output, name))) continue;
    requireWritable(output);
    mkdirSync(output, { recursive: true });
    await buildInto(join(output, name), target.build);
    built.push(name);
    writeFileSync(stampFile, `${JSON.stringify({ ...readStamps(), [name]: stamp }, null, 2)}\n`);
  }
  if (built.length > 0 || !existsSync(join(output, 'build-meta.json'))) {
    const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
    const record = {
      appVersion: version,
      // An update is for the same main version of the runtime.
      electronBaseVersion: process.versions.node,
      mainProcessHash: readStamps().host,
      rendererHash: '',
    };
    writeFileSync(join(output, 'build-meta.json'), `${JSON.stringify(record, null, 2)}\n`);
  }
  return built;
}

/** How much a window loads before it can show anything. */
function describeEntryScripts() {
  const [head] = readFileSync(join(output, 'interface/index.html'), 'utf8').split('</head>');
  const paths = [
    ...head.matchAll(/<(?:script type="module"|link rel="modulepreload")[^>]* (?:src|href)="([^"]+)"/g),
  ];
  const scripts = paths.map(([, path]) => readFileSync(join(output, 'interface', path)));
  const [size, compressed] = [scripts, scripts.map((script) => gzipSync(script))].map(
    (files) => `${Math.round(files.reduce((sum, { length }) => sum + length, 0) / 1000)} kB`,
  );
  return `Scripts of the interface's first picture: ${size}, compressed ${compressed}.`;
}

const isCommand = process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href;
if (isCommand && process.argv[2] === '--test-daemon') {
  console.log(await buildTestDaemon());
} else if (isCommand) {
  const built = await buildChanged();
  console.log(built.length > 0 ? `Built: ${built.join(', ')}.` : 'Nothing changed since the last build.');
  console.log(describeEntryScripts());
}
