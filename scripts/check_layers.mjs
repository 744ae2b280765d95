// Refuses an import that goes against the layers of ARCHITECTURE.md.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const source = join(root, 'src');

/** Names the areas of a line with the folder that they lie in. */
const inFolder = (folder) => (line) =>
  line.replace(/[^ ]+/g, (area) => (area === 'shared' ? area : `${folder}/${area}`));

// Lowest first. A folder imports from itself and from the lines above its own.
const hostLayers = [
  'shared',
  'platform',
  'host/common',
  'host/call',
  'host/domainservice',
  'host/bizservice',
  'host/openservice',
  'host/main',
];
const interfaceLayers = [
  'shared',
  'texts',
  'data design',
  'stores',
  'navigation',
  'resources browser',
  'messages',
  'rich_content',
  'tool_cards',
  'conversation',
  'model_choice',
  'models',
  'providers',
  'composer',
  'session_chat',
  'triggers',
  'capabilities',
  'team_store',
  'groups',
  'workbench assistant agents analytics settings extensions diagnostics',
  'shell',
  // The page itself: the files beside the areas. The gallery shows all of them.
  '. gallery',
].map(inFolder('interface'));

const daemonLayers = [
  'shared',
  'common',
  'state wire model_client',
  'approvals browser companion feedback projects schedules spaces vault',
  'tasks sessions providers',
  'attachments settings',
  'models',
  'agents',
  'chat',
  'scripts queue',
  'extensions triggers teams',
  'capabilities model_answers usage',
  // All of it put together, and how it is reached.
  'server',
  // The process itself: the files beside the areas. Tests start and ask it from outside.
  '. testing',
].map(inFolder('daemon'));

/** What each folder may import, from lists in which the lower layers come first. */
const allowed = new Map();
for (const layers of [hostLayers, interfaceLayers, daemonLayers, ['shared', 'bridge']]) {
  const below = [];
  for (const line of layers) {
    const folders = line.split(' ');
    for (const folder of folders) allowed.set(folder, [...below]);
    below.push(...folders);
  }
}

function layerOf(path) {
  const [top, area] = path.split('/');
  if (!['host', 'interface', 'daemon'].includes(top)) return top;
  return path.split('/').length > 2 ? `${top}/${area}` : `${top}/.`;
}

const importPattern = /(?:\bfrom\s*|\bimport\s*\(?\s*)['"](\.{1,2}\/[^'"]+)['"]/g;
const problems = [];

for (const entry of readdirSync(source, { recursive: true, withFileTypes: true })) {
  if (!entry.isFile() || !/\.tsx?$/.test(entry.name) || /\.test\.tsx?$/.test(entry.name)) continue;
  const file = join(entry.parentPath, entry.name);
  const from = relative(source, file).split(sep).join('/');
  const layer = layerOf(from);
  if (!allowed.has(layer)) {
    problems.push(`${from}: belongs to no layer`);
    continue;
  }
  for (const [, target] of readFileSync(file, 'utf8').matchAll(importPattern)) {
    const to = relative(source, resolve(dirname(file), target))
      .split(sep)
      .join('/');
    if (to.startsWith('../node_modules/')) continue; // A file that its package doesn't name.
    const targetLayer = layerOf(to);
    if (targetLayer !== layer && !allowed.get(layer).includes(targetLayer))
      problems.push(`${from}: may not import ${to}`);
  }
}

for (const problem of problems) console.error(problem);
if (problems.length > 0) process.exit(1);
