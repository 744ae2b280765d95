import { use, useEffect, useSyncExternalStore } from 'react';
import { PageShown } from '../../design/page_shown';
import type { Messages } from '../../messages/records/message_reading';
import { followWindowFocus, hasWindowFocus } from '../../stores/page_events';
import { projectUnreadStore } from '../../stores/project_unread_store';

/** As long as the user is in the window and its messages are on show, nothing in the conversation is new. */
export function useSight(sessionId: string | undefined, { length }: Messages): void {
  const isUserHere = useSyncExternalStore(followWindowFocus, hasWindowFocus);
  const shownId = use(PageShown) && isUserHere && length > 0 ? sessionId : undefined;
  useEffect(() => (shownId ? projectUnreadStore.show(shownId) : undefined), [shownId]);
}
