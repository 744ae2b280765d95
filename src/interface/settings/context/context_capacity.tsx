import { useStore } from '@nanostores/react';
import { Activity } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ContextStats } from '../../../shared/api/model_records';
import { ASSISTANT_PROJECT_ID } from '../../../shared/api/sessions/assistant_records';
import { previewContextStats } from '../../data/session_operations';
import { Badge } from '../../design/badge';
import { spaceSettings } from '../../stores/space_settings_store';
import { useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';

/** How much fits into the context of the space's default model. */
export function ContextCapacity({ isConnected }: { isConnected: boolean }) {
  const t = useMessages();
  const inLocale = useInLocale();
  const settings = useStore(spaceSettings);
  /** Undefined until the daemon has answered, null where it couldn't. */
  const [stats, setStats] = useState<ContextStats | null>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer depends on the settings
  useEffect(() => {
    if (!isConnected) return;
    let isCurrent = true;
    // A preview needs a project, and the assistant's is there in every space.
    previewContextStats({ projectId: ASSISTANT_PROJECT_ID, mode: 'solo', draftRevision: 1 }).then(
      (answer) => isCurrent && setStats(answer),
      () => isCurrent && setStats(null),
    );
    return () => {
      isCurrent = false;
    };
  }, [isConnected, settings]);

  const size =
    isConnected && stats?.capacityTokens ? `${stats.capacityTokens.toLocaleString()} tokens` : null;
  const isUnknown = (stats !== undefined && !size) || !isConnected;
  const certainty = stats?.isCapacityAssumed
    ? inLocale({ zh: '模型服务没有告知，暂按', en: 'Assumed, as the service does not tell' })
    : t('chat.contextProvenanceAccurate');
  return (
    <div
      data-testid="context-capacity-section"
      className="flex items-center gap-card-gap rounded-lg bg-muted/subtle p-card-compact"
    >
      <Activity aria-hidden className="size-icon-sm shrink-0 text-muted-foreground" />
      <div className="flex min-w-none flex-1 flex-col gap-micro">
        <span className="font-medium text-sm">{t('chat.contextUsage')}</span>
        <span className="text-muted-foreground text-xs">
          {size && `${certainty}: ${size}`}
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
