import { inLocale } from '../../texts/bilingual_text';

export const NOBODY_HEARS = {
  zh: '这里没有可以接收它的会话。',
  en: 'There is no conversation here that could take it.',
};

/** Says something in the conversation of a session, as the answer to a card of its messages. */
export async function sayInSession(
  sessionId: string | undefined,
  message: string,
  context?: object,
): Promise<void> {
  const detail = { type: 'continue_conversation', params: { message, context }, sessionId };
  const event = new CustomEvent('tessarin:openui-action', { detail, cancelable: true });
  if (window.dispatchEvent(event)) throw new Error(inLocale(NOBODY_HEARS));
}
