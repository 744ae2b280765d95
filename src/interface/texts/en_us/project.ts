/*
 * English word for an unknown project, typed by the Chinese catalog.
 */
import type { project as reference } from '../zh_cn/project';

export const project: typeof reference = {
  unknown: 'Unknown',
};
