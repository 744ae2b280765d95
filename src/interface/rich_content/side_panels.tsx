import { useStore } from '@nanostores/react';
import { atom } from 'nanostores';
import { lazy, Suspense } from 'react';
import { onTaskEvent } from '../data/desktop_api';
import type { SidePanels } from '../shell/areas';
import { setPreviewOpener } from './entities/preview_host';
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

/** Files and texts show in the panel; pages and windows are for others. */
setPreviewOpener((target, options) => {
  const { uri, path = uri, content: text, title, mime, projectId, sessionId, spaceId } = target;
  if (options?.placement === 'window' || !path || /^(?:https?|goal):/i.test(path)) return false;
  const language = mime === 'text/markdown' ? 'markdown' : undefined;
  panel.openPreview({ path, text, title, language, projectId, sessionId, spaceId });
  return true;
});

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
