/*
 * English names for the places one can navigate to; two keys may share their wording, as both
 * extension entries do.
 */
import type { nav as reference } from '../zh_cn/nav';

export const nav: typeof reference = {
  assets: 'Assets',
  assistant: 'Assistant',
  squad: 'Squad',
  extensions: 'Extensions',
  plugins: 'Extensions',
  workspaceSettings: 'Space settings',
  spaceSettings: 'Space Settings',
  checkHealth: 'Check API health',
  flow: 'Flow',
  spaceMemory: 'Capabilities',
  spaceSwitcher: 'Space Switcher',
  deviceNode: 'Device Node',
  data: 'Data',
};
