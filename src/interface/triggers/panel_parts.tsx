import type { ReactNode } from 'react';
import { HelpTooltip } from '../design/help_tooltip';
import { LoadingLine } from '../design/loading_line';
import { RetryLine } from '../design/message_lines';
import { DaemonAbsence } from '../navigation/daemon_wait';
import { useMessages } from '../texts/message_formatter';

interface PanelBarProps {
  title: string;
  help: string;
  badge?: ReactNode;
  /** At the right. */
  note: ReactNode;
}

/** Above a panel's list. Its title is in sight on the tab. */
export function PanelBar({ title, help, badge, note }: PanelBarProps) {
  return (
    <div className="flex items-center gap-item-gap text-sm">
      <h2 className="sr-only">{title}</h2>
      {badge}
      <span className="ml-auto shrink-0 text-muted-foreground text-xs tabular-nums">{note}</span>
      <HelpTooltip content={help} />
    </div>
  );
}

interface ListStateProps {
  /** The entries that have been read; `null` before the first answer. */
  items: readonly unknown[] | null;
  error: string | null;
  isConnected: boolean;
  onRetry(): void;
}

/** Why a list doesn't show, or not as it is now. */
export function ListState({ items, error, isConnected, onRetry }: ListStateProps) {
  const t = useMessages();
  if (error) return <RetryLine message={error} onRetry={onRetry} />;
  if (items) return null;
  return isConnected ? (
    <LoadingLine>{t('common.loading')}</LoadingLine>
  ) : (
    <DaemonAbsence testid="triggers-not-connected" />
  );
}
