import type { nav as reference } from '../zh_cn/nav';

export const nav: typeof reference = {
  assets: 'Assets',
  assistant: 'Assistant',
  squad: 'Squad',
  extensions: 'Extensions',
  plugins: 'Extensions',
  workspaceSettings: 'Space settings',
  spaceSettings: 'Space settings',
  checkHealth: 'Check API health',
  flow: 'Flow',
  spaceMemory: 'Capabilities',
  spaceSwitcher: 'Space switcher',
  deviceNode: 'Device node',
  data: 'Data',
};
