import { kindOfEvent } from '../../shared/api/sessions/event_kind';
import type { ChatStreamEnvelope } from '../../shared/api/sessions/types';
import { removeAll } from '../../shared/removals';
import { bridgeEventChannels } from './bridge_event_channels';
import { onPossibleChange } from './window_news';

/** Tools that may have written files, whatever stands around their names. */
const WRITES = /\b(?:file[._](?:write|batch_write|patch|hash_patch|delete)|shell[._]run)$/;
/** An agent may write fifty files in a row. */
const PAUSE_MS = 300;

/** Calls after a function that writes. */
export function onFilesWritten(listener: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const follow = (envelope: ChatStreamEnvelope) => {
    if (timer !== undefined || envelope.type !== 'event') return;
    const { event } = envelope;
    if (kindOfEvent(event) !== 'tool_result' || !WRITES.test(event.toolName ?? '')) return;
    timer = setTimeout(() => {
      timer = undefined;
      listener();
    }, PAUSE_MS);
  };
  const { chatStreamEvent, assistantChatStreamEvent } = bridgeEventChannels;
  const stop = removeAll([chatStreamEvent.on(follow), assistantChatStreamEvent.on(follow)]);
  return () => {
    clearTimeout(timer);
    stop();
  };
}

/** Files that are on show may be others by now. */
export const onFileNews = (listener: () => void): (() => void) =>
  removeAll([onFilesWritten(listener), onPossibleChange(listener)]);
