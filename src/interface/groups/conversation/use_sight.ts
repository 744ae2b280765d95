import { use, useEffect } from 'react';
import { PageShown } from '../../design/page_shown';
import type { Messages } from '../../messages/records/message_reading';
import { projectUnreadStore } from '../../stores/project_unread_store';

/** As long as its messages are on show, nothing in the conversation is new. */
export function useSight(sessionId: string | undefined, { length }: Messages): void {
  const shownId = use(PageShown) && length > 0 ? sessionId : undefined;
  useEffect(() => (shownId ? projectUnreadStore.show(shownId) : undefined), [shownId]);
}
