/*
 * English placeholder for the file filter, typed by the Chinese catalog.
 */
import type { files as reference } from '../zh_cn/files';

export const files: typeof reference = {
  filter: 'Filter files…',
};
