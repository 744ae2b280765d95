// Refuses an import that goes against the arrows of ARCHITECTURE.md.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const source = join(root, 'src');

// Most specific folder first; each layer lists the other layers that it may import.
const layers = [
  ['shared', []],
  ['bridge', ['shared']],
  ['interface', ['shared']],
  ['daemon', ['shared']],
  ['platform', ['shared']],
  ['host/common', ['shared', 'platform']],
  ['host/call', ['shared', 'platform', 'host/common']],
  ['host/domainservice', ['shared', 'platform', 'host/common', 'host/call']],
  ['host/bizservice', ['shared', 'platform', 'host/common', 'host/call', 'host/domainservice']],
  [
    'host/openservice',
    ['shared', 'platform', 'host/common', 'host/call', 'host/domainservice', 'host/bizservice'],
  ],
  [
    'host/main',
    [
      'shared',
      'platform',
      'host/common',
      'host/call',
      'host/domainservice',
      'host/bizservice',
      'host/openservice',
    ],
  ],
];

const layerOf = (path) => layers.find(([name]) => path === name || path.startsWith(`${name}/`));
const importPattern = /(?:\bfrom\s*|\bimport\s*\(?\s*)['"](\.{1,2}\/[^'"]+)['"]/g;
const problems = [];

for (const entry of readdirSync(source, { recursive: true, withFileTypes: true })) {
  if (!entry.isFile() || !/\.tsx?$/.test(entry.name) || /\.test\.tsx?$/.test(entry.name)) continue;
  const file = join(entry.parentPath, entry.name);
  const from = relative(source, file).split(sep).join('/');
  const layer = layerOf(from);
  if (!layer) {
    problems.push(`${from}: belongs to no layer`);
    continue;
  }
  for (const [, target] of readFileSync(file, 'utf8').matchAll(importPattern)) {
    const to = relative(source, resolve(dirname(file), target))
      .split(sep)
      .join('/');
    if (to.startsWith('../node_modules/')) continue; // A file that its package doesn't name.
    const targetLayer = layerOf(to);
    if (targetLayer === layer) continue;
    if (!targetLayer || !layer[1].includes(targetLayer[0])) problems.push(`${from}: may not import ${to}`);
  }
}

for (const problem of problems) console.error(problem);
if (problems.length > 0) process.exit(1);
