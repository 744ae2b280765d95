/*
 * A small English catalog: `app` and `nav` whole, of the other areas just single texts under
 * nested keys.
 */
import type { windowTexts as reference } from '../zh_cn/window_texts';
import { app } from './app';
import { nav } from './nav';

export const windowTexts: typeof reference = {
  app,
  nav,
  settings: { space: { navBrowser: 'Browser', tabDaemon: 'Daemon' } },
  triggers: { title: 'Triggers' },
  localProjects: { title: 'Projects' },
  chat: { filePreview: 'File Preview' },
};
