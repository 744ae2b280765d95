/*
 * Lets the user choose which models a provider offers, from one list made of the given options and
 * those that discovery has found. The selection belongs to the parent; what was discovered and
 * whether the manual form is open are kept here. Discovery and the form both add to the selection
 * through the same helper, while the picker replaces it as a whole.
 */
import { Plus, X } from 'lucide-react';
import { useState } from 'react';
import { completeAddress, completeProxyAddress } from '../../shared/addresses';
import type { ProviderModelObject, ProviderRecord } from '../../shared/api/provider_records';
import { Button } from '../design/button';
import { normalizeModelOptions } from '../model_choice/model_options';
import { ModelPicker } from '../model_choice/model_picker';
import { type ModelPickerOption, uniqueOptions } from '../model_choice/picker_options';
import { inferModelWireProtocol } from '../models/wire_protocol';
import { ManualModelForm } from './manual_model_form';
import { ProviderModelDiscovery } from './provider_model_discovery';
import { useProvidersTexts } from './providers_texts';

interface ManualModelEntryProps {
  /** As stored; none while it isn't. */
  provider: ProviderRecord | null;
  /** As they are being edited. */
  endpoint: string;
  proxy: string;
  /**
   * Goes to discovery alone; the manual form doesn't get it.
   */
  apiKey: string;
  options: readonly ModelPickerOption[];
  /**
   * The order matters: the manual form takes the first one as its default.
   */
  protocols: readonly string[];
  /** The provider waits for its sign-in. */
  oauthPending: boolean;
  selected: readonly string[];
  /**
   * Gets the complete new selection, not the difference.
   */
  onSelectedChange: (selected: string[]) => void;
  onSaved?: () => Promise<void> | void;
}

/** The models of a provider: which of them it offers, what its service lists, and those that are added by hand. */
export function ManualModelEntry({
  provider,
  endpoint,
  proxy,
  apiKey,
  options,
  protocols,
  oauthPending,
  selected,
  onSelectedChange,
  onSaved,
}: ManualModelEntryProps) {
  const texts = useProvidersTexts();
  // Each discovery replaces the former records, and they are gone once the component unmounts.
  const [discovered, setDiscovered] = useState<readonly ProviderModelObject[]>([]);
  const [isFormOpen, setFormOpen] = useState(false);
  // Adds and never removes, keeping the present order: with "a" and "b" selected, the ids "b" and
  // "c" give "a", "b", "c".
  const select = (ids: readonly string[]) => onSelectedChange([...new Set([...selected, ...ids])]);
  const found = normalizeModelOptions(discovered).map((option) => ({ ...option }));
  // Protocols are worked out on each render from the list as it is being edited, so a change there
  // shows at once.
  const known = uniqueOptions([...options, ...found]).map((option) => ({
    ...option,
    provider: undefined, // The list then sorts them by family.
    protocol: inferModelWireProtocol(option, protocols),
  }));
  // Without a stored provider there is neither discovery nor a manual form, but the picker still
  // works on the given options. A pending sign-in replaces the picker alone. Discovery is keyed by
  // the provider's name, so another provider starts with a fresh one, and it is given the edited
  // address, proxy and protocols over the stored ones.
  return (
    <section data-testid="detail-section-models" className="flex flex-col gap-card-gap">
      <header className="flex flex-wrap items-center justify-between gap-item-gap">
        <h3 className="font-semibold text-sm">{texts.models}</h3>
        {provider && (
          <div className="flex flex-wrap items-center gap-item-gap">
            <Button
              variant="ghost"
              size="sm"
              testid="btn-toggle-manual-model"
              aria-expanded={isFormOpen}
              onClick={() => setFormOpen(!isFormOpen)}
            >
              {isFormOpen ? <X aria-hidden /> : <Plus aria-hidden />}
              {isFormOpen ? texts.closeManual : texts.openManual}
            </Button>
            <ProviderModelDiscovery
              key={provider.name}
              provider={{
                ...provider,
                baseUrl: completeAddress(endpoint),
                proxy: completeProxyAddress(proxy) || undefined,
                protocols: [...protocols],
              }}
              apiKey={apiKey}
              onDiscovered={(ids, records) => {
                // The records become options of the list, so that the ids selected next can be
                // found in it.
                setDiscovered(records);
                select(ids);
              }}
              onSaved={() => onSaved?.()}
            />
          </div>
        )}
      </header>
      {provider && isFormOpen && (
        <ManualModelForm
          provider={provider}
          protocols={protocols}
          onAdded={(modelId) => {
            // Selects the model before the parent hears of the save. The promise is returned
            // because the form awaits it before it ends its saving state.
            select([modelId]);
            return onSaved?.();
          }}
        />
      )}
      {oauthPending ? (
        <p
          data-testid="detail-models-empty"
          className="rounded-lg bg-muted/subtle p-card-compact text-muted-foreground text-sm"
        >
          {texts.oauthPending}
        </p>
      ) : (
        <div data-testid="provider-model-picker" className="rounded-lg border border-border-subtle bg-card">
          <ModelPicker
            compactHeight
            listClassName="max-h-drawer-list"
            options={known}
            value={selected}
            onChange={onSelectedChange}
            searchPlaceholder={texts.searchModels}
          />
        </div>
      )}
    </section>
  );
}
