import { isRecord, listOf, recordOf, textOf } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { ASK_ANSWER_EVENT } from '../conversation/cards/inline_ask_card';
import { pageEvents } from '../stores/page_events';

/** Fired by the cards that an answer may hold, with the card's action. */
const CARD_ACTION_EVENT = 'tessarin:openui-action';

interface AnsweredConversation {
  hasSession(sessionId: string): boolean;
  /** The user has it before him, so that a card without a session must be one of its own. */
  isShown(): boolean;
  /** The session is empty where the card doesn't name one. */
  onAnswer(text: string, sessionId: string): void;
}

function answerTextOf(detail: unknown): string {
  const given = recordOf(detail);
  if (typeof given.answer === 'string') return given.answer.trim();
  const action = isRecord(given.action) ? given.action : given;
  const text = textOf(recordOf(action.params), 'message', 'prompt', 'text');
  const [argument] = listOf(action.args);
  const words = text || (isNonBlankText(argument) ? argument : '');
  return (words || textOf(action, 'humanFriendlyMessage', 'type')).trim();
}

/**
 * Hands the answers that the user gives on the cards of a conversation's messages to that conversation. Several
 * conversations are on the page at once, and all of them hear every answer.
 */
export function followPageAnswers(conversation: AnsweredConversation): () => void {
  const follow = (event: Event) => {
    const detail = event instanceof CustomEvent ? event.detail : undefined;
    const sessionId = textOf(recordOf(detail), 'sessionId');
    const isOwn = sessionId ? conversation.hasSession(sessionId) : conversation.isShown();
    const text = answerTextOf(detail);
    // Several screens may hold the conversation.
    if (!isOwn || text === '' || event.defaultPrevented) return;
    event.preventDefault(); // Tells the card that somebody has heard.
    conversation.onAnswer(text, sessionId);
  };
  for (const name of [ASK_ANSWER_EVENT, CARD_ACTION_EVENT]) pageEvents.addEventListener(name, follow);
  return () => {
    for (const name of [ASK_ANSWER_EVENT, CARD_ACTION_EVENT]) pageEvents.removeEventListener(name, follow);
  };
}
