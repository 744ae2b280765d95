import { useEffect, useRef, useState } from 'react';
import type { ChatMessage } from '../../messages/records/chat_message';
import { useInLocale } from '../../texts/bilingual_text';
import { speakerOf } from '../messages/message_names';
import { findWholeAnswer } from './flow_rules';

/** Between two steps of a turn, nothing streams for a moment. */
const SETTLE_MS = 1500;

interface AnswerAnnouncementProps {
  messages: readonly ChatMessage[];
  sessionId?: string;
  speakerName?: string;
}

/** Tells those who hear the screen once that a turn is over; what is being written would drown out all else. */
export function AnswerAnnouncement({ messages, sessionId, speakerName }: AnswerAnnouncementProps) {
  const inLocale = useInLocale();
  const [speaker, setSpeaker] = useState('');
  /** Where an answer was being written. A new conversation gets its id meanwhile. */
  const answering = useRef<{ sessionId?: string }>(null);
  // From the end, since it is asked with every word.
  const isAnswering =
    messages.findLast(({ role, status }) => role === 'assistant' && status === 'streaming') !== undefined;
  const answer = findWholeAnswer(messages);
  const name = answer ? speakerOf(answer, speakerName) : '';

  useEffect(() => {
    if (isAnswering) {
      answering.current = { sessionId };
      setSpeaker('');
      return;
    }
    const isSameConversation = answering.current?.sessionId === sessionId;
    if (!answering.current || !isSameConversation) {
      answering.current = null;
      setSpeaker(''); // It was another conversation, or another language.
      return;
    }
    const timer = setTimeout(() => {
      answering.current = null;
      setSpeaker(name);
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [isAnswering, sessionId, name]);

  return (
    <p role="status" className="sr-only" data-testid="answer-announcement">
      {speaker && inLocale({ zh: `${speaker}已回复`, en: `${speaker} has answered` })}
    </p>
  );
}
