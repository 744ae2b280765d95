import { CalendarDays, MessageCircle } from 'lucide-react';
import { Button } from '../../design/button';
import { useAgentsTexts } from '../agents_texts';
import { type AgentSessionRef, TALK_TITLE } from '../conversations/session_lanes';

interface TalkPillsProps {
  talks: readonly AgentSessionRef[];
  currentId?: string;
  locale: string;
  onChoose(sessionId: string): void;
}

/** The conversations with the user, the latest first. They all have one title, so their time tells them apart. */
export function TalkPills({ talks, currentId, locale, onChoose }: TalkPillsProps) {
  const texts = useAgentsTexts();
  const format = new Intl.DateTimeFormat(locale, {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
  const sorted = talks.toSorted((left, right) => right.updatedAtUnixMs - left.updatedAtUnixMs);
  return (
    <div className="talk-pills" role="tablist" aria-label={texts.talkTitle}>
      {sorted.map(({ sessionId, title, updatedAtUnixMs }, index) => {
        const isDated = title === TALK_TITLE && updatedAtUnixMs > 0;
        const label = isDated ? format.format(updatedAtUnixMs) : title || texts.conversation(index + 1);
        const Icon = isDated ? CalendarDays : MessageCircle;
        const isCurrent = sessionId === currentId;
        return (
          <Button
            key={sessionId}
            role="tab"
            aria-selected={isCurrent}
            variant={isCurrent ? 'secondary' : 'ghost'}
            size="xs"
            radius="full"
            testid={`agent-session-pill-${index}`}
            onClick={() => onChoose(sessionId)}
          >
            <Icon aria-hidden />
            {label}
          </Button>
        );
      })}
    </div>
  );
}
