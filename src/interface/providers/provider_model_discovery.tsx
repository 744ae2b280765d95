/*
 * Renders a button that asks a provider's service for its models, with a notice or an error beside
 * it. The work is done by a discovery object that is created once and publishes its phase and
 * texts in a store, to which the component subscribes. It reads the current props through a ref,
 * so edits made during a run are visible to it.
 */
import { useStore } from '@nanostores/react';
import { LoaderCircle, Radar } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { ProviderModelObject, ProviderRecord } from '../../shared/api/provider_records';
import {
  getProviderDetails,
  testProviderConnection,
  upsertCustomProvider,
} from '../data/provider_operations';
import { Button } from '../design/button';
import { announceProviderModels } from '../stores/provider_models_event';
import { createModelDiscovery } from './model_discovery';
import { typedKeyOf } from './provider_accounts';
import { useProvidersTexts } from './providers_texts';

interface ProviderModelDiscoveryProps {
  /** With address, proxy and protocols as they are being edited. */
  provider: ProviderRecord;
  apiKey: string;
  onDiscovered: (ids: string[], records: ProviderModelObject[]) => void;
  onSaved: (provider: ProviderRecord) => Promise<void> | void;
}

export function ProviderModelDiscovery(props: ProviderModelDiscoveryProps) {
  const texts = useProvidersTexts();
  const latest = useRef(props);
  // Has no dependency list on purpose: it runs after each commit, or else the discovery would go
  // on seeing an earlier address or key.
  useEffect(() => {
    latest.current = props;
  });
  // The initializer runs once per mount. A new object for each render would lose the running
  // phase, which is why it gets getters instead of values.
  const [discovery] = useState(() =>
    createModelDiscovery({
      upsertCustomProvider,
      getProviderDetails,
      testProviderConnection,
      announceProviderModels,
      getProvider: () => latest.current.provider,
      getTypedKey: () => typedKeyOf(latest.current.apiKey),
      onDiscovered: (ids, records) => latest.current.onDiscovered(ids, records),
      onSaved: (provider) => latest.current.onSaved(provider),
    }),
  );
  // `stop` itself is the cleanup, so it is called when the component goes away.
  useEffect(() => discovery.stop, [discovery]);
  // A phase of null means idle; any other one disables the button, so a click can't start a second
  // run.
  const { phase, errorText, noticeText } = useStore(discovery.state);
  return (
    <fieldset
      data-testid="provider-model-discovery"
      aria-label={texts.discovery}
      className="flex flex-wrap items-center gap-item-gap text-xs"
    >
      {noticeText && (
        <span data-testid="provider-model-discovery-notice" className="text-muted-foreground">
          {noticeText}
        </span>
      )}
      {errorText && (
        <span role="alert" className="select-text text-destructive-text">
          {errorText}
        </span>
      )}
      <Button variant="outline" size="sm" disabled={phase !== null} onClick={discovery.discover}>
        {phase ? <LoaderCircle aria-hidden className="animate-spin" /> : <Radar aria-hidden />}
        {phase ? texts.discovering : texts.discover}
      </Button>
    </fieldset>
  );
}
