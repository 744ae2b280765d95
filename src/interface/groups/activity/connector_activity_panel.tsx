/*
 * Shows one connector: a log of its events, and below it a folded settings part with its details,
 * the ingress switch and the buttons to edit or remove it. The panel makes one activity store when
 * it mounts and draws from that store's state: the entries, the loading and error states, and
 * which action is running. Events come in through `onLoadEvents`, by a reload on mount or on
 * refresh and by a read whenever something may have changed. The connector itself isn't copied
 * into state: a change goes out through a callback, and its result arrives as a new prop.
 */
import { useStore } from '@nanostores/react';
import { Check, Copy, MessagesSquare } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ConnectorEvent, TeamConnector } from '../../../shared/api/team_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { AsWritten } from '../../rich_content/as_written';
import { useCopy } from '../../stores/use_copy';
import { onPossibleChange } from '../../stores/window_news';
import { useFormats } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import type { MessageKey } from '../../texts/message_keys';
import { SessionMarks } from '../rail/session_rows';
import { ActivityLog, ActivityPanel, Fact, LogEntry, PanelSwitch, TraceLink } from './activity_parts';
import { createActivityStore } from './activity_store';
import { useActivityTexts } from './activity_texts';

/**
 * An event whose direction has no entry here is shown with its raw text instead of a translation.
 */
const DIRECTION_KEYS: Readonly<Record<string, MessageKey>> = {
  inbound: 'work.connectorActivity.directionInbound',
  outbound: 'work.connectorActivity.directionOutbound',
  action: 'work.connectorActivity.directionAction',
};
/**
 * `Details` looks capabilities up here without a fallback, so a new capability needs an entry
 * before a connector can carry it.
 */
const CAPABILITY_KEYS = {
  tools: 'work.connectorActivity.capabilityTools',
  ingress: 'work.connectorActivity.capabilityIngress',
  reply: 'work.connectorActivity.capabilityReply',
} as const;
/**
 * These are labels for known `scopeConfig` names. A setting that isn't listed still appears, under
 * its own name.
 */
const SCOPE_KEYS: Readonly<Record<string, MessageKey>> = {
  filterKey: 'work.connectorActivity.scopeFilterKey',
  chatId: 'work.connectorActivity.scopeChatId',
  webhookPath: 'work.connectorActivity.scopeWebhookPath',
  feedUrl: 'work.connectorActivity.scopeFeedUrl',
  repo: 'work.connectorActivity.scopeRepo',
  databaseId: 'work.connectorActivity.scopeDatabaseId',
};

interface ConnectorActivityPanelProps {
  connector: TeamConnector;
  /**
   * The store takes this function on the first render only. A different one passed in later isn't
   * picked up while the panel stays mounted.
   */
  onLoadEvents(): Promise<ConnectorEvent[]>;
  /** The changed connector comes back as a new `connector`. */
  onSetIngress(isOn: boolean): Promise<void>;
  /**
   * This runs as the store's `open-session` action. The button compares `busyAction` with that
   * same name to show its progress text, so the two must match.
   */
  onOpenSession(): Promise<void>;
  onEdit(): void;
  /**
   * Like `onEdit`, this is called directly and not through the store, so the panel shows neither
   * progress nor an error for it.
   */
  onRequestRemove(): void;
  /**
   * The link that calls this appears only on events that have a `traceSessionId`.
   */
  onOpenTrace(event: ConnectorEvent): void;
}

/**
 * Holds the raw data of one event, folded away. The type and target are in the page from the
 * start, but the JSON is built into the page only while the entry is open, which keeps a long log
 * with large payloads light.
 */
function EventDetail({ event }: { event: ConnectorEvent }) {
  const t = useMessages();
  // The browser opens and closes the `details` element by itself. This state only follows it
  // through `onToggle`, so that the JSON block can come and go.
  const [isOpen, setOpen] = useState(false);
  const { payload, externalMeta, eventType = '' } = event;
  // A `chatId` wins over a `target`. Whichever is picked gets a line only if it is text and not
  // empty; a number or an object can still be seen in the JSON.
  const target = externalMeta?.chatId ?? externalMeta?.target;
  // Only an undefined or null payload is left out, so payloads such as 0, false or an empty text
  // still count as data. With neither a payload nor metadata the object has no keys, and the JSON
  // block is dropped instead of showing a bare pair of braces.
  const data = {
    ...(payload !== undefined && payload !== null && { payload }),
    ...(externalMeta && { externalMeta }),
  };
  return (
    <details className="w-full text-xs" onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary className="w-fit cursor-pointer select-none text-muted-foreground">
        {t('work.connectorActivity.eventDetail')}
      </summary>
      <div className="mt-item-gap-sm flex flex-col gap-stack text-muted-foreground">
        <span>{t('work.connectorActivity.eventType', { type: eventType })}</span>
        {typeof target === 'string' && target && (
          <span>{t('work.connectorActivity.target', { target })}</span>
        )}
        {isOpen && Object.keys(data).length > 0 && (
          <pre className="max-h-tool-output select-text overflow-auto rounded-md bg-code-background p-card-pad-sm font-mono text-foreground leading-relaxed">
            <AsWritten text={JSON.stringify(data, null, 2)} />
          </pre>
        )}
      </div>
    </details>
  );
}

/**
 * The address may break at any character, since it has no spaces to wrap at. `useCopy` reports a
 * failed copy to `onFailure`, and its `copied` value switches both the icon and the text of the
 * button.
 */
function WebhookAddress({ address, onFailure }: { address: string; onFailure(error: unknown): void }) {
  const t = useMessages();
  const { copied, copy } = useCopy(onFailure);
  const Icon = copied ? Check : Copy;
  return (
    <span className="flex items-start gap-item-gap">
      <span className="min-w-none flex-1 break-all font-mono text-xs leading-5">{address}</span>
      <Button variant="outline" size="xs" onClick={() => copy('address', address)}>
        <Icon aria-hidden />
        {t(copied ? 'common.copied' : 'work.connectorActivity.copyUrl')}
      </Button>
    </span>
  );
}

/**
 * Lists the connector's facts without changing anything. `onFailure` is only handed on to the copy
 * button of the webhook address.
 */
function Details({ connector, onFailure }: { connector: TeamConnector; onFailure(error: unknown): void }) {
  const t = useMessages();
  const { pluginId, identityId, webhookUrl, capabilities = [], mountedTools = [] } = connector;
  // The webhook address and the scope are shown only for a connector with ingress, even if the
  // record of another one carries them.
  const hasIngress = capabilities.includes('ingress');
  // Keeps the settings that are text with something in it, trimmed. For example `{ repo: ' a/b ',
  // chatId: ' ', limit: 5 }` leaves just `['repo', 'a/b']`. If nothing is left, the whole scope
  // fact disappears.
  const scope = Object.entries(connector.scopeConfig ?? {}).flatMap(([name, value]) =>
    typeof value === 'string' && value.trim() ? [[name, value.trim()] as const] : [],
  );
  return (
    <dl className="flex flex-col gap-card-gap">
      <Fact label={t('work.connectorActivity.pluginId')}>
        <span className="font-mono text-xs">{pluginId}</span>
      </Fact>
      <Fact label={t('work.connectorActivity.capabilities')}>
        <span className="flex flex-wrap gap-stack">
          {capabilities.map((capability) => (
            <Badge key={capability} variant="outline" size="2xs">
              {t(CAPABILITY_KEYS[capability])}
            </Badge>
          ))}
          {capabilities.length === 0 && '—'}
        </span>
      </Fact>
      {identityId && <Fact label={t('work.connectorActivity.identity')}>{identityId}</Fact>}
      {hasIngress && webhookUrl && (
        <Fact label={t('work.connectorActivity.webhookUrl')}>
          <WebhookAddress address={webhookUrl} onFailure={onFailure} />
        </Fact>
      )}
      {hasIngress && scope.length > 0 && (
        <Fact label={t('work.connectorActivity.ingressScope')}>
          <span className="flex flex-col gap-stack">
            {scope.map(([name, value]) => {
              // The names come from data, so a plain lookup could hit something inherited from the
              // object prototype, such as `toString`. `Object.hasOwn` rules that out, and the
              // setting then falls back to its own name.
              const key = Object.hasOwn(SCOPE_KEYS, name) ? SCOPE_KEYS[name] : undefined;
              return (
                <span key={name} className="break-all">
                  <span className="text-muted-foreground text-xs">{key ? t(key) : name}</span> {value}
                </span>
              );
            })}
          </span>
        </Fact>
      )}
      {capabilities.includes('tools') && (
        <Fact label={t('work.connectorActivity.mountedTools', { count: mountedTools.length })}>
          <ul className="flex flex-col gap-item-gap-sm">
            {mountedTools.map(({ id, name, description }) => (
              <li key={id} className="flex flex-col">
                <span className="font-mono text-xs">{name}</span>
                {description && <span className="text-muted-foreground text-xs">{description}</span>}
              </li>
            ))}
            {mountedTools.length === 0 && (
              <li className="text-muted-foreground text-xs">{t('work.connectorActivity.noMountedTools')}</li>
            )}
          </ul>
        </Fact>
      )}
    </dl>
  );
}

/** A connector: what came in and went out through it, and its settings. */
export function ConnectorActivityPanel({
  connector,
  onLoadEvents,
  onSetIngress,
  onOpenSession,
  onEdit,
  onRequestRemove,
  onOpenTrace,
}: ConnectorActivityPanelProps) {
  const t = useMessages();
  const texts = useActivityTexts();
  const { formatMoment } = useFormats();
  // The initializer runs once per mount, so the same store lives through all renders. The effects
  // below depend on it and therefore don't start again when the panel renders with new props.
  const [activity] = useState(() =>
    createActivityStore({ zh: '连接器活动', en: 'the connector’s activity' }, onLoadEvents),
  );
  // `void` drops the promise, because React takes whatever an effect returns for its cleanup
  // function.
  useEffect(() => void activity.reload(), [activity]);
  // Nothing announces a call.
  useEffect(() => onPossibleChange(() => void activity.read()), [activity]);
  // `pendingSwitch` wins over the connector's own `ingressEnabled` as long as it has a value. `??`
  // matters there: a pending `false` must show the switch as off although the connector still says
  // on.
  const { entries, isLoading, loadError, busyAction, actionError, pendingSwitch } = useStore(activity.state);
  // Any running action locks the session button, the ingress switch, and the edit and remove
  // buttons together, so no second change starts before the first has ended. Refreshing the log
  // stays possible.
  const isBusy = busyAction !== null;
  // A connector without this field counts as enabled. The ingress switch reads its field the other
  // way round: a missing `ingressEnabled` means off.
  const isEnabled = connector.enabled !== false;
  const title = t('work.connectorActivity.title');
  // A failed copy inside `Details` is reported to the store through `activity.fail`, so the panel
  // needs no error state of its own.
  return (
    <ActivityPanel
      testid="team-connector-panel"
      label={title}
      title={connector.name ?? ''}
      badge={
        <Badge variant={isEnabled ? 'success' : 'secondary'} size="2xs">
          {t(isEnabled ? 'common.enabled' : 'common.disabled')}
        </Badge>
      }
      error={actionError}
      actions={
        <Button
          variant="outline"
          size="sm"
          testid="connector-open-session-btn"
          disabled={isBusy}
          onClick={() => activity.act('open-session', onOpenSession)}
        >
          <MessagesSquare aria-hidden />
          {t(`work.connectorActivity.${busyAction === 'open-session' ? 'openingSession' : 'openSession'}`)}
        </Button>
      }
    >
      <ActivityLog
        heading={title}
        refreshText={t('work.connectorActivity.refresh')}
        loadingText={t('common.loading')}
        emptyText={t('work.connectorActivity.empty')}
        testid="team-connector-events"
        isLoading={isLoading}
        error={loadError}
        onRefresh={() => activity.reload()}
      >
        {entries.map((event) => {
          const directionKey = DIRECTION_KEYS[event.direction ?? ''];
          // `find` gives the first entry of the session, so this holds for one entry per
          // conversation, and it is the latest one only as long as the entries run from new to
          // old. Events without a session don't match each other: the local value is an empty text
          // while theirs stays undefined, so they get no marks.
          const { traceSessionId = '' } = event;
          // They have one conversation, in which the latest is answered last.
          const isLatest = event === entries.find((other) => other.traceSessionId === traceSessionId);
          // The texts fall back with `||`, so empty ones are passed over as well as missing ones:
          // a blank summary gives way to the event type, and the actor's name to the id and then
          // to the kind.
          return (
            <LogEntry key={event.id}>
              <p className="select-text break-words">{event.summary?.trim() || event.eventType}</p>
              <div className="flex w-full items-center gap-item-gap text-muted-foreground text-xs">
                <Badge variant="outline" size="2xs">
                  {directionKey ? t(directionKey) : event.direction}
                </Badge>
                {isLatest && <SessionMarks sessionIds={[traceSessionId]} />}
                <span className="truncate">{event.actorName || event.actorId || event.actorKind}</span>
                {event.createdAtMs && (
                  <time className="ml-auto shrink-0 tabular-nums">{formatMoment(event.createdAtMs)}</time>
                )}
              </div>
              <EventDetail event={event} />
              {event.traceSessionId && (
                <TraceLink onClick={() => onOpenTrace(event)}>
                  {t('work.connectorActivity.openTrace')}
                </TraceLink>
              )}
            </LogEntry>
          );
        })}
      </ActivityLog>
      <details data-testid="connector-settings" className="flex flex-col">
        <summary className="w-fit cursor-pointer select-none font-semibold text-sm">
          {t('work.connectorActivity.settings')}
        </summary>
        <div className="mt-card-gap flex flex-col gap-panel rounded-xl border border-border-subtle bg-card p-panel shadow-sm">
          <h3 className="font-medium text-muted-foreground text-xs">{t('work.connectorActivity.details')}</h3>
          <Details connector={connector} onFailure={activity.fail} />
          <div className="flex flex-wrap items-center gap-item-gap border-border-subtle border-t pt-card-gap">
            <h3 className="mr-auto font-medium text-muted-foreground text-xs">
              {t('work.connectorActivity.actions')}
            </h3>
            {connector.capabilities?.includes('ingress') && (
              <PanelSwitch
                text={t('work.connectorActivity.ingressWake')}
                label={t('work.connectorActivity.ingressWake')}
                testid="connector-ingress-switch"
                isOn={pendingSwitch ?? connector.ingressEnabled === true}
                disabled={isBusy}
                onToggle={(isOn) => activity.toggle(isOn, onSetIngress)}
              />
            )}
            <Button
              variant="outline"
              size="sm"
              testid="connector-edit-btn"
              disabled={isBusy}
              onClick={onEdit}
            >
              {t('common.edit')}
            </Button>
            <Button
              variant="destructive-ghost"
              size="sm"
              testid="connector-remove-btn"
              disabled={isBusy}
              onClick={onRequestRemove}
            >
              {texts.removeConnector}
            </Button>
          </div>
        </div>
      </details>
    </ActivityPanel>
  );
}
