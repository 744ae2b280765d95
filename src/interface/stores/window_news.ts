import { parseRecord, textOf } from '../../shared/api/json_record';
import { onWindowFocus, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'tessarin.window_news';

/** The user has decided about a call that waited in the session. */
interface Decision {
  sessionId: string;
  callId: string;
  approvalId: string;
  isApproved: boolean;
}

/**
 * A conversation of the agent or the group was cleared, and goes on in the same session, or begun anew in another one.
 * Without an earlier session there was none yet.
 */
interface Renewal {
  ownerId: string;
  sessionId: string;
  nextId: string;
}

/**
 * What happens in one window and changes what the others show, where the daemon tells nobody. The windows share one
 * storage, and each hears what the others write there.
 */
export function createWindowNews(storage: PageStorage, events: EventTarget) {
  let count = 0;

  function tell(news: object): void {
    count += 1;
    // What was written twice alike would be heard once.
    storage.write(STORAGE_KEY, JSON.stringify({ ...news, at: `${Date.now()}:${count}` }));
  }

  function follow<News>(kind: string, read: (text: (name: string) => string) => News) {
    return (listener: (news: News) => void): (() => void) => {
      const hear = (event: Event) => {
        if (!('key' in event && event.key === STORAGE_KEY && 'newValue' in event)) return;
        const told = parseRecord(String(event.newValue)) ?? {};
        if (told.kind === kind) listener(read((name) => textOf(told, name)));
      };
      events.addEventListener('storage', hear);
      return () => events.removeEventListener('storage', hear);
    };
  }

  return {
    tellDecision: ({ isApproved, ...decision }: Decision): void =>
      tell({ kind: 'decision', ...decision, answer: isApproved ? 'approved' : 'denied' }),
    onDecision: follow(
      'decision',
      (text): Decision => ({
        sessionId: text('sessionId'),
        callId: text('callId'),
        approvalId: text('approvalId'),
        isApproved: text('answer') === 'approved',
      }),
    ),
    /** The user has looked at a project group that had something new. */
    tellGroupSeen: (teamId: string): void => tell({ kind: 'group-seen', teamId }),
    onGroupSeen: follow('group-seen', (text) => text('teamId')),
    /** For changes that the daemon announces to nobody. */
    tellChange: (): void => tell({ kind: 'change' }),
    onChange: follow('change', () => {}),
    tellRenewal: (renewal: Renewal): void => tell({ kind: 'renewal', ...renewal }),
    onRenewal: follow(
      'renewal',
      (text): Renewal => ({
        ownerId: text('ownerId'),
        sessionId: text('sessionId'),
        nextId: text('nextId'),
      }),
    ),
  };
}

export const windowNews = createWindowNews(pageStorage, pageEvents);

/** The user has changed something in another window, or comes back to this one and may have done so. */
export function onPossibleChange(listener: () => void): () => void {
  const removals = [windowNews.onChange(listener), onWindowFocus(listener)];
  return () => {
    for (const remove of removals) remove();
  };
}
