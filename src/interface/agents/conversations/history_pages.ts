import type { SessionHistoryPage } from '../../../shared/api/sessions/types';
import { foldLateResults, isLateResult } from '../../messages/history/late_results';
import type { ChatMessage } from '../../messages/records/chat_message';
import { indexOfStored, mergeLiveMessagesIntoHistory } from '../../session_chat/messages/live_messages';
import { inLocale } from '../../texts/bilingual_text';

/** How far back a conversation has been read. */
export interface ReadPages {
  beforeCursor?: string;
  hasMore: boolean;
}

/** Fails for a page that announces more without leading on. */
export function nextPages({ hasMore, nextCursor }: SessionHistoryPage, usedCursor?: string): ReadPages {
  if (!hasMore) return { hasMore: false };
  if (!nextCursor || nextCursor === usedCursor)
    throw new Error(
      inLocale({ zh: '会话历史分页游标无效', en: 'The earlier messages can’t be read on from here.' }),
    );
  return { beforeCursor: nextCursor, hasMore: true };
}

type Messages = readonly ChatMessage[];

/**
 * Puts the newest page in the place of what it tells. Earlier pages stay in front of it, unless so much has happened
 * since that they no longer join.
 */
export function mergeNewestPage(
  page: Messages,
  shown: Messages,
): { messages: Messages; keepsEarlier: boolean } {
  const first = page.find((message) => !isLateResult(message));
  const joint = first ? indexOfStored(shown, first) : -1;
  const recent =
    joint < 0 ? shown.filter(({ createdAt }) => createdAt >= (first?.createdAt ?? '')) : shown.slice(joint);
  return {
    messages: foldLateResults([
      ...shown.slice(0, Math.max(0, joint)),
      ...mergeLiveMessagesIntoHistory(page, recent),
    ]),
    keepsEarlier: joint > 0,
  };
}

export function mergeEarlierMessages(page: Messages, shown: Messages): Messages {
  const ids = new Set(page.map(({ id }) => id));
  return foldLateResults([...page, ...shown.filter(({ id }) => !ids.has(id))]);
}
