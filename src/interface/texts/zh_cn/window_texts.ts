import { app } from './app';
import { nav } from './nav';

/** All that the window's first picture says. It comes before the rest of the catalog, which takes these from here. */
export const windowTexts = {
  app,
  nav,
  settings: { space: { navBrowser: '浏览器', tabDaemon: '守护进程' } },
  triggers: { title: '触发器' },
  localProjects: { title: '项目' },
  chat: { filePreview: '文件预览' },
};
