import { useStore } from '@nanostores/react';
import { ChevronRight, X } from 'lucide-react';
import { Dialog as Kit } from 'radix-ui';
import { type ReactNode, useRef, useState } from 'react';
import { Button } from '../design/button';
import { mergeClasses } from '../design/merge_classes';
import { type BridgeEventChannelStats, listBridgeEventChannelStats } from '../stores/bridge_event_channels';
import { useMessages } from '../texts/message_formatter';
import { closeDebugInspector, debugInspectorState } from './debug_inspector_store';
import { TurnContextCapture } from './turn_context_capture';
import { loadTurnContext } from './turn_context_store';

interface ChannelListProps {
  channels: BridgeEventChannelStats[];
  open: boolean;
  onToggle: () => void;
}

function ChannelList({ channels, open, onToggle }: ChannelListProps) {
  const formatMessage = useMessages();
  const subscriberCount = channels.reduce((sum, { subscribers }) => sum + subscribers, 0);
  return (
    <section className="border-border-subtle border-t pt-panel">
      <Button
        type="button"
        variant="ghost"
        size="xs"
        data-testid="debug-mode-diagnostics-toggle"
        data-desktop-no-drag
        aria-expanded={open}
        onClick={onToggle}
      >
        <ChevronRight aria-hidden className={open ? 'rotate-90' : undefined} />
        {formatMessage('debugMode.sectionDiagnostics')}
        <span className="text-muted-foreground tabular-nums">{subscriberCount}</span>
      </Button>
      {open && (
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

interface PanelProps {
  title: string;
  subtitle: string;
  className?: string;
  onRefresh: () => void;
  children: ReactNode;
}

function InspectorPanel({ title, subtitle, className, onRefresh, children }: PanelProps) {
  const formatMessage = useMessages();
  const body = useRef<HTMLDivElement>(null);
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
          event.preventDefault();
          body.current?.focus();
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
              {title}
            </Kit.Title>
            <Kit.Description className="truncate text-muted-foreground text-xs">{subtitle}</Kit.Description>
          </div>
          <Button
            type="button"
            variant="outline"
            size="xs"
            data-testid="debug-inspector-refresh"
            data-desktop-no-drag
            onClick={onRefresh}
          >
            {formatMessage('debugMode.refresh')}
          </Button>
          <Button
            type="button"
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
          {children}
        </div>
      </Kit.Content>
    </Kit.Portal>
  );
}

/** The side panel that shows what an Alt+click asked for; it remembers what was unfolded while it is closed. */
export function DebugInspector({ className }: { className?: string }) {
  const formatMessage = useMessages();
  const { open, target, label } = useStore(debugInspectorState);
  const [diagnosticsOpen, setDiagnosticsOpen] = useState(false);
  const [channels, setChannels] = useState(listBridgeEventChannelStats);
  const showsTurnContext = target === 'turn-context';

  function refresh(): void {
    if (showsTurnContext) loadTurnContext();
    setChannels(listBridgeEventChannelStats());
  }

  return (
    <Kit.Root open={open} onOpenChange={(next) => next || closeDebugInspector()}>
      <InspectorPanel
        title={label ?? formatMessage('debugMode.title')}
        subtitle={showsTurnContext ? formatMessage('debugMode.snapshotMeta') : (target ?? '')}
        className={className}
        onRefresh={refresh}
      >
        {showsTurnContext && (
          <>
            <TurnContextCapture />
            <ChannelList
              channels={channels}
              open={diagnosticsOpen}
              onToggle={() => setDiagnosticsOpen((shown) => !shown)}
            />
          </>
        )}
      </InspectorPanel>
    </Kit.Root>
  );
}
