/*
 * Lists an agent's talks as a row of pills and reports the chosen one to its caller. Talks that
 * still bear the shared title get their name from the talkWords store, which an effect asks to
 * read them; once words arrive there, the row is drawn again with them. Until then a pill makes do
 * with its time or its number.
 */
import { useStore } from '@nanostores/react';
import { CalendarDays, MessageCircle } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../design/button';
import { useTabRow } from '../../design/tab_row';
import { talkWords } from '../../session_chat/talk_words';
import { useFormats } from '../../texts/formats';
import { useAgentsTexts } from '../agents_texts';
import { type AgentSessionRef, TALK_TITLE } from '../conversations/session_lanes';

interface TalkPillsProps {
  agentId: string;
  talks: readonly AgentSessionRef[];
  currentId?: string;
  /** A turn may bring a conversation its first words. */
  isTurnRunning: boolean;
  onChoose(sessionId: string): void;
}

/** The conversations with the user, the latest first. They all have one title, so their first words tell them apart. */
export function TalkPills({ agentId, talks, currentId, isTurnRunning, onChoose }: TalkPillsProps) {
  const texts = useAgentsTexts();
  const { formatMoment } = useFormats();
  const words = useStore(talkWords.words);
  useEffect(() => {
    // Waits for the turn to end; the changed flag then runs the effect again, which can pick up
    // first words that the turn has brought.
    if (isTurnRunning) return;
    void talkWords.read(
      agentId,
      talks.filter(({ title }) => title === TALK_TITLE).map(({ sessionId }) => sessionId),
    );
  }, [agentId, talks, isTurnRunning]);
  // Their names come one by one and move the others.
  const named = talks.filter(({ sessionId }) => words[sessionId]).length;
  // A changed string tells the row of a new choice or a new name: with talk a open and two names
  // known it is 'a 2', and a third name makes it 'a 3'.
  const tabRow = useTabRow(`${currentId} ${named}`);
  // toSorted copies, so the caller's list keeps its order.
  const sorted = talks.toSorted((left, right) => right.updatedAtUnixMs - left.updatedAtUnixMs);
  return (
    <div ref={tabRow} className="talk-pills" role="tablist" aria-label={texts.talkTitle}>
      {sorted.map(({ sessionId, title, updatedAtUnixMs }, index) => {
        // A time of zero or less counts as unknown and leaves the text empty.
        const time = updatedAtUnixMs > 0 ? formatMoment(updatedAtUnixMs) : '';
        const name = title === TALK_TITLE ? words[sessionId] : title;
        const Icon = name ? MessageCircle : CalendarDays;
        const isCurrent = sessionId === currentId;
        return (
          <Button
            key={sessionId}
            role="tab"
            aria-selected={isCurrent}
            variant={isCurrent ? 'secondary' : 'ghost'}
            size="xs"
            radius="full"
            title={[name, time].filter(Boolean).join(' · ')}
            testid={`agent-session-pill-${index}`}
            onClick={() => onChoose(sessionId)}
          >
            <Icon aria-hidden />
            <span data-testid={isCurrent ? 'agent-session-record-title' : undefined}>
              {name || time || texts.conversation(index + 1)}
            </span>
          </Button>
        );
      })}
    </div>
  );
}
