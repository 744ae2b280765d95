/*
 * Shows a small badge while debug mode is on and offers a button to leave it. The badge holds a
 * local copy of the flag that follows DEBUG_CHANGE_EVENT on the window, so a switch made elsewhere
 * shows here too. The button writes to the store, not to that copy.
 */
import { X } from 'lucide-react';
import { type MouseEvent, useEffect, useState } from 'react';
import { mergeClasses } from '../design/merge_classes';
import { DEBUG_CHANGE_EVENT, isDebugModeEnabled, setDebugMode } from '../stores/debug_mode';
import { useMessages } from '../texts/message_formatter';

function useDebugMode(): boolean {
  // Passed uncalled, so React reads the flag once on mount and not on every render.
  const [enabled, setEnabled] = useState(isDebugModeEnabled);
  useEffect(() => {
    const follow = (event: Event) => {
      // An event without a boolean detail still counts as a change: the flag is then read from the
      // store.
      const detail: unknown = event instanceof CustomEvent ? event.detail : undefined;
      setEnabled(typeof detail === 'boolean' ? detail : isDebugModeEnabled());
    };
    window.addEventListener(DEBUG_CHANGE_EVENT, follow);
    return () => window.removeEventListener(DEBUG_CHANGE_EVENT, follow);
  }, []);
  return enabled;
}

function leaveDebugMode(event: MouseEvent): void {
  // The badge can sit inside a clickable parent; stopping the click here keeps it from acting on
  // that parent as well.
  event.preventDefault();
  event.stopPropagation();
  setDebugMode(false);
}

/** Says that debug mode is on, and switches it off; draws nothing while it is off. */
export function DebugModeBadge({ className }: { className?: string }) {
  const formatMessage = useMessages();
  if (!useDebugMode()) return null;
  return (
    <span
      data-testid="debug-mode-badge"
      data-desktop-no-drag
      title={formatMessage('debugMode.hint')}
      className={mergeClasses(
        `inline-flex min-w-none max-w-full select-none items-center gap-stack rounded-full border border-warning/veil
         bg-warning-muted py-micro pr-micro pl-card-pad-sm font-mono text-2xs text-warning-foreground-aa`,
        className,
      )}
    >
      <span aria-hidden className="size-control-tight shrink-0 rounded-full bg-warning" />
      <span className="truncate">{formatMessage('debugMode.title')}</span>
      <button
        type="button"
        data-testid="debug-mode-badge-close"
        aria-label={formatMessage('debugMode.close')}
        className="shrink-0 rounded-full p-micro hover:bg-warning/veil"
        onClick={leaveDebugMode}
      >
        <X aria-hidden className="size-icon-2xs" />
      </button>
    </span>
  );
}
