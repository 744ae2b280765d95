/*
 * Builds the English settings catalog out of its parts, along with the keyboard texts.
 */
import type { settings as reference } from '../zh_cn/settings';
import { browserProxy } from './settings/browser_proxy';
import { browserRelay } from './settings/browser_relay';
import { contextCompaction } from './settings/context_compaction';
import { devices } from './settings/devices';
import { general } from './settings/general';
import { messageChannels } from './settings/message_channels';
import { models } from './settings/models';
import { providers } from './settings/providers';
import { tools } from './settings/tools';
import { updates } from './settings/updates';
import { usage } from './settings/usage';

/**
 * Ten parts are spread straight into `space` and so share one level of keys, where a later part
 * overrides an earlier one. `browserRelay` stays an object of its own, and its texts are reached
 * one level deeper, as in `settings.space.browserRelay.attachedCountSuffix`.
 */
export const settings: typeof reference = {
  space: {
    ...general,
    ...providers,
    ...models,
    ...tools,
    ...messageChannels,
    ...updates,
    ...devices,
    ...usage,
    ...contextCompaction,
    ...browserProxy,
    browserRelay,
  },
  keyboard: {
    sendMessage: 'Send message',
    newline: 'New line',
    stopInference: 'Stop the turn',
  },
};
