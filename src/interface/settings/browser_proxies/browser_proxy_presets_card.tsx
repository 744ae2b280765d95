/*
 * Shows the proxy presets of the window's browser, with a choice of the default, a row for each
 * preset and one editor for adding or changing. The list, the default and the busy flag come from
 * the shared browser state, while what is typed lies in a draft object made once for the module,
 * so it outlives the card. Opening another draft first goes through the guard for unsaved work, as
 * it would replace what is typed. Errors of the draft and of the browser share one line, placed
 * where the user is working.
 */
import { useStore } from '@nanostores/react';
import { Pencil, Plus, Shield, Trash2 } from 'lucide-react';
import { useEffect } from 'react';
import type { BrowserProxyPresetDto } from '../../../shared/api/browser_records';
import { inappBrowser } from '../../browser/in_app_browser';
import { formatProxyAddress } from '../../browser/proxies/proxy_address';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { keepFocusPlace } from '../../design/focus_place';
import { IconButton } from '../../design/icon_button';
import { SavedMark } from '../../design/message_lines';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { type UnsavedWork, unsavedWork } from '../../design/unsaved_work';
import { onPossibleChange } from '../../stores/window_news';
import { formatMessage, useMessages } from '../../texts/message_formatter';
import { SettingRow, SettingsCard } from '../settings_card';
import { BrowserProxyPresetEditor } from './proxy_preset_editor';
import { createProxyPresets, type ProxyPresets } from './proxy_presets';

/** The choice of no proxy at all. */
const DIRECT = '__direct__';

/**
 * With the name US and an address A this gives "US (A)"; the closed select and its list both show
 * it.
 */
const describePreset = (preset: BrowserProxyPresetDto) => `${preset.name} (${formatProxyAddress(preset)})`;

function DefaultProxy({ presets }: { presets: ProxyPresets }) {
  const t = useMessages();
  const { proxyPresets, defaultProxyPresetId } = useStore(inappBrowser.state);
  // Undefined without a default, and also when the default's id is not in the list; in both cases
  // the select shows the direct connection. Choosing DIRECT goes back as null, since the select
  // itself works with a text for each choice.
  const chosen = proxyPresets.find(({ id }) => id === defaultProxyPresetId);
  const label = t('settings.space.browserProxyDefaultLabel');
  const direct = t('settings.space.browserProxyDefaultDirect');
  return (
    <SettingRow label={label}>
      {useStore(presets.isDefaultSaved) && (
        <SavedMark>{t('settings.space.browserProxyDefaultSavedToast')}</SavedMark>
      )}
      <Select
        value={chosen?.id ?? DIRECT}
        onValueChange={(value) => presets.setDefault(value === DIRECT ? null : value)}
      >
        <SelectTrigger
          size="sm"
          testid="browser-proxy-default-select"
          aria-label={label}
          className="max-w-compact"
        >
          {chosen ? describePreset(chosen) : direct}
        </SelectTrigger>
        <SelectContent>
          <SelectItem value={DIRECT} testid="browser-proxy-default-option-direct">
            {direct}
          </SelectItem>
          {proxyPresets.map((preset) => (
            <SelectItem
              key={preset.id}
              value={preset.id}
              testid={`browser-proxy-default-option-${preset.id}`}
            >
              {describePreset(preset)}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </SettingRow>
  );
}

/**
 * One line of the list. The user name and its @ are left out of the address when there is none,
 * and a saved password is only hinted at by a badge. Edit and delete are disabled while proxyBusy
 * is set, so no second operation starts from here.
 */
function PresetRow({ preset, presets }: { preset: BrowserProxyPresetDto; presets: ProxyPresets }) {
  const t = useMessages();
  const { defaultProxyPresetId, proxyBusy } = useStore(inappBrowser.state);
  const { id, name, scheme, host, port, username, hasPassword } = preset;
  const editLabel = t('settings.space.browserProxyEditBtn');
  const deleteLabel = t('settings.space.browserProxyDeleteBtn');
  return (
    <li
      data-testid={`browser-proxy-preset-item-${id}`}
      className="flex items-center gap-item-gap py-card-pad-sm pr-card-pad-sm pl-card-compact"
    >
      <div className="flex min-w-none flex-1 flex-col gap-micro">
        <span className="flex flex-wrap items-center gap-control-tight">
          <span className="truncate font-medium text-sm">{name}</span>
          {id === defaultProxyPresetId && (
            <Badge size="2xs" variant="info">
              {t('settings.space.browserProxyDefaultTag')}
            </Badge>
          )}
          {hasPassword && (
            <Badge size="2xs" variant="success">
              {t('settings.space.browserProxyHasPasswordBadge')}
            </Badge>
          )}
        </span>
        <span className="truncate font-mono text-muted-foreground text-xs">
          {scheme}://{username && `${username}@`}
          {host}:{port}
        </span>
      </div>
      <IconButton
        variant="ghost"
        size="icon-sm"
        testid={`browser-proxy-edit-${id}`}
        label={`${editLabel} ${name}`}
        tip={editLabel}
        disabled={proxyBusy}
        onClick={() => replaceTypedPreset(() => presets.edit(preset))}
      >
        <Pencil aria-hidden />
      </IconButton>
      <IconButton
        variant="ghost"
        size="icon-sm"
        testid={`browser-proxy-delete-${id}`}
        label={`${deleteLabel} ${name}`}
        tip={deleteLabel}
        disabled={proxyBusy}
        onClick={() => {
          // Comes before the removal, because the pressed button disappears with its row and would
          // take the focus along.
          keepFocusPlace();
          void presets.remove(id);
        }}
      >
        <Trash2 aria-hidden />
      </IconButton>
    </li>
  );
}

/** The form lives as long as the window: who fills in a proxy looks up its address in between. */
const presets = createProxyPresets(inappBrowser);
/**
 * A single object for the module, because the guard below finds this work by identity; a new one
 * for each render would not match the reported one.
 */
const typedPreset: UnsavedWork = {
  area: 'window',
  // A function, so that the title is in the language that is set when it is asked for.
  getName: () => formatMessage('settings.space.browserProxyTitle'),
  hasChanges: presets.hasChanges,
};
// Runs once on import and not on mount, so a typed preset still counts as unsaved after the card
// is gone.
unsavedWork.report(typedPreset);

/** There is one editor for all. */
const replaceTypedPreset = (open: () => void) => unsavedWork.leave(open, (work) => work === typedPreset);

/** The proxies that tabs of the window's browser can take, and the one that new tabs get. */
export function BrowserProxyPresetsCard() {
  const t = useMessages();
  useEffect(presets.open, []);
  // The arrow hands React whatever onPossibleChange returns, to be used as the effect's cleanup;
  // braces without a return would drop it.
  useEffect(() => onPossibleChange(() => void inappBrowser.refreshProxies()), []);
  const { proxyPresets, proxyError } = useStore(inappBrowser.state);
  const { draft, error: draftError } = useStore(presets.state);
  // With both set, only the draft's error is shown.
  const error = draftError ?? proxyError;
  // Placed once: under the default choice while there is no draft, and otherwise inside the
  // editor, above its buttons.
  const errorLine = error && (
    <p
      role="alert"
      data-testid="browser-proxy-settings-error"
      className="break-words text-destructive-text text-xs"
    >
      {error}
    </p>
  );
  return (
    <SettingsCard
      testid="card-client-browser-proxies"
      icon={Shield}
      heading={t('settings.space.browserProxyTitle')}
      description={t('settings.space.browserProxyDesc')}
      aside={
        <Button
          variant="outline"
          size="sm"
          testid="browser-proxy-add-btn"
          onClick={() => replaceTypedPreset(presets.create)}
        >
          <Plus aria-hidden />
          {t('settings.space.browserProxyAddBtn')}
        </Button>
      }
    >
      <DefaultProxy presets={presets} />
      {!draft && errorLine}
      {proxyPresets.length === 0 ? (
        <p data-testid="browser-proxy-empty" className="text-muted-foreground text-xs">
          {t('settings.space.browserProxyEmpty')}
        </p>
      ) : (
        <ul
          data-testid="browser-proxy-preset-list"
          className="divide-y divide-border-subtle rounded-lg border border-border-subtle"
        >
          {proxyPresets.map((preset) => (
            <PresetRow key={preset.id} preset={preset} presets={presets} />
          ))}
        </ul>
      )}
      {draft && (
        <BrowserProxyPresetEditor presets={presets} draft={draft}>
          {errorLine}
        </BrowserProxyPresetEditor>
      )}
    </SettingsCard>
  );
}
