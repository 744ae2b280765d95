import type { AppUpdatePrefs } from '../../../shared/api/app_update_records';
import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';

const DEFAULT_APP_UPDATE_PREFS: AppUpdatePrefs = {
  baseUrl: '',
  channel: 'stable',
  checkOnStartup: false,
  periodicCheckEnabled: true,
  autoCheckInterval: 'every_4h',
  unattendedAutoUpdate: true,
};

const channels: readonly unknown[] = ['stable', 'beta'] satisfies AppUpdatePrefs['channel'][];
const intervals: readonly unknown[] = [
  'hourly',
  'every_4h',
  'daily',
] satisfies AppUpdatePrefs['autoCheckInterval'][];

export const isAppUpdateChannel = (value: unknown): value is AppUpdatePrefs['channel'] =>
  channels.includes(value);
const isInterval = (value: unknown): value is AppUpdatePrefs['autoCheckInterval'] =>
  intervals.includes(value);

/** The members that are valid; the others stay as they were. */
function layOver(prefs: AppUpdatePrefs, change: JsonRecord): AppUpdatePrefs {
  const { baseUrl, channel, autoCheckInterval } = change;
  const flag = (name: 'checkOnStartup' | 'periodicCheckEnabled' | 'unattendedAutoUpdate') => {
    const value = change[name];
    return typeof value === 'boolean' ? value : prefs[name];
  };
  return {
    baseUrl: typeof baseUrl === 'string' ? baseUrl.trim() : prefs.baseUrl,
    channel: isAppUpdateChannel(channel) ? channel : prefs.channel,
    checkOnStartup: flag('checkOnStartup'),
    periodicCheckEnabled: flag('periodicCheckEnabled'),
    autoCheckInterval: isInterval(autoCheckInterval) ? autoCheckInterval : prefs.autoCheckInterval,
    unattendedAutoUpdate: flag('unattendedAutoUpdate'),
  };
}

/** Earlier versions kept these preferences at the top of the user's document. */
export function parseAppUpdatePrefs(document: JsonRecord): AppUpdatePrefs {
  return layOver(DEFAULT_APP_UPDATE_PREFS, isRecord(document.appUpdate) ? document.appUpdate : document);
}

export function applyAppUpdatePrefsPatch(document: JsonRecord, patch: unknown): JsonRecord {
  const prefs = layOver(parseAppUpdatePrefs(document), recordOf(patch));
  return { ...document, appUpdate: { ...prefs, checkOnStartup: false } };
}
