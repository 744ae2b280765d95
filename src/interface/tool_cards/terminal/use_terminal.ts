/*
 * Holds the state behind one terminal card: the half-written line, the last answer to input, and
 * the view read from the call and that answer. Sending empties the draft first and then waits; an
 * answer becomes the live one, a failure brings the line back. The live answer lasts until the
 * call itself tells something new.
 */
import { useMemo, useRef, useState } from 'react';
import { useKeptText } from '../../design/collapsible/kept_state';
import { toastError } from '../../design/notify';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { inLocale } from '../../texts/bilingual_text';
import { sendToTerminal, type TerminalAction } from './terminal_requests';
import { type LiveAnswer, readTerminal, type TerminalView } from './terminal_view';

export interface Terminal {
  view: TerminalView;
  live?: LiveAnswer;
  draft: string;
  setDraft(text: string): void;
  send(action: TerminalAction): void;
}

const tellsTheSame = (a: ToolUiPart, b: ToolUiPart): boolean =>
  a.output === b.output &&
  a.executionStatus === b.executionStatus &&
  a.executionPreview === b.executionPreview;

/** The terminal of one call. A half-written line is still there when its card is opened or drawn anew. */
export function useTerminal(part: ToolUiPart): Terminal {
  const [draft, setDraft] = useKeptText(`terminal:${part.toolCallId || part.id}`, '');
  const latestDraft = useRef(draft);
  // Renewed on each render, so a send still waiting can see what was typed meanwhile.
  latestDraft.current = draft;
  const [shown, setShown] = useState<{ part: ToolUiPart; live?: LiveAnswer }>({ part });
  // Set while rendering, so no stale answer is drawn; the next pass finds equal parts and stops.
  if (shown.part !== part) setShown(tellsTheSame(shown.part, part) ? { ...shown, part } : { part });
  const { live } = shown;
  const view = useMemo(() => readTerminal(part, live), [part, live]);

  const send = async (action: TerminalAction) => {
    if (view.execId === '') return;
    const line = typeof action === 'object' ? action.line : '';
    if (typeof action === 'object') setDraft('');
    try {
      const answer = await sendToTerminal(view.execId, action);
      if (answer) setShown((current) => ({ ...current, live: answer }));
    } catch (failure) {
      // A newer draft wins over the line that failed.
      setDraft(latestDraft.current || line);
      toastError(failure, inLocale({ zh: '终端没有收到输入', en: 'The terminal didn’t get the input' }));
    }
  };
  return { view, live, draft, setDraft, send };
}
