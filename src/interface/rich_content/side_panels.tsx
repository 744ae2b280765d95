import { useStore } from '@nanostores/react';
import { computed } from 'nanostores';
import { onTaskEvent } from '../data/desktop_api';
import type { SidePanels } from '../shell/areas';
import { executionTaskPanel as panel } from './executions/execution_task_panel';
import { fetchedPart } from './fetched_part';
import { pluginTabs } from './renderers/plugin_tabs';

const PluginTabDrawer = fetchedPart(() => import('./renderers/plugin_tab_drawer'));
const ExecutionTaskSidebar = fetchedPart(() => import('./executions/execution_task_sidebar'));

function Drawers() {
  const { tabs } = useStore(pluginTabs.state);
  const { open } = useStore(panel.state);
  return (
    <>
      {tabs.length > 0 && <PluginTabDrawer />}
      {open && <ExecutionTaskSidebar />}
    </>
  );
}

/** What opens beside the page. */
export const sidePanels: SidePanels = {
  Drawers,
  showsBrowser: computed(
    [pluginTabs.state, pluginTabs.activeTab],
    ({ open }, tab) => open && tab?.surface === 'native-webview',
  ),
  openTab: (target) => pluginTabs.openTab(target) !== null,
  openTask: panel.openTask,
  openPreview: panel.openPreview,

  closePreview(): void {
    if (panel.state.get().view === 'preview') panel.close();
  },

  followSpace(spaceId) {
    panel.setSpace(spaceId);
    panel.reload();
    return onTaskEvent(panel.applyUpdate);
  },
};
