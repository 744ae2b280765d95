import { Activity } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ASSISTANT_PROJECT_ID } from '../../../shared/api/sessions/assistant_records';
import { previewContextStats } from '../../data/session_operations';
import { Badge } from '../../design/badge';
import { useMessages } from '../../texts/message_formatter';

/** How much fits into the context of the space's default model. */
export function ContextCapacity({ isConnected }: { isConnected: boolean }) {
  const t = useMessages();
  /** Undefined until the daemon has answered, null where it knows none. */
  const [capacity, setCapacity] = useState<number | null>();
  useEffect(() => {
    if (!isConnected) return;
    let isCurrent = true;
    // A preview needs a project, and the assistant's is there in every space.
    previewContextStats({ projectId: ASSISTANT_PROJECT_ID, mode: 'solo', draftRevision: 1 }).then(
      ({ capacityTokens = null }) => isCurrent && setCapacity(capacityTokens),
      () => isCurrent && setCapacity(null),
    );
    return () => {
      isCurrent = false;
      setCapacity(undefined);
    };
  }, [isConnected]);

  const size = capacity ? `${capacity.toLocaleString()} tokens` : null;
  const isUnknown = (capacity !== undefined && !size) || !isConnected;
  return (
    <div
      data-testid="context-capacity-section"
      className="flex items-center gap-card-gap rounded-lg bg-muted/subtle p-card-compact"
    >
      <Activity aria-hidden className="size-icon-sm shrink-0 text-muted-foreground" />
      <div className="flex min-w-none flex-1 flex-col gap-micro">
        <span className="font-medium text-sm">{t('chat.contextUsage')}</span>
        <span className="text-muted-foreground text-xs">
          {size && `${t('chat.contextProvenanceAccurate')}: ${size}`}
          {isUnknown && t('chat.contextUnknownWarning')}
          {/* Keeps the line's height. */}
          {'\u200b'}
        </span>
      </div>
      {size && (
        <Badge variant="secondary" testid="context-capacity-badge" className="font-mono">
          {size}
        </Badge>
      )}
      {isUnknown && (
        <Badge variant="outline" testid="context-capacity-unknown">
          {t('chat.contextUnknownCapacity')}
        </Badge>
      )}
    </div>
  );
}
