/*
 * Shows the steers that the store holds for one session as a labelled panel with one list entry
 * per steer, and nothing when there are none. The component has no state of its own: a change in
 * the store renders it again, and the panel goes once the session's list is empty.
 */
import { useStore } from '@nanostores/react';
import { CornerDownRight, Paperclip } from 'lucide-react';
import { beginningOf } from '../../../shared/limited_text';
import { Badge } from '../../design/badge';
import { pendingSteerStore } from '../../stores/pending_steer_store';
import { useMessages } from '../../texts/message_formatter';
import { waitingPanelClass } from './waiting_panel';

/** The user's words into the running turn that the agent hasn't taken in yet. */
export function PendingSteerBar({ sessionId }: { sessionId: string }) {
  const t = useMessages();
  // Subscribes to this session's key alone, so that a steer in another session doesn't render this
  // bar again. A session without an entry counts as an empty list.
  const steers = useStore(pendingSteerStore.steers, { keys: [sessionId] })[sessionId] ?? [];
  // This return has to stay below the hooks, since React needs the same hooks to run in the same
  // order on each render.
  if (steers.length === 0) return null;
  return (
    <fieldset
      data-testid="pending-steer-bar"
      aria-label={t('chat.pendingSteerBarAria')}
      className={waitingPanelClass}
    >
      <p aria-live="polite" className="flex items-center gap-item-gap text-muted-foreground text-xs">
        <CornerDownRight aria-hidden className="size-icon-xs shrink-0 text-primary" />
        {t('chat.pendingSteerLabel')}
        {steers.length > 1 && (
          <Badge size="2xs" variant="secondary">
            {t('chat.pendingSteerCount', { count: steers.length })}
          </Badge>
        )}
      </p>
      <ul className="grid gap-micro">
        {steers.map(({ steerId, content, fileNames = [] }) => (
          <li
            key={steerId}
            data-testid={`pending-steer-item-${steerId}`}
            data-steer-id={steerId}
            title={[beginningOf(content), ...fileNames].join('\n')}
            className="truncate pl-section text-sm"
          >
            {beginningOf(content)}
            {fileNames.length > 0 && (
              <span className="text-muted-foreground text-xs">
                {' '}
                <Paperclip aria-hidden className="inline size-icon-2xs" /> {fileNames.join(', ')}
              </span>
            )}
          </li>
        ))}
      </ul>
    </fieldset>
  );
}
