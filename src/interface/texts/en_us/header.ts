/*
 * English label for refreshing, typed by the Chinese catalog.
 */
import type { header as reference } from '../zh_cn/header';

export const header: typeof reference = {
  refresh: 'Refresh',
};
