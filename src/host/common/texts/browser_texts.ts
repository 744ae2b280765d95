/*
 * Words an agent's work in the browser: short labels for what it is doing, and longer answers that
 * say why a step failed and often what to do instead. The table is picked at each call, by the
 * given locale or else by the language shown. Answers that end in a colon are only openings, and
 * make sense once a list follows them.
 */
import { createHostTexts } from './host_texts';

/** An agent's work in the in-app browser, for the user; answers about its pages, for the agent. */
export const browserTexts = createHostTexts({
  'zh-CN': {
    browsing: 'AI 正在浏览页面',
    working: 'AI 正在操作页面',
    hover: '悬停',
    move: '移动',
    click: '点击',
    locate: '定位',
    type: '输入',
    press: '按键',
    scroll: '滚动',
    noClickTarget: '未找到匹配的可见元素。当前页面可点击候选：',
    noField: '未找到匹配的可见输入框。当前页面可交互候选：',
    // The matching fields belong behind the colon, with the full names or numbers that the
    // sentence asks for.
    severalFields: (words: string) => `有多个输入框的名称包含“${words}”，请用完整名称或编号指明其一：`,
    none: '无',
    notWritten: (label: string) => `文本未能写入目标输入框（${label}）`,
    // An empty cover stands for something without a name; the sentence then says “其他内容” instead of
    // showing empty quotation marks.
    covered: (label: string, cover: string) =>
      `“${label}”被${cover ? `“${cover}”` : '其他内容'}遮挡，无法操作`,
    disabled: (label: string) => `“${label}”已停用，无法点击`,
    vanished: (label: string) => `“${label}”已不在页面上`,
    noFileInput: '未找到可用于上传的文件选择框 <input type="file">',
    // newTab=true reads the same in both languages, because it is an argument to pass on and not a
    // word to translate.
    proxyStays: (tabId: string) => `标签页 ${tabId} 分区不可变更，请指定 newTab=true 新建代理标签`,
    browserEnded: '内置浏览器进程意外退出。重新加载即可再次打开此页面。',
    isolationNote:
      '当前为 tessarin 内置浏览器独立会话；若需登录，可调用 browser.open(..., presentToUser: true) 请用户在内置浏览器登录，登录态与智能体实时共享',
  },
  'en-US': {
    browsing: 'AI is browsing',
    working: 'AI is using this page',
    hover: 'Hover',
    move: 'Move',
    click: 'Click',
    locate: 'Find',
    type: 'Type',
    press: 'Press',
    scroll: 'Scroll',
    noClickTarget: 'No visible element matches. What can be clicked on this page: ',
    noField: 'No visible field matches. What can be used on this page: ',
    // The space after the colon is part of the text, so a list can be put directly behind it.
    severalFields: (words: string) =>
      `Several fields have “${words}” in their names. Say which one, by its whole name or reference: `,
    none: 'nothing',
    notWritten: (label: string) => `The text did not get into the field (${label})`,
    covered: (label: string, cover: string) =>
      `“${label}” can’t be reached: ${cover ? `“${cover}”` : 'something else'} lies over it`,
    disabled: (label: string) => `“${label}” is disabled and can’t be pressed`,
    vanished: (label: string) => `“${label}” is no longer on the page`,
    noFileInput: 'This page has no <input type="file"> to upload with',
    proxyStays: (tabId: string) =>
      `Tab ${tabId} can’t change its proxy; use newTab=true to open a tab with another one`,
    browserEnded: 'The in-app browser has ended unexpectedly. Reload to open this page again.',
    isolationNote:
      'This is a session of tessarin’s in-app browser. If a login is needed, call browser.open(..., presentToUser: true) to ask the user to log in there; agents share the login at once',
  },
});
