import { useStore } from '@nanostores/react';
import { computed, type ReadableAtom } from 'nanostores';
import type { ComponentType } from 'react';
import type { RendererTarget } from '../../shared/api/window_records';
import { onTaskEvent } from '../data/task_operations';
import { hasRoomForBoth } from './drawer_room';
import { executionTaskPanel as panel } from './executions/execution_task_panel';
import { fetchedPart } from './fetched_part';
import { pluginTabs } from './renderers/plugin_tabs';

const PluginTabDrawer = fetchedPart(() => import('./renderers/plugin_tab_drawer'));
const ExecutionTaskSidebar = fetchedPart(() => import('./executions/execution_task_sidebar'));

/** A file, an address or a text that someone wants to see beside the page. */
interface PreviewRequest {
  path?: string;
  title?: string;
  text?: string;
  language?: string;
  spaceId?: string;
  [member: string]: unknown;
}

interface DrawersProps {
  /** Another page fills the window. */
  isCovered?: boolean;
}

/** The drawers at the window's right edge: plugin tabs and execution tasks. */
export interface SidePanels {
  Drawers: ComponentType<DrawersProps>;
  /** A drawer shows live browser views, which must then stay visible. */
  showsBrowser: ReadableAtom<boolean>;
  /** Answers whether a renderer took the target. */
  openTab(target: RendererTarget): boolean;
  openTask(executionId: string): void;
  openPreview(preview: PreviewRequest): void;
  /** Closes what `openPreview` opened, if it still shows. */
  closePreview(): void;
  /** Closes the executions. */
  closeTask(): void;
  /** Lists the tasks of a space and follows them until the returned function is called. */
  followSpace(spaceId: string | null): () => void;
}

function Drawers({ isCovered = false }: DrawersProps) {
  const { tabs, open: isTabShown } = useStore(pluginTabs.state);
  const { open } = useStore(panel.state);
  const hasRoom = useStore(hasRoomForBoth);
  return (
    <>
      {/* A page ends with its tab, not with a look at something else: the user may have written in it. */}
      {tabs.length > 0 && <PluginTabDrawer isCovered={isCovered} />}
      {open && !isCovered && (hasRoom || !isTabShown) && <ExecutionTaskSidebar />}
    </>
  );
}

function closePreview(): void {
  if (panel.state.get().view === 'preview') panel.close();
}

// An execution stands beside a tab in a wide window. Elsewhere what was asked for last takes the place of what showed
// before, and an execution comes back when the tab that was opened from it closes.

function openTab(target: RendererTarget): boolean {
  const isShown = pluginTabs.openTab(target) !== null;
  if (isShown) closePreview();
  return isShown;
}

function openPreview(preview: PreviewRequest): void {
  panel.openPreview(preview);
  const { open, view } = panel.state.get();
  if (open && view === 'preview') pluginTabs.closeDrawer();
}

function openTask(executionId: string): void {
  if (!hasRoomForBoth.get()) pluginTabs.closeDrawer();
  panel.openTask(executionId);
}

/** The panels that open beside the page. */
export const sidePanels: SidePanels = {
  Drawers,
  showsBrowser: computed(
    [pluginTabs.state, pluginTabs.activeTab],
    ({ open }, tab) => open && tab?.surface === 'native-webview',
  ),
  openTab,
  openTask,
  openPreview,
  closePreview,

  closeTask: panel.close,

  followSpace(spaceId) {
    panel.setSpace(spaceId);
    panel.reload();
    return onTaskEvent(panel.applyUpdate);
  },
};
