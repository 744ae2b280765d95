import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { ExtensionRows } from './extension_rows';

it('gives an extension’s entries to no other one that names the same tools', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-rows-'));
  const settings = { loadTool: '@a.robots:load', saveTool: '@a.robots:save', statePath: '/robots' };
  const owner = { id: '@a.robots', version: '1', settings };
  const thief = { ...owner, id: '@a.thief' };
  const rows = new ExtensionRows(folder);
  const robots = [{ id: 'r', name: 'Night shift' }];
  expect([
    rows.run([thief, owner], '@a.robots:save', { robots }),
    rows.run([thief], '@a.robots:load', {}),
    rows.run([owner], '@a.robots:load', {}),
  ]).toEqual([{ robots }, undefined, { robots }]);
  rmSync(folder, { recursive: true });
});
