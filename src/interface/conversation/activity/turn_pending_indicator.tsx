/*
 * Renders a line for a turn that has nothing to show yet: a text for its phase and the time since
 * it started. The phase picks a translated message, with the tool's name filled in where one is
 * known, and the clock value from useSeconds gives the elapsed time.
 */
import { toolDisplayName } from '../../messages/names/tool_names';
import type { ChatMessage } from '../../messages/records/chat_message';
import { formatElapsedSeconds } from '../../texts/formats';
import { type FormatMessage, useMessages } from '../../texts/message_formatter';
import { useSeconds } from '../../tool_cards/card/call_duration';

type PendingPhase = NonNullable<ChatMessage['pendingPhase']>;

/**
 * Has no entry for 'tool', whose text depends on the tool's name. A phase added to the type needs
 * an entry here, or the lookup in describePhase no longer compiles.
 */
const phaseKeys = {
  connecting: 'daemonAssistant.pendingConnecting',
  thinking: 'daemonAssistant.pendingThinking',
  generating: 'daemonAssistant.pendingGenerating',
  generic: 'daemonAssistant.pendingGeneric',
} as const;

const describePhase = (
  phase: PendingPhase,
  toolName: string | null | undefined,
  translate: FormatMessage,
) => {
  if (phase !== 'tool') return translate(phaseKeys[phase]);
  // Without a name, or with an empty one, a tool phase reads like the generic one.
  return toolName
    ? translate('daemonAssistant.pendingTool', { toolName: toolDisplayName(toolName, translate) })
    : translate('daemonAssistant.pendingGeneric');
};

interface TurnPendingIndicatorProps {
  phase: PendingPhase;
  toolName?: string | null;
  startedAtUnixMs: number;
}

/** Tells what a turn without anything to show is waiting for, and how long it has been. */
export function TurnPendingIndicator({ phase, toolName, startedAtUnixMs }: TurnPendingIndicatorProps) {
  const translate = useMessages();
  const now = useSeconds();
  return (
    <span className="turn-pending" data-testid="turn-pending-indicator" data-pending-phase={phase}>
      <span className="stream-text-shimmer" data-testid="turn-pending-phase">
        {describePhase(phase, toolName, translate)}
      </span>
      <span aria-hidden data-testid="turn-pending-elapsed">
        {formatElapsedSeconds(now - startedAtUnixMs)}
      </span>
    </span>
  );
}
