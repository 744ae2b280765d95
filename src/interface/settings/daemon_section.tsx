/*
 * Renders two cards about the local daemon: the yolo mode switch, and tiles with the connection
 * state, versions, address, platform and data directory. Everything shown is derived on each
 * render from nanostores stores and from useVersions, and neither component keeps state of its
 * own. The one write is the switch's change, which goes to setYoloModeWithToast. Where the daemon
 * has reported nothing yet, most tiles show a fallback text instead.
 */
import { useStore } from '@nanostores/react';
import { Activity, ShieldAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Badge } from '../design/badge';
import { HelpTooltip } from '../design/help_tooltip';
import { mergeClasses } from '../design/merge_classes';
import { Switch } from '../design/switch';
import { isDaemonSilent } from '../stores/daemon_silence';
import { daemonStatus } from '../stores/daemon_status_store';
import { spaceSettings } from '../stores/space_settings_store';
import { setYoloModeWithToast } from '../stores/yolo_mode';
import { useMessages } from '../texts/message_formatter';
import { SettingRow, SettingsCard } from './settings_card';
import { useVersions } from './use_versions';

interface TileProps {
  caption: string;
  help?: string;
  /**
   * A node rather than a string, because the status tile passes a Badge while the others pass
   * plain text.
   */
  value: ReactNode;
  /** The whole value, where it may not fit. */
  title?: string;
  testid?: string;
  className?: string;
}

/**
 * Yields a dt and dd pair inside a div, so it has to stand directly in a dl. The value is cut off
 * when it is too wide, hence the title for long ones such as paths.
 */
function Tile({ caption, help, value, title, testid, className }: TileProps) {
  return (
    <div
      className={mergeClasses(
        'flex min-w-none flex-col gap-item-gap-xs rounded-lg bg-muted/subtle px-card-compact py-badge-inset',
        className,
      )}
    >
      <dt className="flex items-center gap-control-tight text-muted-foreground text-xs">
        {caption}
        <HelpTooltip about={caption} content={help} />
      </dt>
      <dd data-testid={testid} title={title} className="select-text truncate font-mono text-sm">
        {value}
      </dd>
    </div>
  );
}

/**
 * The switch is controlled: it shows the stored setting, not the last click, so it moves once
 * spaceSettings changes. While the settings are null it reads as off and is disabled, as it also
 * is without a connection.
 */
function YoloCard() {
  const t = useMessages();
  const isConnected = useStore(daemonStatus)?.state === 'connected';
  const settings = useStore(spaceSettings);
  return (
    <SettingsCard
      testid="card-yolo-mode"
      icon={ShieldAlert}
      iconClassName="text-warning-foreground-aa"
      heading={t('settings.space.yoloSectionTitle')}
    >
      <SettingRow label={t('settings.space.yoloSwitchLabel')} hint={t('settings.space.yoloSwitchHint')}>
        <Switch
          size="sm"
          testid="yolo-mode-switch"
          aria-label={t('settings.space.yoloSwitchLabel')}
          checked={settings?.toolPolicy?.yoloModeEnabled ?? false}
          disabled={!isConnected || settings === null}
          onCheckedChange={setYoloModeWithToast}
        />
      </SettingRow>
    </SettingsCard>
  );
}

export function DaemonSection() {
  const t = useMessages();
  // Until there is a status, the badge below is rendered but invisible: it keeps its room in the
  // tile without claiming a lost connection.
  const status = useStore(daemonStatus);
  const { client, isConnected, kernel } = useVersions();
  // The hook stands before the && on purpose. With isConnected first, a disconnected render would
  // skip useStore and change the order of hooks, which React doesn't allow.
  const isAnswering = !useStore(isDaemonSilent) && isConnected;
  // Names the reason when the daemon isn't answering: connected but silent gives the silent text,
  // not connected gives the disconnected one. It is shown only when isAnswering is false.
  const lapse = isConnected ? 'daemonCompanion.stateSilent' : 'settings.space.daemonDisconnected';
  const unknown = t('project.unknown');
  const info = status?.daemonInfo;
  // An empty path falls back as well, which ?? would let through. Title and value share this
  // string, so the tooltip matches the cut-off text.
  const dataDir = status?.dataDir || '~/.tessarin';
  return (
    <>
      <YoloCard />
      <SettingsCard testid="card-space-daemon" icon={Activity} heading={t('settings.space.tabDaemon')}>
        <dl className="grid grid-cols-2 gap-item-gap">
          <Tile
            className="col-span-full"
            caption={t('settings.space.daemonStatusLabel')}
            value={
              <Badge
                variant={isAnswering ? 'success' : 'destructive'}
                size="2xs"
                className={status ? 'font-sans' : 'invisible font-sans'}
              >
                {t(isAnswering ? 'settings.space.daemonConnected' : lapse)}
              </Badge>
            }
          />
          <Tile
            caption={t('settings.space.clientVersion')}
            testid="daemon-client-version"
            value={client ?? unknown}
          />
          <Tile
            caption={t('settings.space.kernelVersion')}
            testid="daemon-kernel-version"
            value={isConnected ? (kernel ?? unknown) : t('settings.space.daemonDisconnected')}
          />
          <Tile
            caption={t('settings.space.daemonPort')}
            title={status?.daemonUrl}
            value={status?.daemonUrl || '40821 (bind-only)'}
          />
          <Tile
            caption={t('settings.space.daemonPlatform')}
            value={info ? `${info.platform ?? ''} (${info.processArchitecture ?? ''})` : unknown}
          />
          <Tile
            className="col-span-full"
            caption={t('settings.space.daemonDataDir')}
            help={t('settings.space.daemonNotice')}
            testid="daemon-data-dir"
            title={dataDir}
            value={dataDir}
          />
        </dl>
      </SettingsCard>
    </>
  );
}
