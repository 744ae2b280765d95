/*
 * Switches YOLO mode on against three scripted hosts: one that saves it, one that answers with the
 * default policy and one that fails. The result and the toast of each are compared in order.
 */
import { expect, it } from 'vitest';
import { DEFAULT_TOOL_POLICY } from '../data/space_settings_operations';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { notify } from '../design/notify';
import { formatMessage } from '../texts/message_formatter';
import { setYoloModeWithToast } from './yolo_mode';

it('tells what the host has saved, not what was asked for', async () => {
  const answers = [
    async () => ({ toolPolicy: { ...DEFAULT_TOOL_POLICY, yoloModeEnabled: true } }),
    async () => ({ toolPolicy: DEFAULT_TOOL_POLICY }),
    async () => {
      throw new Error('No daemon');
    },
  ];
  const results: unknown[] = [];
  for (const saveSpaceSettings of answers) {
    scriptBridge({ getSpaceSettings: async () => ({}), saveSpaceSettings });
    results.push(await setYoloModeWithToast(true));
  }
  // The second is true as well, because saving worked, although its toast says that the mode is
  // off.
  expect(results).toEqual([true, true, false]);
  expect(notify.raw.getHistory().map((toast) => 'title' in toast && toast.title)).toEqual([
    formatMessage('settings.space.yoloEnabledToast'),
    formatMessage('settings.space.yoloDisabledToast'),
    'No daemon',
  ]);
});
