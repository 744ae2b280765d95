import { useEffect, useRef, useState } from 'react';
import type { ChatMessage } from '../../messages/records/chat_message';
import { findQuestion } from '../../messages/records/message_reading';
import { useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import { ApprovalAnnouncement } from '../approvals/approval_announcement';
import { speakerOf } from '../messages/message_names';
import { describeMessageError } from '../messages/turn_error_card';
import { findEndOfTurn } from './flow_rules';

/** Between two steps of a turn, nothing streams for a moment. */
const SETTLE_MS = 1500;
/** A page that comes back into view would be read again. */
const SPOKEN_AFTER_MS = 5000;

interface AnswerAnnouncementProps {
  messages: readonly ChatMessage[];
  sessionId?: string;
  speakerName?: string;
  tellsOwnFailures: boolean;
}

/**
 * Tells those who hear the screen once that a turn is over, and when it waits for them; what is being written would drown
 * out all else.
 */
export function AnswerAnnouncement({
  messages,
  sessionId,
  speakerName,
  tellsOwnFailures,
}: AnswerAnnouncementProps) {
  const inLocale = useInLocale();
  const translate = useMessages();
  const [news, setNews] = useState('');
  /** The session in which an answer was being written. A new conversation gets its id meanwhile. */
  const answering = useRef<{ sessionId?: string; isOwn: boolean }>(null);
  // From the end, since it is asked with every word.
  const isAnswering =
    messages.at(-1)?.role === 'user' ||
    messages.findLast(({ role, status }) => role === 'assistant' && status === 'streaming') !== undefined;
  const isOwn = isAnswering && Boolean(messages.findLast(({ role }) => role === 'user')?.requestId);
  const latestAnswer = messages.findLast(({ role }) => role === 'assistant');
  const end = findEndOfTurn(messages);

  function describeEnd({ error }: ChatMessage, speaker: string): string {
    if (!error) return inLocale({ zh: `${speaker}已回复`, en: `${speaker} has answered` });
    const { title, visible } = describeMessageError(error);
    return `${translate(title)}\n${visible}`;
  }
  const outcome = end ? describeEnd(end, speakerOf(end, speakerName)) : '';
  const hasFailed = Boolean(end?.error);

  useEffect(() => {
    if (isAnswering) {
      answering.current = { sessionId, isOwn };
      setNews('');
      return;
    }
    const isSameConversation = answering.current?.sessionId === sessionId;
    if (!answering.current || !isSameConversation) {
      answering.current = null;
      setNews(''); // It was another conversation, or another language.
      return;
    }
    const isTold = hasFailed && tellsOwnFailures && answering.current.isOwn;
    const timer = setTimeout(() => {
      answering.current = null;
      setNews(isTold ? '' : outcome);
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [isAnswering, isOwn, sessionId, outcome, hasFailed, tellsOwnFailures]);
  useEffect(() => {
    if (!news) return;
    const timer = setTimeout(setNews, SPOKEN_AFTER_MS, '');
    return () => clearTimeout(timer);
  }, [news]);

  return (
    <>
      <p role="status" className="sr-only" data-testid="answer-announcement">
        {news}
      </p>
      <ApprovalAnnouncement
        part={latestAnswer && findQuestion(latestAnswer)}
        speaker={latestAnswer ? speakerOf(latestAnswer, speakerName) : ''}
      />
    </>
  );
}
