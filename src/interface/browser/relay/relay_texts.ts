import { RELAY_EXTENSION_UPDATE_HINT } from '../../data/browser_operations';
import { useMessages } from '../../texts/message_formatter';
import { createScreenTexts } from '../../texts/screen_texts';
import {
  BROWSER_RELAY_I18N_KEYS,
  RELAY_STATUS_BAR_I18N_KEYS,
  resolveRelayTranslation,
} from './browser_relay_labels';

/** The texts of the relay's settings, by their short names. */
export const formatRelaySetting = (name: keyof typeof BROWSER_RELAY_I18N_KEYS): string =>
  resolveRelayTranslation(BROWSER_RELAY_I18N_KEYS[name]);

/** The texts of the bar in the browser's screen. */
export const formatRelayBar = (name: keyof typeof RELAY_STATUS_BAR_I18N_KEYS): string =>
  resolveRelayTranslation(RELAY_STATUS_BAR_I18N_KEYS[name]);

/** For components: drawn anew when the locale changes. */
export function useRelayTexts() {
  useMessages();
  return { setting: formatRelaySetting, bar: formatRelayBar };
}

const { useTexts } = createScreenTexts({
  'zh-CN': RELAY_EXTENSION_UPDATE_HINT,
  'en-US': 'Outdated: reload the extension on edge://extensions for uploads and other new abilities',
});

/** The hint for a browser with an old relay extension. */
export const useExtensionUpdateHint = useTexts;
