import { useStore } from '@nanostores/react';
import { atom } from 'nanostores';
import { lazy, Suspense } from 'react';
import { onTaskEvent } from '../data/desktop_api';
import type { SidePanels } from '../shell/areas';
import { executionTaskPanel as panel } from './executions/execution_task_panel';

const ExecutionTaskSidebar = lazy(() => import('./executions/execution_task_sidebar'));

function Drawers() {
  const { open } = useStore(panel.state);
  return (
    open && (
      <Suspense>
        <ExecutionTaskSidebar />
      </Suspense>
    )
  );
}

/** What opens beside the page. */
export const sidePanels: SidePanels = {
  Drawers,
  showsBrowser: atom(false),
  openTab: () => false,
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
