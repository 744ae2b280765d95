/*
 * English texts for entering an API key in place, typed by the Chinese catalog.
 */
import type { inlineConfig as reference } from '../zh_cn/inline_config';

export const inlineConfig: typeof reference = {
  keyPlaceholder: 'Enter an API key',
  activateBtn: 'Save and enable',
  reconfigure: 'Set up again',
  saved: 'Saved',
};
