import type { ReadableAtom } from 'nanostores';
import { removeAll } from '../../shared/removals';
import { type WindowChannel, windowChannel } from '../data/window_channel';
import { onWindowReturn } from './page_events';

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
export interface Renewal {
  ownerId: string;
  sessionId: string;
  nextId: string;
}

/** A text was sent from the composer that keeps its draft under the key. */
interface SentText {
  draftKey: string;
  text: string;
}

/** News that windows tell each other, since the daemon doesn't. */
export function createWindowNews({ tell, follow }: WindowChannel) {
  return {
    tellDecision: ({ isApproved, ...decision }: Decision): void =>
      tell('decision', { ...decision, answer: isApproved ? 'approved' : 'denied' }),
    onDecision: follow(
      'decision',
      (text): Decision => ({
        sessionId: text('sessionId'),
        callId: text('callId'),
        approvalId: text('approvalId'),
        isApproved: text('answer') === 'approved',
      }),
    ),
    /** For changes that the daemon announces to nobody. */
    tellChange: (): void => tell('change'),
    onChange: follow('change', () => {}),
    tellSent: (sent: SentText): void => tell('sent', { ...sent }),
    onSent: follow('sent', (text): SentText => ({ draftKey: text('draftKey'), text: text('text') })),
    /** The user has deleted all drafts. */
    tellForgotten: (): void => tell('forgotten'),
    onForgotten: follow('forgotten', () => {}),
    tellRenewal: (renewal: Renewal): void => tell('renewal', { ...renewal }),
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

export const windowNews = createWindowNews(windowChannel);

/** The user has changed something in another window, or comes back to this one and may have done so. */
export function onPossibleChange(listener: () => void): () => void {
  return removeAll([windowNews.onChange(listener), onWindowReturn(listener)]);
}

/** For a page that stays when others show: it hears of what may have changed meanwhile once it is on show again. */
export function onChangeWhileShown(isShown: ReadableAtom<boolean>, listener: () => void): () => void {
  let isMissed = false;
  const hear = () => {
    isMissed = !isShown.get();
    if (!isMissed) listener();
  };
  return removeAll([onPossibleChange(hear), isShown.listen(() => isMissed && hear())]);
}
