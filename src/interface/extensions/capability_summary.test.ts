import { expect, it } from 'vitest';
import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import { collectRuntimeMounts, summarizeExtensionCapabilities } from './capability_summary';

const snapshot: CapabilitySnapshot = {
  skills: [
    { id: '@a/b/writing', extensionId: '@a.b', targetRoot: '/skills' },
    { id: '@a/b/writing', name: 'twice' },
    { id: '@a/b/drawing', extensionId: '@other.package' },
  ],
  tools: [
    { name: '@a/b/list.all', description: 'Lists', parametersSchema: { type: 'object' } },
    { name: '@a.b:unlisted' },
    { name: '@other/package/list.all' },
    { name: 'shell.run' },
  ],
};

it('holds what an extension declares against what a space has mounted of it', () => {
  const mounts = collectRuntimeMounts(snapshot, '@a.b');
  expect(mounts.map(({ id }) => id)).toEqual(['@a/b/writing', '@a/b/list.all', '@a.b:unlisted']);

  const summary = summarizeExtensionCapabilities(
    {
      bundleId: '@a.b',
      skills: ['writing', 'reading'],
      tools: [{ id: '@a.b:list.all', name: 'List' }],
      channels: ['channels/a.wasm'],
      capabilityOwnership: ['tools'],
    },
    mounts,
  );
  const entries = summary.declared.map(({ id, entries: list }) => [id, list.map(({ id: own }) => own)]);
  expect(entries).toEqual([
    ['skill', ['@a/b/writing', '@a/b/reading']],
    ['tool', ['@a.b:list.all']],
    ['channel', ['channels/a.wasm']],
    ['ownership', ['tools']],
  ]);
  expect(summary.declared[0]?.entries).toMatchObject([
    { mountedNow: true, targetRoot: '/skills' },
    { mountedNow: false },
  ]);
  expect(summary.declared[1]?.entries[0]).toMatchObject({
    name: 'List',
    mountedNow: true,
    parametersSchema: '{\n  "type": "object"\n}',
  });
  expect(summary.runtimeOnly).toMatchObject([{ id: 'tool', entries: [{ id: '@a.b:unlisted' }] }]);
  // Declared are 2 skills, 1 tool and 1 channel, without the ownership claim; the one undeclared
  // mount makes 4 + 1 = 5.
  expect(summary).toMatchObject({ declaredCount: 4, mountedCount: 3, uniqueCount: 5 });
});
