/*
 * Checks that updates of the space settings run in order and that edits of one expert are merged
 * with what was saved meanwhile. The scripted bridge keeps the settings in a variable and replaces
 * `experts` as a whole, so an update based on an old read would lose entries.
 */
import { expect, it } from 'vitest';
import type { SpaceSettings } from '../../shared/api/space_settings';
import { saveExpert, updateSpaceSettings } from './space_settings_operations';
import { scriptBridge } from './testing/scripted_bridge';

it('saves experts one after the other, so that none is lost', async () => {
  let stored: SpaceSettings = { experts: { a: { name: 'Ada', duty: 'counts' } } };
  const bridge = scriptBridge({
    getSpaceSettings: async () => stored,
    saveSpaceSettings: async (patch) => {
      stored = { ...stored, ...patch };
      return stored;
    },
  });
  // A failing update rejects for its own caller but must not block those queued behind it.
  const failed = updateSpaceSettings(() => {
    throw new Error('no change');
  });
  const saved = [saveExpert('b', { name: ' Bo ', duty: '' }), saveExpert('a', { name: 'Al', duty: 'reads' })];
  await expect(failed).rejects.toThrow('no change');
  expect((await Promise.all(saved))[1]).toEqual({
    a: { name: 'Al', duty: 'reads' },
    b: { name: 'Bo', duty: '' },
  });
  // The stored expert is now Al, who reads. Only the name differs from the opened state, so Ann is
  // saved and the newer duty stays.
  const opened = { name: 'Ada', duty: 'counts' };
  expect((await saveExpert('a', { ...opened, name: 'Ann' }, opened)).a).toEqual({
    name: 'Ann',
    duty: 'reads',
  });
  // An empty name is refused before the update is queued, so not even a read is sent.
  const callCount = bridge.calls.length;
  await expect(saveExpert('c', { name: ' ', duty: '' })).rejects.toThrow('专家名称不能为空。');
  expect(bridge.calls).toHaveLength(callCount);
});
