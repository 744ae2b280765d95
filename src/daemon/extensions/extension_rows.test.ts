/*
 * Drives ExtensionRows with hand-made manifests and a list file in a temporary folder. A save
 * passes rows in, and a load gets back what the file's list holds, so the order of the calls
 * matters.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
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

it('keeps no secret, whatever its field is called', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-rows-'));
  // A password input marks a field by its name, or by its key where it has no name: here doorCode,
  // not pin, and hasSpare.
  const elements = {
    pin: { type: 'Input', props: { name: 'doorCode', type: 'password' } },
    hasSpare: { type: 'Input', props: { type: 'password' } },
  };
  const settings = { loadTool: '@a.door:load', saveTool: '@a.door:save', statePath: '/doors' };
  const before = { id: '@a.door', version: '1', settings };
  const manifest = { ...before, settings: { ...settings, spec: { elements } } };
  const rows = new ExtensionRows(folder);
  const doors = [{ id: 'd', name: 'Back', doorCode: '4711', hasSpare: '4712', apiKey: '0815' }];
  // This manifest has no spec yet, so only apiKey counts as secret, by its name; 4711 and 4712 are
  // stored as they are. The load below turns them into flags and writes the list again.
  rows.run([before], '@a.door:save', { doors });
  expect(rows.run([manifest], '@a.door:load', {})).toEqual({
    doors: [{ id: 'd', name: 'Back', hasDoorCode: true, hasHasSpare: true, hasApiKey: true }],
  });
  expect(readFileSync(join(folder, 'extension_rows.json'), 'utf8')).not.toMatch(/471|0815/);
  rmSync(folder, { recursive: true });
});
