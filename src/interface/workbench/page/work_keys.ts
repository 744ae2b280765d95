import { isEditableTarget } from '../../design/editable_target';
import { isDialogOpen, isLayerOpen } from '../../design/open_layers';
import { WITH_LEAD } from '../../groups/work_view';
import { WORK_TABS } from './work_header';
import type { WorkPageController } from './work_page_controller';

/** Escape leads one step out of what is open, and each of the first tabs has a key. */
export function followWorkKeys(page: WorkPageController): () => void {
  const handleKey = (event: KeyboardEvent) => {
    const { key, defaultPrevented, isComposing, target } = event;
    const { isDetail, tab, conversation } = page.view.get();
    if (!page.isShown.get() || !isDetail || isComposing) return;
    if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return;
    if (isDialogOpen()) return;
    if (key === 'Escape') {
      if (defaultPrevented || isEditableTarget(target) || isLayerOpen()) return;
      if (tab === 'conversation' && conversation.type !== 'principal') page.selectConversation(WITH_LEAD);
      else page.backToOverview();
      return;
    }
    // The browser has keys of its own and marks them as prevented before anyone sees them: F1 is one.
    const chosen = WORK_TABS.find(({ shortcut }) => shortcut === key);
    if (!chosen) return;
    event.preventDefault();
    page.selectTab(chosen.key);
  };
  window.addEventListener('keydown', handleKey);
  return () => window.removeEventListener('keydown', handleKey);
}
