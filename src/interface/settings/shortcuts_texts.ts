/*
 * Holds the Chinese and English wording of the shortcut list and turns both, through
 * createScreenTexts, into a getter and a hook. The Chinese object sets the shape that the English
 * one has to match. The browser and closeTab entries come from the general catalogs, so a change
 * of wording there shows here too.
 */
import { enUs } from '../texts/en_us/catalog';
import { createScreenTexts } from '../texts/screen_texts';
import { zhCn } from '../texts/zh_cn/catalog';

const chinese = {
  writing: '对话输入',
  queue: '加入队列',
  insert: '指令、文件、技能',
  undo: '撤销',
  redo: '重做',
  window: '窗口',
  back: '后退',
  forward: '前进',
  newWindow: '新建窗口',
  closeWindow: '关闭窗口',
  reload: '重新加载',
  zoom: '放大、缩小、实际大小',
  notifications: '转到通知',
  quit: '退出 tessarin',
  group: '项目组',
  conversation: '对话',
  knowledge: '知识库',
  files: '文件',
  leave: '返回上一级',
  browser: zhCn.settings.space.navBrowser,
  address: '地址栏',
  reloadPage: '重新加载页面',
  newTab: '新建标签页',
  closeTab: zhCn.browserTabs.closeTab,
  pictures: '图片查看',
  otherPicture: '上一张、下一张',
  zoomPicture: '放大、缩小',
  turn: '旋转',
};

/**
 * Derived from the Chinese object, so a text added there fails to compile until English has it as
 * well, and a key that exists just in the English literal is refused.
 */
export type ShortcutsTexts = Readonly<typeof chinese>;

const english: ShortcutsTexts = {
  writing: 'Writing a message',
  queue: 'Queue message',
  insert: 'Command, file, skill',
  undo: 'Undo',
  redo: 'Redo',
  window: 'Window',
  back: 'Back',
  forward: 'Forward',
  newWindow: 'New window',
  closeWindow: 'Close window',
  reload: 'Reload',
  zoom: 'Zoom in, zoom out, actual size',
  notifications: 'Go to notifications',
  quit: 'Quit tessarin',
  group: 'Project group',
  conversation: 'Chat',
  knowledge: 'Knowledge',
  files: 'Files',
  leave: 'One step back',
  browser: enUs.settings.space.navBrowser,
  address: 'Address bar',
  reloadPage: 'Reload page',
  newTab: 'New tab',
  closeTab: enUs.browserTabs.closeTab,
  pictures: 'Pictures',
  otherPicture: 'Previous, next',
  zoomPicture: 'Zoom in, zoom out',
  turn: 'Rotate',
};

export const { getTexts: getShortcutsTexts, useTexts: useShortcutsTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});
