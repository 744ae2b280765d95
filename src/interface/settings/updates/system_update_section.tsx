/*
 * Draws the card for updating the app. SystemUpdateSection keeps one update object while it is
 * mounted, starts it in an effect and shows just the card's heading until the preferences have
 * arrived. UpdatePrefs passes changed settings to that object, and UpdateActions offers its check,
 * download and install steps. Results come back through the object's store, so news from the host
 * and the outcome of a click are drawn the same way.
 */
import { useStore } from '@nanostores/react';
import { Download, Loader2, RefreshCw, Sparkles } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { AppUpdatePrefs } from '../../../shared/api/app_update_records';
import { OFFICIAL_UPDATE_BASE_URL } from '../../../shared/api/update_source';
import {
  applyAppUpdate,
  checkAppUpdate,
  downloadAppUpdate,
  getAppUpdateClientInfo,
  getAppUpdatePrefs,
  setAppUpdatePrefs,
} from '../../data/app_update_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { handFocusTo } from '../../design/focus_handover';
import { HelpTooltip } from '../../design/help_tooltip';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { Switch } from '../../design/switch';
import { bridgeEventChannels } from '../../stores/bridge_event_channels';
import { formatBytes } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import { ModeButtons } from '../mode_buttons';
import { SettingRow, SettingsCard } from '../settings_card';
import { useVersions } from '../use_versions';
import { describeVersions } from '../versions';
import { type AppUpdate, createAppUpdate, isReadyToInstall } from './app_update';
import { CheckResultBox, DownloadResultBox, InstallFailureBox } from './update_results';
import { useUpdateTexts } from './update_texts';

/**
 * The order here is the order in the menu. The const assertion keeps the values as literals, so
 * that a found entry fits autoCheckInterval.
 */
const INTERVALS = [
  { value: 'every_4h', labelKey: 'settings.space.updateCheckIntervalEvery4h' },
  { value: 'daily', labelKey: 'settings.space.updateCheckIntervalDaily' },
  { value: 'hourly', labelKey: 'settings.space.updateCheckIntervalHourly' },
] as const;

/**
 * Looked up directly with autoCheckInterval, so an interval added to the preferences needs an
 * entry here and another in INTERVALS, or the menu won't offer it.
 */
const ACTIVE_STATUS_KEYS = {
  every_4h: 'settings.space.updateUnattendedActiveStatus',
  daily: 'settings.space.updateUnattendedActiveStatusDaily',
  hourly: 'settings.space.updateUnattendedActiveStatusHourly',
} as const;

interface UpdatePrefsProps {
  prefs: AppUpdatePrefs;
  /**
   * Gets just the field that changed; the host merges it and answers with the full preferences.
   */
  onChange: (changes: Partial<AppUpdatePrefs>) => void;
}

/**
 * Keeps no state of its own. A switch moves once the host has stored the change and the store has
 * the answer, so a refused change leaves it where it was.
 */
function UpdatePrefs({ prefs, onChange }: UpdatePrefsProps) {
  const t = useMessages();
  const texts = useUpdateTexts();
  // checkOnStartup isn't taken, because the start switch is disabled and follows
  // periodicCheckEnabled instead.
  const { channel, autoCheckInterval, periodicCheckEnabled, unattendedAutoUpdate, baseUrl } = prefs;
  const periodicLabel = t('settings.space.updatePeriodicCheck');
  const startupLabel = t('settings.space.updateCheckOnStartup');
  // An exact comparison: the same address with an added slash would count as another source and
  // lose the badge and the tooltip.
  const isOfficialSource = baseUrl === OFFICIAL_UPDATE_BASE_URL;
  // The status line below this switch needs an address and periodic checks as well as the switch
  // itself. Turning periodic checks off hides the line although the switch stays on.
  const unattendedLabel = t('settings.space.updateUnattendedAutoUpdate');
  return (
    <>
      <ModeButtons
        label={t('settings.space.updateChannel')}
        options={[
          {
            value: 'stable',
            label: t('settings.space.updateChannelStable'),
            testid: 'about-update-channel-stable',
          },
          {
            value: 'beta',
            label: t('settings.space.updateChannelBeta'),
            testid: 'about-update-channel-beta',
          },
        ]}
        value={channel}
        onChange={(value) => onChange({ channel: value })}
      />
      <SettingRow label={periodicLabel}>
        {periodicCheckEnabled && (
          <Select
            value={autoCheckInterval}
            onValueChange={(value) => {
              // Narrows the select's value to one of the known intervals. 'daily' is found and
              // sent on as autoCheckInterval, while a value outside the list is dropped and
              // nothing is stored.
              const interval = INTERVALS.find((entry) => entry.value === value);
              if (interval) onChange({ autoCheckInterval: interval.value });
            }}
          >
            <SelectTrigger size="sm" testid="about-update-interval-select" aria-label={periodicLabel} />
            <SelectContent>
              {INTERVALS.map(({ value, labelKey }) => (
                <SelectItem key={value} value={value}>
                  {t(labelKey)}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
        <Switch
          size="sm"
          testid="about-update-periodic-check"
          aria-label={periodicLabel}
          checked={periodicCheckEnabled}
          onCheckedChange={(checked) => onChange({ periodicCheckEnabled: checked })}
        />
      </SettingRow>
      {/* The host always begins its regular checks with one at the start. */}
      <SettingRow label={startupLabel} hint={texts.startupHint}>
        <Switch
          size="sm"
          testid="about-update-check-on-startup"
          aria-label={startupLabel}
          disabled
          checked={periodicCheckEnabled}
        />
      </SettingRow>
      <div className="flex flex-col gap-item-gap">
        <span className="flex items-center gap-control-tight font-medium text-sm">
          {t('settings.space.updateSourceUrl')}
          {isOfficialSource && <HelpTooltip content={t('settings.space.updateSourceUrlHint')} />}
        </span>
        <div
          data-testid="about-update-source-url"
          className="flex min-h-control-sm select-text items-center justify-between gap-item-gap rounded-md bg-muted/subtle px-badge-inset font-mono text-xs"
        >
          {baseUrl ? (
            <>
              <span className="truncate">{baseUrl}</span>
              {isOfficialSource && (
                <Badge variant="secondary" size="2xs" className="font-sans">
                  Official CDN
                </Badge>
              )}
            </>
          ) : (
            <span className="font-sans text-muted-foreground">{t('settings.space.updateUnconfigured')}</span>
          )}
        </div>
      </div>
      <div className="flex flex-col gap-card-gap">
        <SettingRow label={unattendedLabel} hint={t('settings.space.updateUnattendedAutoUpdateDesc')}>
          <Switch
            size="sm"
            testid="about-update-unattended"
            aria-label={unattendedLabel}
            checked={unattendedAutoUpdate}
            onCheckedChange={(checked) => onChange({ unattendedAutoUpdate: checked })}
          />
        </SettingRow>
        {baseUrl && periodicCheckEnabled && unattendedAutoUpdate && (
          <p
            data-testid="about-unattended-status-card"
            className="rounded-lg border border-success/veil bg-success/wash px-card-compact py-card-pad-sm text-success-foreground-aa text-xs"
          >
            {t(ACTIVE_STATUS_KEYS[autoCheckInterval])}
          </p>
        )}
      </div>
    </>
  );
}

/** Each step's button makes way for the next one's, or for the earlier one's after a failure. */
const handOnFocus = () => handFocusTo('about-update-install-now', 'about-update-download');

/**
 * Shows one next step at a time. With 2.0 on offer and nothing fetched there is a download button;
 * once 2.0 lies ready the install button takes its place; an offer of 3.0 brings the download
 * button back. Both steps catch a failing host call themselves, so the focus handover chained to
 * them runs after a failure too. That matters because a failed install removes its own button.
 */
function UpdateActions({ update }: { update: AppUpdate }) {
  const t = useMessages();
  const texts = useUpdateTexts();
  const state = useStore(update.state);
  const { busy, checkResult, downloadResult, percent, installFailure } = state;
  const isAvailable = checkResult?.status === 'available';
  // Taken from the result on show, so the wording changes with it: a failed check replaces the
  // offer by a result without a mode, and the labels fall back to those of a full download.
  const isDelta = checkResult?.mode === 'delta';
  // Null when the size is missing or 0; the texts that mention the size have to cope with that.
  const deltaSize = checkResult?.deltaSize ? formatBytes(checkResult.deltaSize) : null;
  // Doesn't depend on isAvailable. If 2.0 lies ready and no check result names a version, this is
  // true, so the install button can show before any check was made here.
  const isReady = isReadyToInstall(state);
  // True for a download begun in this window, whereas percent may also come from another window's
  // download. The progress bar therefore shows for either. Before the first progress event percent
  // is null: the bar stands at 0% and the button shows no number.
  const isDownloading = busy === 'downloading';
  const downloadLabel = isDelta ? texts.downloadDelta : t('settings.space.updateDownload');
  const downloadingLabel = isDelta ? texts.downloadingDeltaNow : t('settings.space.updateDownloading');
  return (
    <div className="flex flex-col gap-card-gap">
      {isDelta && isAvailable && (
        <Badge variant="info" testid="about-update-delta-badge" className="self-start">
          {texts.delta(deltaSize)}
        </Badge>
      )}
      <div className="flex flex-wrap gap-item-gap">
        <Button
          variant="outline"
          size="sm"
          testid="about-check-update"
          disabled={busy === 'checking' || isDownloading}
          onClick={update.check}
        >
          {busy === 'checking' ? <Loader2 aria-hidden className="animate-spin" /> : <RefreshCw aria-hidden />}
          {busy === 'checking' ? texts.checking : t('settings.space.checkUpdate')}
        </Button>
        {isAvailable && !isReady && (
          <Button
            size="sm"
            testid="about-update-download"
            disabled={busy === 'checking' || isDownloading}
            onClick={() => void update.download().then(handOnFocus)}
          >
            {isDownloading ? <Loader2 aria-hidden className="animate-spin" /> : <Download aria-hidden />}
            {isDownloading ? downloadingLabel : downloadLabel}
            {isDownloading && percent !== null && ` ${percent}%`}
          </Button>
        )}
        {isReady && (
          <Button
            size="sm"
            testid="about-update-install-now"
            disabled={busy === 'installing'}
            onClick={() => void update.install().then(handOnFocus)}
          >
            {busy === 'installing' ? (
              <Loader2 aria-hidden className="animate-spin" />
            ) : (
              <Sparkles aria-hidden />
            )}
            {busy === 'installing' ? texts.installing : texts.installNow}
          </Button>
        )}
      </div>
      {(isDownloading || percent !== null) && (
        <div
          data-testid="about-download-progress-container"
          className="flex flex-col gap-item-gap-xs text-xs"
        >
          <div className="flex justify-between gap-item-gap text-muted-foreground">
            <span>{isDelta ? texts.downloadingDelta(deltaSize) : texts.downloading}</span>
            <span className="tabular-nums">{percent ?? 0}%</span>
          </div>
          <div className="h-progress overflow-hidden rounded-full bg-muted">
            <div
              data-testid="about-download-progress-bar"
              className="h-full rounded-full bg-primary transition-[width]"
              style={{ width: `${percent ?? 0}%` }}
            />
          </div>
        </div>
      )}
      {checkResult && <CheckResultBox result={checkResult} />}
      {downloadResult && <DownloadResultBox result={downloadResult} isDelta={isDelta} />}
      {installFailure && <InstallFailureBox reason={installFailure} />}
    </div>
  );
}

/**
 * The preferences start as null, which keeps the controls away. If reading them fails, the update
 * falls back to its usual ones, so the controls appear either way.
 */
export function SystemUpdateSection() {
  const t = useMessages();
  const { client: currentVersion } = describeVersions(useVersions(), t);
  // The update object is created once, on the first render, and would otherwise hold on to the
  // version known at that moment. The ref carries later values to it.
  const latestVersion = useRef(currentVersion);
  latestVersion.current = currentVersion;
  // The initializer runs once per mounted component. Creating the object in the render body would
  // give each render an empty state and make the effect below stop and start again.
  const [update] = useState(() =>
    createAppUpdate({
      getAppUpdateClientInfo,
      getAppUpdatePrefs,
      setAppUpdatePrefs,
      checkAppUpdate,
      downloadAppUpdate,
      applyAppUpdate,
      channels: bridgeEventChannels,
      // Called when a result is put together, for example after a failed check, and so reads the
      // version of the latest render.
      getCurrentVersion: () => latestVersion.current,
    }),
  );
  // start returns the function that removes its subscriptions, and the effect hands that to React
  // as its cleanup. After unmounting, events no longer reach this object; a fresh start on the
  // same object subscribes again and rereads the preferences.
  useEffect(() => update.start(), [update]);
  const { prefs } = useStore(update.state);
  // The update's methods can be passed on bare, as changePrefs is here and check is on its button,
  // because they work on variables of createAppUpdate and don't use this.
  return (
    <SettingsCard
      testid="card-standalone-system-update"
      icon={RefreshCw}
      heading={t('settings.space.navSystemUpdate')}
    >
      {prefs && (
        <>
          <p data-testid="about-manual-install-notice" className="text-muted-foreground text-xs">
            {t('settings.space.updateManualInstallNotice')}
          </p>
          <UpdatePrefs prefs={prefs} onChange={update.changePrefs} />
          <UpdateActions update={update} />
        </>
      )}
    </SettingsCard>
  );
}
