/*
 * Gives the application's name in the English catalog.
 */
import type { app as reference } from '../zh_cn/app';

export const app: typeof reference = {
  name: 'tessarin',
};
