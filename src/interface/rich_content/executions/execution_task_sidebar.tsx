/*
 * Shows the executions of the space in a side drawer, which has three views: a list, one
 * execution, and a file preview. The state lives in the shared panel store. The default export
 * subscribes to it, and the buttons only call methods of the panel, whose state changes then come
 * back down as props. While the drawer is open, one clock ticks for both the list and the detail,
 * as long as something in them is active. Steps that replace the pressed button also hand keyboard
 * focus to a control of the next view. Failures of the file and window actions end up as toasts.
 */
import { useStore } from '@nanostores/react';
import { AppWindow, FolderOpen, List, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { handFocusTo } from '../../design/focus_handover';
import { IconButton } from '../../design/icon_button';
import { toastError } from '../../design/notify';
import { SideDrawer } from '../../navigation/panels/side_drawer';
import { inLocale, useInLocale } from '../../texts/bilingual_text';
import type { PreviewTarget } from '../entities/preview_target';
import { PlainPreview } from '../resources/plain_preview';
import { revealLabel } from '../resources/resource_actions';
import { ExecutionDetail } from './execution_detail';
import { isActive, previewTitle } from './execution_labels';
import { ExecutionList } from './execution_list';
import {
  canRevealPreview,
  type ExecutionTaskPanelState,
  executionTaskPanel as panel,
} from './execution_task_panel';
import './executions.css';

const WIDTHS = { usual: 440, least: 260, most: 860, collapse: 180 };

/** The time, second by second while something runs. */
function useClock(isRunning: boolean): number {
  // Date.now is passed uncalled, so React reads the time once, on mounting, and not on each
  // render.
  const [nowMs, setNowMs] = useState(Date.now);
  useEffect(() => {
    if (!isRunning) return;
    // After an idle stretch the stored time is old, so it is set at once instead of a second
    // later, when the first tick comes.
    setNowMs(Date.now());
    const timer = setInterval(() => setNowMs(Date.now()), 1000);
    // Runs when isRunning changes and on unmounting, so at most one timer is alive. The last time
    // stays in place once nothing runs.
    return () => clearInterval(timer);
  }, [isRunning]);
  return nowMs;
}

/** A file that is opened again is read again: it may have changed. */
function OpenedPreview({ preview }: { preview: PreviewTarget }) {
  const [opened, setOpened] = useState({ preview, count: 0 });
  // Previews are compared by identity, so a new object for the same file counts as opened again.
  // Setting state during render makes React render again at once, before the child is shown: the
  // count goes from 0 to 1, the key changes, and PlainPreview mounts afresh.
  if (opened.preview !== preview) setOpened({ preview, count: opened.count + 1 });
  return <PlainPreview key={opened.count} preview={preview} />;
}

/** The pressed button goes with the view that it leads away from. */
function openFromList(executionId: string): void {
  panel.openTask(executionId);
  handFocusTo('execution-task-back');
}

/**
 * Two targets are named because the list may come back without rows, while the close button is in
 * the header of every view.
 */
function backToList(): void {
  panel.backToList();
  handFocusTo('execution-task-row', 'execution-task-close');
}

/**
 * Picks the one thing to show, by order of the checks. A preview view without a preview falls
 * through to the list.
 */
function PanelContent({ state, nowMs }: { state: ExecutionTaskPanelState; nowMs: number }) {
  const inLocale = useInLocale();
  const { view, preview, detail, detailLoading, detailError, items, loading, error } = state;
  const reading = <p className="execution-note">{inLocale({ zh: '读取中…', en: 'Reading…' })}</p>;
  const failure = (message: string) => (
    <p className="execution-note" role="alert">
      {message}
    </p>
  );
  if (view === 'preview' && preview) {
    return (
      <div data-testid="execution-task-preview">
        <OpenedPreview preview={preview} />
      </div>
    );
  }
  // A loaded detail wins over loading and error, so reading it again does not blank the view. The
  // error shows only when there is no detail and nothing is loading.
  if (view === 'detail') {
    if (detail) return <ExecutionDetail task={detail} nowMs={nowMs} />;
    return detailLoading ? reading : detailError && failure(detailError);
  }
  // The reading note is for an empty list only: with 3 items and loading set, the list stays. An
  // error, however, replaces the items too.
  if (loading && items.length === 0) return reading;
  if (error) return failure(error);
  if (items.length > 0) return <ExecutionList items={items} nowMs={nowMs} onOpen={openFromList} />;
  return (
    <p className="execution-note">
      {inLocale({ zh: '当前空间没有执行记录', en: 'Nothing has been run in this space' })}
    </p>
  );
}

/**
 * Turns an unsuccessful answer into a thrown error, so that the button's catch can show both kinds
 * of failure as a toast. It runs outside rendering and therefore uses the imported inLocale, not
 * the hook's.
 */
async function reveal(): Promise<void> {
  if (await panel.revealFromCurrentPreview()) return;
  throw new Error(
    inLocale({ zh: '无法在文件管理器中打开该文件', en: 'The file could not be shown in the file manager' }),
  );
}

/**
 * The window button shows in a preview, or in a detail once that is loaded, because there is
 * nothing to open before. panel.close is passed on without its object, so it must work without
 * "this".
 */
function OpenSidebar({ state }: { state: ExecutionTaskPanelState }) {
  const inLocale = useInLocale();
  const { view, preview, detail, items } = state;
  // The open detail is checked along with the items, so its times keep running even if the list
  // does not hold it.
  const nowMs = useClock([...items, ...(detail ? [detail] : [])].some(isActive));
  const titles = {
    list: inLocale({ zh: '执行', en: 'Executions' }),
    detail: inLocale({ zh: '执行详情', en: 'Execution' }),
    preview: previewTitle(preview),
  };
  const labels = {
    list: inLocale({ zh: '列表', en: 'List' }),
    window: inLocale({ zh: '在独立窗口打开', en: 'Open in a window' }),
    close: inLocale({ zh: '关闭任务边栏', en: 'Close the panel' }),
  };
  const button = { variant: 'ghost', size: 'icon-sm' } as const;

  return (
    <SideDrawer
      panelId="execution-task-sidebar"
      widths={WIDTHS}
      label={inLocale({ zh: '执行任务', en: 'Executions' })}
      testid="execution-task-sidebar"
      onClose={panel.close}
      header={
        <>
          <h2>{titles[view]}</h2>
          {view === 'detail' && (
            <IconButton {...button} testid="execution-task-back" tip={labels.list} onClick={backToList}>
              <List aria-hidden />
            </IconButton>
          )}
          {canRevealPreview(state) && (
            <IconButton
              {...button}
              testid="sidepanel-reveal-file"
              tip={revealLabel()}
              onClick={() => reveal().catch(toastError)}
            >
              <FolderOpen aria-hidden />
            </IconButton>
          )}
          {(view === 'preview' || (view === 'detail' && detail)) && (
            <IconButton
              {...button}
              testid="sidepanel-open-window"
              tip={labels.window}
              onClick={() => panel.openWindowFromCurrent().catch(toastError)}
            >
              <AppWindow aria-hidden />
            </IconButton>
          )}
          <IconButton {...button} testid="execution-task-close" tip={labels.close} onClick={panel.close}>
            <X aria-hidden />
          </IconButton>
        </>
      }
    >
      <div className="execution-content">
        <PanelContent state={state} nowMs={nowMs} />
      </div>
    </SideDrawer>
  );
}

/** The executions of the space, at the window's edge. */
export default function ExecutionTaskSidebar() {
  const state = useStore(panel.state);
  // OpenSidebar is mounted only while open; closing it therefore also stops the clock's timer.
  return state.open && <OpenSidebar state={state} />;
}
