/*
 * Renders the daemon's connection state as a button that leads to its page. The state from the
 * shared status store picks one of three outcomes: nothing, a button hidden from sight, or a
 * visible dot with a caption and tooltip. Whether the page is the current one and what a click
 * does come from the parent.
 */
import { useStore } from '@nanostores/react';
import type { DaemonConnectionState } from '../../shared/api/daemon_status';
import { mergeClasses } from '../design/merge_classes';
import { Tooltip, TooltipContent, TooltipTrigger } from '../design/tooltip';
import { type ShellTexts, useShellTexts } from '../navigation/shell_texts';
import { daemonStatus } from '../stores/daemon_status_store';
import { useMessages } from '../texts/message_formatter';

/**
 * Has an entry for each state but 'connected', and the type check enforces that: a state added to
 * the type won't compile until it has a text here.
 */
const STATE_TEXTS = {
  connecting: 'daemonConnecting',
  reconnecting: 'daemonConnecting',
  error: 'daemonFailed',
  disconnected: 'daemonDisconnected',
} as const satisfies Record<Exclude<DaemonConnectionState, 'connected'>, keyof ShellTexts>;

/** The rail's way to the daemon's page. Stays silent while the daemon is connected, and until the host has told. */
export function DaemonButton({ isActive, onClick }: { isActive: boolean; onClick(): void }) {
  const formatMessage = useMessages();
  const texts = useShellTexts();
  const state = useStore(daemonStatus)?.state;
  // Stands below the hooks, because React needs them called in the same order on each render.
  if (!state) return null;
  const button = { 'data-testid': 'nav-daemon-status', 'aria-label': `daemon: ${state}`, onClick };
  const current = isActive ? 'page' : undefined;

  // Silent only for the eye: the button stays reachable by screen readers, and shows itself when
  // it gets the keyboard focus.
  if (state === 'connected') {
    return (
      <button
        {...button}
        type="button"
        aria-current={current}
        className="sr-only focus-visible:not-sr-only focus-visible:rounded-sm focus-visible:px-stack focus-visible:text-2xs"
      >
        connected
      </button>
    );
  }
  // Only 'error' and 'disconnected' remain besides these two, and they get the steady destructive
  // dot.
  const isWaiting = state === 'connecting' || state === 'reconnecting';
  return (
    <Tooltip>
      <TooltipTrigger
        {...button}
        description=""
        aria-current={current}
        className="appear-late flex w-full flex-col items-center gap-stack rounded-lg py-control-tight text-muted-foreground transition-colors hover:bg-muted/emphasis hover:text-foreground aria-[current]:bg-accent-soft aria-[current]:text-accent-foreground"
      >
        <span
          className={mergeClasses(
            'size-card-pad-sm rounded-full',
            isWaiting ? 'animate-pulse bg-warning' : 'bg-destructive',
          )}
        />
        <span className="w-full truncate text-center font-medium text-2xs">{texts[STATE_TEXTS[state]]}</span>
      </TooltipTrigger>
      <TooltipContent side="right" align="end" sideOffset={6}>
        {formatMessage('settings.space.tabDaemon')}: {state}
      </TooltipContent>
    </Tooltip>
  );
}
