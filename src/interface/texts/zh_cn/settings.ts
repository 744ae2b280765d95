/*
 * Joins the Chinese texts of the settings. Most parts are spread flat into `space`, where a later
 * part would overwrite an equal key of an earlier one.
 */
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
 * `browserRelay` is not spread, so its keys have one more segment, `settings.space.browserRelay`,
 * and can't clash with the others.
 */
export const settings = {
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
    sendMessage: '发送消息',
    newline: '输入换行',
    stopInference: '中止推演',
  },
};
