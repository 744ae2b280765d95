import { useStore } from '@nanostores/react';
import { useId } from 'react';
import { MAX_RELAY_PORT, MIN_RELAY_PORT } from '../../../shared/api/browser_relay_records';
import { useRelayTexts } from '../../browser/relay/relay_texts';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { Input } from '../../design/input';
import { SavedMark } from '../../design/message_lines';
import { useUnsavedWork } from '../../design/use_unsaved_work';
import type { RelaySettings } from './relay_settings';

const HIDDEN_TOKEN = '•'.repeat(12);

function PortField({ settings }: { settings: RelaySettings }) {
  const { setting: t } = useRelayTexts();
  const { port, config, isPortSaved, busyParts } = useStore(settings.state);
  const id = useId();
  useUnsavedWork({
    getName: () => t('portLabel'),
    hasChanges: () => config !== null && port !== String(config.port),
  });
  const isBusy = busyParts.includes('port');
  return (
    <form
      noValidate
      className="flex flex-col gap-item-gap"
      onSubmit={(event) => {
        event.preventDefault();
        void settings.savePort();
      }}
    >
      <label htmlFor={id} className="font-medium text-sm">
        {t('portLabel')}
      </label>
      <div className="flex gap-item-gap">
        <Input
          id={id}
          testid="relay-port-input"
          type="number"
          min={MIN_RELAY_PORT}
          max={MAX_RELAY_PORT}
          className="w-preset font-mono"
          disabled={isBusy}
          value={port}
          onValueChange={settings.typePort}
        />
        <Button type="submit" variant="outline" testid="relay-port-save-btn" disabled={isBusy}>
          {t('portSave')}
        </Button>
        {isPortSaved && <SavedMark>{t('toastPortSaved')}</SavedMark>}
      </div>
      <p className="text-muted-foreground text-xs">{t('portHint')}</p>
    </form>
  );
}

function TokenField({ settings }: { settings: RelaySettings }) {
  const { setting: t } = useRelayTexts();
  const { config, revealedToken, busyParts } = useStore(settings.state);
  const isBusy = busyParts.includes('token');
  const toggleLabel = t(revealedToken ? 'tokenHide' : 'tokenShow');
  return (
    <div className="flex flex-col gap-item-gap">
      <span className="flex items-center gap-item-gap font-medium text-sm">
        {t('tokenLabel')}
        {config?.encrypted && (
          <Badge size="2xs" variant="success" testid="relay-encrypted-badge">
            {t('encryptedBadge')}
          </Badge>
        )}
      </span>
      <div className="flex gap-item-gap">
        <code
          data-testid="relay-token-value"
          className="flex min-h-control-md min-w-none flex-1 select-text items-center break-all rounded-md bg-code-background px-card-compact font-mono text-xs"
        >
          {revealedToken ?? (config?.tokenMasked || HIDDEN_TOKEN)}
        </code>
        <Button
          variant="outline"
          testid="relay-token-toggle-btn"
          aria-label={toggleLabel}
          disabled={isBusy}
          onClick={settings.toggleToken}
        >
          {toggleLabel}
        </Button>
      </div>
      <div className="flex flex-wrap gap-item-gap">
        <Button size="sm" testid="relay-pairing-copy-btn" disabled={isBusy} onClick={settings.copyPairing}>
          {t('copyPairingInfo')}
        </Button>
        <Button
          size="sm"
          variant="outline"
          testid="relay-token-copy-btn"
          disabled={isBusy}
          onClick={settings.copyToken}
        >
          {t('tokenCopy')}
        </Button>
        <Button
          size="sm"
          variant="destructive-ghost"
          className="ml-auto"
          testid="relay-token-rotate-btn"
          disabled={isBusy}
          onClick={settings.rotateToken}
        >
          {t('tokenRotate')}
        </Button>
      </div>
    </div>
  );
}

/** The port and token that the user enters in the relay extension. */
export function RelayPairing({ settings }: { settings: RelaySettings }) {
  return (
    <section className="flex flex-col gap-form rounded-lg border border-border-subtle p-panel">
      <PortField settings={settings} />
      <TokenField settings={settings} />
    </section>
  );
}
