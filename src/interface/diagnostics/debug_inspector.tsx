/*
 * Shows a modal panel at the right edge for as long as the inspector store says it is open.
 * `DebugInspector` reads the store and stays mounted, while `InspectorPanel` and the dialog around
 * it exist only when open. Every way of closing goes through `closeDebugInspector`, which also
 * resets the turn context. The channel counts are a snapshot, taken when the panel mounts and
 * again on refresh.
 */
import { useStore } from '@nanostores/react';
import { ChevronRight, X } from 'lucide-react';
import { Dialog as Kit } from 'radix-ui';
import { useRef, useState } from 'react';
import { Button } from '../design/button';
import { mergeClasses } from '../design/merge_classes';
import { type BridgeEventChannelStats, listBridgeEventChannelStats } from '../stores/bridge_event_channels';
import { useMessages } from '../texts/message_formatter';
import { closeDebugInspector, debugInspectorState } from './debug_inspector_store';
import { TurnContextCapture } from './turn_context_capture';
import { loadTurnContext } from './turn_context_store';

/**
 * The fold is controlled from above, because this list goes away with the panel.
 */
interface ChannelListProps {
  channels: readonly BridgeEventChannelStats[];
  unfolded: boolean;
  onToggle: () => void;
}

function ChannelList({ channels, unfolded, onToggle }: ChannelListProps) {
  const formatMessage = useMessages();
  // The sum stands in the button, so it can be read while the list is folded: channels with 2, 0
  // and 3 subscribers give 5.
  const subscriberCount = channels.reduce((sum, { subscribers }) => sum + subscribers, 0);
  return (
    <section className="border-border-subtle border-t pt-panel">
      <Button
        variant="ghost"
        size="xs"
        data-testid="debug-mode-diagnostics-toggle"
        data-desktop-no-drag
        aria-expanded={unfolded}
        onClick={onToggle}
      >
        <ChevronRight aria-hidden className={unfolded ? 'rotate-90' : undefined} />
        {formatMessage('debugMode.sectionDiagnostics')}
        <span className="text-muted-foreground tabular-nums">{subscriberCount}</span>
      </Button>
      {unfolded && (
        <ul
          data-testid="debug-mode-diagnostics-list"
          className="mt-item-gap px-card-pad-sm font-mono text-xs"
        >
          {channels.map(({ name, subscribers }) => (
            <li key={name} className="flex justify-between gap-panel py-micro">
              <span>{name}</span>
              <span className="text-muted-foreground tabular-nums">{subscribers}</span>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

interface PanelProps extends Omit<ChannelListProps, 'channels'> {
  /**
   * What the clicked element was marked with. The store has null here only while closed, when no
   * panel is drawn.
   */
  target: string | null;
  /**
   * The title; for null the panel falls back to the general one of debug mode.
   */
  label: string | null;
  className?: string;
}

function InspectorPanel({ target, label, className, ...channelList }: PanelProps) {
  const formatMessage = useMessages();
  const body = useRef<HTMLDivElement>(null);
  // Kept in a ref because it is needed when the panel closes and must not cause a render.
  const focusedBefore = useRef<Element>(null);
  // The function itself is passed, not its result, so it runs once per mount and not on every
  // render. Nothing subscribes to later changes: the numbers stand still until `refresh`.
  const [channels, setChannels] = useState(listBridgeEventChannelStats);
  // Decides the whole body: for another target the panel has only its header, with the target's
  // name as the description, above an empty body.
  const showsTurnContext = target === 'turn-context';

  // Opening has already loaded the turn context through the store, so this is needed only for a
  // newer one. The channels are read again for any target.
  function refresh(): void {
    if (showsTurnContext) loadTurnContext();
    setChannels(listBridgeEventChannelStats());
  }

  return (
    <Kit.Portal>
      <Kit.Overlay
        role="presentation"
        tabIndex={-1}
        data-testid="debug-inspector-backdrop"
        data-desktop-no-drag
        className="fixed inset-0 z-modal bg-overlay/dim"
        onClick={closeDebugInspector}
      />
      <Kit.Content
        aria-modal
        data-testid="debug-inspector-panel"
        data-desktop-no-drag
        className={mergeClasses(
          `fixed inset-y-0 right-0 z-modal flex w-full max-w-prose flex-col border-border-subtle border-l bg-background
           shadow-lg outline-none`,
          className,
        )}
        // The keys that scroll work at once.
        onOpenAutoFocus={(event) => {
          // Keeps the kit from focusing the first button of the header.
          event.preventDefault();
          // Must come before the next line moves the focus, or the panel's own body would be
          // remembered as the place to return to.
          focusedBefore.current = document.activeElement;
          // The body can take the focus only because of its `tabIndex` of -1, which also leaves it
          // out of the Tab order.
          body.current?.focus();
        }}
        onCloseAutoFocus={(event) => {
          // The panel is opened by the store and not by a trigger of the kit, so the kit has no
          // button to return to; its own handling is stopped and the focus is given back by hand.
          event.preventDefault();
          // The active element may have been null or something other than an HTML element; then
          // the focus is left alone.
          if (focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus();
        }}
        // The backdrop closes with the click, so that the click cannot reach what lies below it.
        onInteractOutside={(event) => event.preventDefault()}
      >
        <header className="flex items-center gap-panel-gap border-border-subtle border-b bg-card px-panel py-card-compact">
          <span className="rounded-sm bg-warning-muted px-control-tight font-mono font-semibold text-2xs text-warning-foreground-aa">
            DEBUG
          </span>
          <div className="min-w-none flex-1">
            <Kit.Title data-testid="debug-inspector-title" className="truncate font-semibold text-base">
              {label ?? formatMessage('debugMode.title')}
            </Kit.Title>
            <Kit.Description className="truncate text-muted-foreground text-xs">
              {showsTurnContext ? formatMessage('debugMode.snapshotMeta') : target}
            </Kit.Description>
          </div>
          <Button
            variant="outline"
            size="xs"
            data-testid="debug-inspector-refresh"
            data-desktop-no-drag
            onClick={refresh}
          >
            {formatMessage('debugMode.refresh')}
          </Button>
          <Button
            variant="ghost"
            size="xs"
            data-testid="debug-inspector-close"
            data-desktop-no-drag
            aria-label={formatMessage('debugMode.close')}
            onClick={closeDebugInspector}
          >
            <X aria-hidden />
          </Button>
        </header>
        <div
          ref={body}
          tabIndex={-1}
          data-testid="debug-inspector-body"
          className="min-h-none flex-1 space-y-section overflow-y-auto p-panel outline-none"
        >
          {showsTurnContext && (
            <>
              <TurnContextCapture />
              <ChannelList channels={channels} {...channelList} />
            </>
          )}
        </div>
      </Kit.Content>
    </Kit.Portal>
  );
}

/** The side panel that shows what an Alt+click asked for. */
export function DebugInspector({ className }: { className?: string }) {
  const { open, target, label } = useStore(debugInspectorState);
  // Lives here and not in the panel, so the list is still unfolded when the panel is opened again.
  const [unfolded, setUnfolded] = useState(false);
  // Unmounts the panel at once, so the next opening starts with fresh channel counts.
  if (!open) return null;
  // `open` is fixed: when the kit wants to close, as on Escape, it only calls the handler, and the
  // store's change takes the dialog away.
  return (
    <Kit.Root open onOpenChange={closeDebugInspector}>
      <InspectorPanel
        target={target}
        label={label}
        className={className}
        unfolded={unfolded}
        onToggle={() => setUnfolded(!unfolded)}
      />
    </Kit.Root>
  );
}
