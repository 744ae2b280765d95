const chinese = {
  about: '关于 tessarin',
  quit: '退出 tessarin',
  file: '文件',
  fileNewWindow: '新建窗口',
  edit: '编辑',
  undo: '撤销',
  redo: '重做',
  cut: '剪切',
  copy: '复制',
  paste: '粘贴',
  selectAll: '全选',
  view: '视图',
  reload: '重新加载',
  forceReload: '强制重新加载',
  toggleDevTools: '开发者工具',
  resetZoom: '实际大小',
  zoomIn: '放大',
  zoomOut: '缩小',
  window: '窗口',
  minimize: '最小化',
  zoom: '缩放',
  close: '关闭窗口',
  selectProjectDir: '选择本地项目目录',
  selectAttachments: '选择附件',
  windowTitle: 'tessarin - Agent 空间',
};

type NativeTexts = Readonly<Record<keyof typeof chinese, string>>;

const english: NativeTexts = {
  about: 'About tessarin',
  quit: 'Quit tessarin',
  file: 'File',
  fileNewWindow: 'New Window',
  edit: 'Edit',
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'Select All',
  view: 'View',
  reload: 'Reload',
  forceReload: 'Force Reload',
  toggleDevTools: 'Toggle Developer Tools',
  resetZoom: 'Actual Size',
  zoomIn: 'Zoom In',
  zoomOut: 'Zoom Out',
  window: 'Window',
  minimize: 'Minimize',
  zoom: 'Zoom',
  close: 'Close Window',
  selectProjectDir: 'Select Local Project Directory',
  selectAttachments: 'Select attachments',
  windowTitle: 'tessarin - Agent Workspace',
};

/** The texts that the system shows for us: menu, window titles, file dialogs. */
export function nativeTexts(locale: string): NativeTexts {
  return locale === 'en-US' ? english : chinese;
}
