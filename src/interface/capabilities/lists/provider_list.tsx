/*
 * Shows the providers of the catalog store that match the search, split into cards for those in
 * use and a folded section of rows for the others. The list is derived anew on each render from
 * the store, the quota store and `search`; its one state of its own is whether the section is
 * open. Switching and deleting go through the provider actions, and a provider changes its place
 * when the store brings the changed record. Configuring is handed to the caller.
 */
import { useStore } from '@nanostores/react';
import { ChevronRight, Cpu } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { foldText } from '../../../shared/folded_text';
import { ArmedButton } from '../../design/armed_button';
import { Button } from '../../design/button';
import { EmptyState } from '../../design/empty_state';
import { keepFocusPlace } from '../../design/focus_place';
import { Switch } from '../../design/switch';
import { DaemonWait } from '../../navigation/daemon_wait';
import { ProviderGroupCard } from '../../providers/provider_group_card';
import { useProvidersTexts } from '../../providers/providers_texts';
import { capabilityCatalog } from '../capability_catalog';
import { useCapabilityTexts } from '../capability_texts';
import { deleteProviderRecord, toggleProviderRecord } from '../provider_actions';
import { providerQuotas } from '../provider_quotas';

/**
 * An empty `displayName` falls back to `name`. The trimmed result is also what the list compares
 * to find providers that look alike.
 */
const shownName = ({ displayName, name }: ProviderRecord) => (displayName || name).trim();

/** A provider that is switched on or off goes to another list. */
function toggle(provider: ProviderRecord, isEnabled: boolean): Promise<void> {
  // Has to come before the change: once the record is updated, the card or row that holds the
  // focus leaves its list.
  keepFocusPlace();
  return toggleProviderRecord(provider, isEnabled);
}

interface DisabledRowProps {
  provider: ProviderRecord;
  onConfigure(): void;
}

/**
 * The short form of a provider that is switched off. Its switch is fixed at off, since a
 * successful change takes the row out of this section; when the change fails, the row stays and
 * the switch is still right.
 */
function DisabledRow({ provider, onConfigure }: DisabledRowProps) {
  const texts = useCapabilityTexts();
  const providersTexts = useProvidersTexts();
  const { name, baseUrl, models } = provider;
  const title = shownName(provider);
  return (
    <li
      data-testid={`provider-disabled-row-${name}`}
      className="flex flex-wrap items-center gap-item-gap px-card-compact py-card-pad-sm"
    >
      <div className="flex min-w-preset flex-1 flex-col">
        <span className="truncate text-sm">{title}</span>
        <span className="truncate text-muted-foreground text-xs">
          {texts.disabledMeta(baseUrl || providersTexts.noEndpoint, models?.length ?? 0)}
        </span>
      </div>
      <Switch
        size="sm"
        testid={`provider-disabled-enabled-${name}`}
        aria-label={title}
        checked={false}
        onCheckedChange={() => toggle(provider, true)}
      />
      <Button
        variant="outline"
        size="sm"
        testid={`btn-configure-disabled-${name}`}
        aria-label={providersTexts.configureProvider(title)}
        onClick={onConfigure}
      >
        {providersTexts.configure}
      </Button>
      <ArmedButton
        size="sm"
        testid={`btn-delete-provider-${name}`}
        label={texts.delete}
        subject={title}
        onConfirm={() => deleteProviderRecord(provider)}
      />
    </li>
  );
}

interface ProviderListProps {
  /**
   * Expected to be folded already: the providers' text goes through `foldText` before the
   * comparison, this doesn't.
   */
  search: string;
  onConfigure(provider: ProviderRecord): void;
}

/** The providers of the space, those in use first. */
export function ProviderList({ search, onConfigure }: ProviderListProps) {
  const texts = useCapabilityTexts();
  const { providers, areProvidersRead, drivers, loadError } = useStore(capabilityCatalog.state);
  const quotas = useStore(providerQuotas.quotas);
  // Starts folded. When a search matches only disabled providers, the user sees the line that none
  // is enabled and the section's button with the count.
  const [showsDisabled, setShowsDisabled] = useState(false);
  // The fields are joined into one text, with missing ones as empty text so that "undefined" can't
  // be matched. An empty search is part of every text and keeps all providers.
  const found = providers.filter(({ displayName, name, baseUrl, driverKey, type }) =>
    foldText(`${displayName ?? ''} ${name} ${baseUrl ?? ''} ${driverKey ?? ''} ${type}`).includes(search),
  );
  // A record without the `enabled` field counts as switched on; only an explicit false puts it
  // among the disabled. The two tests are exact opposites, so no provider is lost or listed twice.
  const enabled = found.filter((provider) => provider.enabled !== false);
  const disabled = found.filter((provider) => provider.enabled === false);
  // Taken from all matches, enabled or not, so a card can also be ambiguous because of a disabled
  // namesake.
  const names = found.map((provider) => shownName(provider).toLowerCase());
  // The provider finds itself once, hence more than one. With "Work" and "work " both names become
  // "work", the count is 2, and an enabled one shows its instance details; a search that leaves
  // one of them out brings the count to 1 and hides them.
  const isAmbiguous = (provider: ProviderRecord) =>
    names.filter((name) => name === shownName(provider).toLowerCase()).length > 1;
  // Gets the unfiltered list, so typing in the search field doesn't start this again; a new list
  // from the store does.
  useEffect(() => providerQuotas.readMissing(providers), [providers]);

  if (found.length === 0) {
    // The page says what keeps it from being read.
    if (!areProvidersRead) return loadError === null && <DaemonWait>{texts.loading}</DaemonWait>;
    // Reached only once the providers are read, so an empty result means either that nothing
    // matches the search or that there is no provider at all.
    return (
      <EmptyState
        testid="provider-list-empty"
        icon={Cpu}
        heading={search ? texts.noProviderMatch : texts.noProviders}
        hint={search ? texts.noProviderMatchHint : texts.noProvidersHint}
      />
    );
  }
  return (
    <div className="flex flex-col gap-panel">
      {enabled.length > 0 ? (
        <div data-testid="provider-enabled-list" className="flex flex-col gap-item-gap">
          {enabled.map((provider) => (
            <ProviderGroupCard
              key={provider.name}
              provider={provider}
              drivers={drivers}
              quota={quotas[provider.name]?.quota}
              quotaLoading={quotas[provider.name]?.isLoading}
              showInstanceMeta={isAmbiguous(provider)}
              onRefreshQuota={() => providerQuotas.refresh(provider)}
              onToggle={(isOn) => toggle(provider, isOn)}
              onConfigure={() => onConfigure(provider)}
            />
          ))}
        </div>
      ) : (
        <p className="text-muted-foreground text-sm">{texts.noneEnabled}</p>
      )}
      {disabled.length > 0 && (
        <section data-testid="provider-disabled-section" className="flex flex-col gap-item-gap">
          <button
            type="button"
            data-testid="btn-toggle-disabled-providers"
            aria-expanded={showsDisabled}
            onClick={() => setShowsDisabled(!showsDisabled)}
            className="group flex items-center gap-control-tight self-start rounded-md text-muted-foreground text-sm outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
          >
            <ChevronRight
              aria-hidden
              className="size-icon-xs transition-transform group-aria-expanded:rotate-90"
            />
            {texts.disabledProviders(disabled.length)}
          </button>
          {showsDisabled && (
            <ul className="divide-y divide-border-subtle rounded-xl border border-border-subtle bg-card">
              {disabled.map((provider) => (
                <DisabledRow
                  key={provider.name}
                  provider={provider}
                  onConfigure={() => onConfigure(provider)}
                />
              ))}
            </ul>
          )}
        </section>
      )}
    </div>
  );
}
