/*
 * Shows the daemon's connection, its details and the ways to act on it. The connection state comes
 * from shared stores, while the progress of a check or restart and the companion's status live in
 * a daemon check that belongs to this mounted page. The state, the daemon's silence and a failed
 * check are first reduced to one badge, which also decides whether the row with the restart button
 * appears. Details that aren't known yet show a dash or a fallback, and the companion's tiles are
 * left out.
 */
import { useStore } from '@nanostores/react';
import { RefreshCw, RotateCw, Server, SlidersHorizontal, Wifi } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { isDesktopBridgeAvailable } from '../data/bridge_access';
import { getMobileCompanionStatus } from '../data/companion_operations';
import { restartDaemon } from '../data/daemon_status';
import { Badge, type BadgeProps } from '../design/badge';
import { Button } from '../design/button';
import { Card, CardHeader, CardHeading, CardTitle } from '../design/card';
import { mergeClasses } from '../design/merge_classes';
import { askDaemon, isDaemonSilent } from '../stores/daemon_silence';
import { daemonStatus, ensureDaemonStatus, refreshDaemonStatus } from '../stores/daemon_status_store';
import { useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';
import { createDaemonCheck } from './daemon_check';

/**
 * What the badge shows for one condition of the daemon; several conditions may share an id.
 */
interface StatusBadge {
  /**
   * Becomes part of the badge's test id, and 'error' also brings up the row with the problem and
   * the restart button.
   */
  id: 'connected' | 'connecting' | 'error' | 'disconnected';
  variant: BadgeProps['variant'];
  /**
   * Classes for the dot's colour and, while connecting, its pulse.
   */
  dot: string;
  textKey: MessageKey;
}

/**
 * The silent entry has a text of its own but the id 'error', so a daemon that doesn't answer gets
 * the same restart row as a failed one.
 */
const BADGES = {
  connected: {
    id: 'connected',
    variant: 'success',
    dot: 'bg-success',
    textKey: 'settings.space.daemonConnected',
  },
  connecting: {
    id: 'connecting',
    variant: 'warning',
    dot: 'animate-pulse bg-warning',
    textKey: 'daemonCompanion.stateConnecting',
  },
  error: {
    id: 'error',
    variant: 'destructive',
    dot: 'bg-destructive',
    textKey: 'daemonCompanion.stateError',
  },
  silent: {
    id: 'error',
    variant: 'destructive',
    dot: 'bg-destructive',
    textKey: 'daemonCompanion.stateSilent',
  },
  disconnected: {
    id: 'disconnected',
    variant: 'secondary',
    dot: 'bg-muted-foreground',
    textKey: 'settings.space.daemonDisconnected',
  },
} as const satisfies Record<string, StatusBadge>;

/**
 * Chooses by the connection state first; a failed check counts only when the daemon is neither
 * connected nor connecting. So 'disconnected' with a failed check gives the error badge and with
 * it the restart, while 'reconnecting' with a failed check stays at connecting. Silence isn't
 * known here: the caller puts it first.
 */
function pickBadge(status: DaemonStatusPayload | null, hasCheckFailed: boolean): StatusBadge {
  if (status?.state === 'connected') return BADGES.connected;
  if (status?.state === 'connecting' || status?.state === 'reconnecting') return BADGES.connecting;
  // With no status and no failed check this yields the disconnected badge, but the page doesn't
  // render a badge in that case.
  return status?.state === 'error' || hasCheckFailed ? BADGES.error : BADGES.disconnected;
}

interface TileProps {
  caption: string;
  value: string;
  testid: string;
}

/**
 * Cuts a long value to one line, so the title attribute carries the whole of it. The dt and dd
 * need the dl that the page puts around the tiles.
 */
function Tile({ caption, value, testid }: TileProps) {
  return (
    <div className="flex min-w-0 grow basis-full flex-col gap-micro px-panel py-card-compact shadow-[1px_1px_0_var(--border-subtle)] sm:basis-2/5 lg:basis-[30%]">
      <dt className="text-muted-foreground text-xs">{caption}</dt>
      <dd data-testid={testid} title={value} className="truncate font-mono text-sm">
        {value}
      </dd>
    </div>
  );
}

function DaemonCompanionPage() {
  const formatMessage = useMessages();
  const status = useStore(daemonStatus);
  // The initializer runs once per mount, so the check and its stores outlive the renders. One
  // created on each render would forget a check under way and the companion's status. Without the
  // desktop bridge getCompanionStatus is null, the companion stays null, and its two tiles never
  // appear.
  const [daemonCheck] = useState(() =>
    createDaemonCheck({
      daemonStatus,
      refreshDaemonStatus,
      ensureDaemonStatus,
      askDaemon,
      restartDaemon,
      getCompanionStatus: isDesktopBridgeAvailable() ? getMobileCompanionStatus : null,
    }),
  );
  // Disables the button and turns its icon; check() itself also ignores a call while another one
  // runs.
  const isChecking = useStore(daemonCheck.isChecking);
  const companion = useStore(daemonCheck.companion);
  const isSilent = useStore(isDaemonSilent);
  // Keeps the restart row in place while a restart runs. restart() clears hasFailed at its start
  // and the badge may turn to connecting, either of which could otherwise take away the row along
  // with its progress.
  const isRestarting = useStore(daemonCheck.isRestarting);
  // Also lets the badge appear when a check has failed before any status came.
  const hasFailed = useStore(daemonCheck.hasFailed);
  // Silence outranks the connection state, since a daemon can count as connected and still not
  // answer. With the state 'connected' and isSilent true, the badge is the silent one and the
  // restart is offered.
  const badge = isSilent ? BADGES.silent : pickBadge(status, hasFailed);
  // Follows the same order as the badge, so that the text explains what the badge says: the hint
  // for silence, otherwise the error the status carries.
  const problem = isSilent ? formatMessage('daemonCompanion.silentHint') : status?.error;
  // start() returns its unsubscribe function, which the effect hands to React as cleanup. It loads
  // the companion's status once the daemon is connected, without waiting for a click on the check.
  useEffect(() => daemonCheck.start(), [daemonCheck]);

  const info = status?.daemonInfo;
  // An unknown count becomes 0, and 0 leaves the tile out: the page doesn't tell "none paired"
  // from "not known".
  const pairedDeviceCount = companion?.pairedDeviceCount ?? 0;

  return (
    <section
      data-testid="daemon-companion-container"
      aria-label={formatMessage('app.name')}
      className="mx-auto flex w-full max-w-content flex-col gap-panel"
    >
      <Card data-testid="card-daemon-status">
        <div className="flex flex-wrap items-center gap-card-gap p-panel">
          <span className="flex size-control-lg items-center justify-center rounded-lg bg-muted/half text-muted-foreground">
            <Server aria-hidden className="size-icon-md" />
          </span>
          <h1 className="font-semibold text-base">{formatMessage('daemonCompanion.title')}</h1>
          {(status || hasFailed) && (
            <Badge variant={badge.variant} size="2xs" testid={`badge-daemon-${badge.id}`} role="status">
              <span className={mergeClasses('size-control-tight rounded-full', badge.dot)} />
              {formatMessage(badge.textKey)}
            </Badge>
          )}
          <div className="ml-auto flex gap-item-gap">
            <Button
              id="poc-refresh-btn"
              variant="outline"
              size="sm"
              radius="lg"
              disabled={isChecking}
              onClick={daemonCheck.check}
            >
              <RefreshCw aria-hidden className={isChecking ? 'animate-spin' : undefined} />
              {formatMessage(isChecking ? 'daemonCompanion.checking' : 'nav.checkHealth')}
            </Button>
            <Button
              testid="goto-space-settings-btn"
              variant="secondary"
              size="sm"
              radius="lg"
              onClick={() => {
                // Changes only the hash, so the window goes there without loading its document
                // again.
                window.location.hash = '#settings';
              }}
            >
              <SlidersHorizontal aria-hidden />
              {formatMessage('nav.workspaceSettings')}
            </Button>
          </div>
        </div>
        {(badge.id === 'error' || isRestarting) && (
          <div className="flex flex-wrap items-center justify-between gap-card-gap border-border-subtle border-t bg-destructive/wash px-panel py-card-compact">
            <p
              role="alert"
              className="min-w-0 flex-1 select-text whitespace-pre-line break-words text-destructive-text text-sm"
            >
              {problem}
            </p>
            <Button
              testid="restart-daemon-btn"
              variant="outline"
              size="sm"
              radius="lg"
              disabled={isRestarting}
              onClick={daemonCheck.restart}
            >
              <RotateCw aria-hidden className={isRestarting ? 'animate-spin' : undefined} />
              {formatMessage(isRestarting ? 'daemonCompanion.restarting' : 'daemonCompanion.restart')}
            </Button>
          </div>
        )}
      </Card>

      <Card variant="muted-line" data-testid="card-connection-info">
        <CardHeader className="px-panel py-card-compact">
          <CardTitle>
            <Wifi aria-hidden className="size-icon-xs text-muted-foreground" />
            <CardHeading aria-level={2}>{formatMessage('daemonCompanion.connectionInfoTitle')}</CardHeading>
          </CardTitle>
        </CardHeader>
        {/* The tiles of the last row share its width: none is left empty. */}
        <dl className="flex flex-wrap gap-hairline border-border-subtle border-t">
          <Tile
            caption={formatMessage('daemonCompanion.serviceUrl')}
            value={status?.daemonUrl || '—'}
            testid="daemon-service-url"
          />
          <Tile
            caption={formatMessage('settings.space.kernelVersion')}
            value={info?.daemonVersion || '—'}
            testid="daemon-kernel-version"
          />
          <Tile
            caption={formatMessage('settings.space.daemonPlatform')}
            value={info ? `${info.platform} (${info.processArchitecture})` : '—'}
            testid="daemon-platform-arch"
          />
          {companion?.lanCompanionEnabled === true && (
            <Tile
              caption={formatMessage('daemonCompanion.lanCompanion')}
              value={formatMessage('common.enabled')}
              testid="daemon-lan-companion"
            />
          )}
          {pairedDeviceCount > 0 && (
            <Tile
              caption={formatMessage('daemonCompanion.pairedDevices')}
              value={String(pairedDeviceCount)}
              testid="daemon-paired-devices"
            />
          )}
          <Tile
            caption={formatMessage('settings.space.daemonDataDir')}
            value={status?.dataDir || '~/.tessarin'}
            testid="daemon-data-dir"
          />
        </dl>
      </Card>
    </section>
  );
}

export default DaemonCompanionPage;
