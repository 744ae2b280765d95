/*
 * Edits one provider: its sign-in or accounts, endpoint, models and, where there is one, its
 * panel. Most sections write into the edits of a detail object that lives as long as the drawer,
 * and those wait until save runs. Other actions take effect at once: the enabling switch,
 * deletion, imported accounts, stored models and the panel's model mapping. After an import or
 * stored models, the catalog is reloaded first and the detail adopts the result second. Entries
 * typed but not yet added are tracked apart, and count as changes when the drawer is left.
 */
import { useStore } from '@nanostores/react';
import { useEffect, useMemo, useState } from 'react';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { broadcastCategorySettingsChanged } from '../../data/capability_operations';
import {
  getProviderDetails,
  testProviderConnection,
  upsertCustomProvider,
} from '../../data/provider_operations';
import { ArmedButton } from '../../design/armed_button';
import { useLeaveQuestion } from '../../design/leave_question';
import { notify } from '../../design/notify';
import { Switch } from '../../design/switch';
import { normalizeModelOptions } from '../../model_choice/model_options';
import type { ModelPickerOption } from '../../model_choice/picker_options';
import {
  defaultAddressOf,
  findProviderDriver,
  listPresetModelsForProtocols,
} from '../../models/driver_catalog';
import { ManualModelEntry } from '../../providers/manual_model_entry';
import { unsavedKeyOf } from '../../providers/provider_accounts';
import { ProviderAccountsPanel } from '../../providers/provider_accounts_panel';
import { ProviderEndpointPanel } from '../../providers/provider_endpoint_panel';
import {
  describeProviderDriver,
  presetModelsOfDriver,
  toProviderDriverPresets,
} from '../../providers/provider_presets';
import { createUnfinishedEntries, UnfinishedEntries } from '../../providers/unfinished_entries';
import { findProviderByName, saveProviderModelMapping } from '../../providers/workflow_mapping';
import { announceProviderModels } from '../../stores/provider_models_event';
import { LOCAL_SPACE_ID, workspaceStore } from '../../stores/workspace_store';
import { useMessages } from '../../texts/message_formatter';
import { capabilityCatalog } from '../capability_catalog';
import { isUsable } from '../capability_entries';
import { useCapabilityTexts } from '../capability_texts';
import type { PanelModelWrite } from '../panels/provider_panel';
import { ProviderPanelFrame } from '../panels/provider_panel_frame';
import {
  deleteProviderRecord,
  findFirstModels,
  saveProvider,
  toggleProviderRecord,
} from '../provider_actions';
import { onSignedIn } from '../provider_detail/official_logins';
import { describePanel } from '../provider_detail/panel_descriptor';
import { createProviderDetail } from '../provider_detail/provider_detail';
import { isOwnProvider } from '../provider_detail/provider_edits';
import { providerQuotas } from '../provider_quotas';
import { DetailDrawer, SaveButtons } from './detail_drawer';
import { ProviderHeading } from './provider_heading';
import { SignInSections } from './sign_in_sections';

interface ProviderDrawerProps {
  provider: ProviderRecord;
  /** The tab behind the drawer, whose models may go by another name after a rename. */
  categoryId: string;
  onClose(): void;
}

/** Everything that can be set of a provider. */
export function ProviderDrawer({ provider, categoryId, onClose }: ProviderDrawerProps) {
  const t = useMessages();
  const texts = useCapabilityTexts();
  const { drivers } = useStore(capabilityCatalog.state);
  const driver = findProviderDriver(provider, drivers);
  const presets = useMemo(() => toProviderDriverPresets(drivers), [drivers]);

  // Made once and kept in state, so that edits outlive the renders that a new provider record
  // causes. The getters given to it read the catalog when called, because values captured here
  // would stay those of the first render.
  const [detail] = useState(() => {
    // If the catalog has no provider of this name any more, the record from the first render
    // stands in.
    const current = () =>
      findProviderByName(capabilityCatalog.state.get().providers, provider.name) ?? provider;
    return createProviderDetail({
      getProvider: current,
      getDriver: () => findProviderDriver(current(), capabilityCatalog.state.get().drivers),
      saveProvider: (input) => saveProvider(input, texts.providerNotSaved),
      reloadProviders: capabilityCatalog.reloadProviders,
      testConnection: testProviderConnection,
    });
  });
  // What is left after these three fields is spread as props into the sign-in, accounts and
  // endpoint sections, so a field added to the detail's state reaches all of them.
  const { edits, isSaving, saveError, ...ping } = useStore(detail.state);
  const quota = useStore(providerQuotas.quotas)[provider.name];
  // Fixed at opening, since models may be found and stored while the drawer is open; save compares
  // this with what is there afterwards.
  const [hadModels] = useState(() => (provider.modelObjects ?? []).length > 0);
  // Keeps the first record so that the quota is refreshed once per opening; with provider as the
  // dependency, each new record would refresh it again.
  const [opened] = useState(provider);
  const [quotaEpoch, setQuotaEpoch] = useState(0);
  const [isProxyOpen, setProxyOpen] = useState(false);
  useEffect(() => void providerQuotas.refresh(opened), [opened]);
  useEffect(() => providerQuotas.readMissing([provider]), [provider]);
  // React calls what onSignedIn returns when the drawer goes, which ends the listening.
  useEffect(() => onSignedIn(detail.adoptAccounts), [detail]);

  const [unfinished] = useState(createUnfinishedEntries);
  // The closing button and Escape go through requestLeave. Cancel and a finished save or deletion
  // call onClose directly and raise no question.
  const { requestLeave, question } = useLeaveQuestion({
    getName: () => provider.name,
    hasChanges: () => detail.hasChanges() || unfinished.hasAny(),
    leave: onClose,
    warning: t('settings.space.unsavedProviderBody'),
  });

  // The order matters: pending entries are added first, since that may change the edits, and only
  // then is it asked whether anything needs sending. The drawer can close before the end, so the
  // notices and the search for first models may run after it is gone.
  async function save() {
    // Entries that can't be added yet stay open with their reason, and hold up nothing else.
    const isComplete = await unfinished.addAll();
    const close = () => isComplete && onClose();
    // Found and added models are stored at once, and then there is nothing left to send.
    if (!detail.hasChanges()) return close();
    const saved = await detail.save();
    // Without a result the drawer stays open, where saveError can be shown above the buttons.
    if (!saved) return;
    close();
    // The assistant's default may come with a provider's first models, also those found since, and go with its last.
    const hasKeptDefaults = hadModels && (saved.models ?? modelObjects).length > 0;
    // With models at opening and 2 after the save, this is providerSaved; with none at opening, or
    // none left, it is settingsSaved. If the save carried no models, the provider's present list
    // counts.
    const savedText = hasKeptDefaults ? texts.providerSaved : texts.settingsSaved;
    notify.success(saved.originalName ? texts.providerRenamed(saved.name) : savedText);
    if (saved.originalName) broadcastCategorySettingsChanged(categoryId);
    if (saved.models) announceProviderModels(saved.name);
    // A corrected key or address may be all that its models were waiting for.
    else if (!hadModels) await findFirstModels(saved.name);
  }
  // Saves the panel's choice at once, outside the edits and the save button. The fresh list is put
  // in the catalog before the announcement, so that a listener that reads the catalog finds the
  // new models.
  async function saveModelMapping(write: PanelModelWrite) {
    const { saved, providers } = await saveProviderModelMapping(provider.name, write, {
      presetModels: driver?.presetModels,
      loadProviders: getProviderDetails,
      saveProvider: upsertCustomProvider,
    });
    capabilityCatalog.setProviders(providers);
    announceProviderModels(provider.name);
    return saved;
  }

  const { name, protocols = [], modelObjects = [], supportsQuota, enabled } = provider;
  const isOauth = provider.authType === 'oauth';
  // For a driver with a fixed address, an edited endpoint wins over the driver's default; for
  // others this is empty.
  const fixedEndpoint = driver?.fixedBaseUrl ? edits.endpoint || driver.defaultBaseUrl || '' : '';
  const driverPreset = driver && toProviderDriverPresets([driver])[0];
  // The provider's own models come first, then the presets of its protocols, then those of its
  // driver; repeats are not removed here. Copying each option keeps later changes to its fields
  // off the shared preset objects.
  const options: ModelPickerOption[] = [
    ...normalizeModelOptions(modelObjects),
    ...listPresetModelsForProtocols(protocols),
    ...(driverPreset ? presetModelsOfDriver(driverPreset) : []),
  ].map((option) => ({ ...option }));
  // Takes the unsaved models, so the panel follows the selection before it is saved. Without a
  // result the section is left out.
  const panel = describePanel(
    provider,
    driver,
    edits.models,
    workspaceStore.getActiveSpaceId() ?? LOCAL_SPACE_ID,
  );
  const defaultAddress = driver ? defaultAddressOf(driver) : '';
  const isEnabled = enabled !== false;
  const displayName = provider.displayName || name;

  return (
    <DetailDrawer
      name={displayName}
      onClose={requestLeave}
      header={
        <ProviderHeading
          provider={provider}
          driver={describeProviderDriver(provider, presets)}
          detail={detail}
          edits={edits}
          onSave={() => detail.hasChanges() && save()}
        />
      }
      aside={
        <Switch
          size="sm"
          testid="detail-header-switch"
          aria-label={displayName}
          checked={isEnabled}
          onCheckedChange={(next) => toggleProviderRecord(provider, next)}
        />
      }
      footer={
        <SaveButtons
          saveLabel={t(
            isOwnProvider(provider) || !isEnabled ? 'common.save' : 'detailConfig.saveAndActivate',
          )}
          cancelLabel={t('common.cancel')}
          isSaving={isSaving}
          error={saveError}
          onSave={save}
          onCancel={onClose}
          aside={
            <ArmedButton
              testid="btn-delete-provider-detail"
              label={texts.deleteProvider}
              onConfirm={async () => {
                if (await deleteProviderRecord(provider)) onClose();
              }}
            />
          }
        />
      }
    >
      {question}
      <UnfinishedEntries value={unfinished}>
        {isOauth && (
          <SignInSections
            {...ping}
            provider={provider}
            alias={edits.displayName}
            onAliasChange={(displayName) => detail.edit({ displayName })}
            fixedEndpoint={fixedEndpoint}
            onTestPing={detail.test}
          />
        )}
        <ProviderAccountsPanel
          {...ping}
          providerName={name}
          driverKey={provider.driverKey || provider.type}
          supportsQuota={supportsQuota === true}
          accounts={edits.accounts}
          routingStrategy={edits.routingStrategy}
          groupQuota={quota?.quota ?? null}
          groupQuotaLoading={quota?.isLoading ?? false}
          refreshEpoch={quotaEpoch}
          mode={isOauth ? 'oauth' : 'api_key'}
          apiKey={edits.apiKey}
          hasExistingCredential={provider.credentialStatus === 'configured'}
          fixedEndpoint={fixedEndpoint}
          onApiKeyChange={(apiKey) => detail.edit({ apiKey })}
          onAccountsChange={(accounts) => detail.edit({ accounts })}
          onRoutingChange={(routingStrategy) => detail.edit({ routingStrategy })}
          onRefreshAll={() => {
            // The raised number, say from 0 to 1, reaches the accounts panel as refreshEpoch; the
            // group's quota is kept in a store of its own and needs the separate refresh.
            setQuotaEpoch(quotaEpoch + 1);
            providerQuotas.refresh(provider);
          }}
          onImported={async () => {
            // The detail reads the provider through the catalog, so adopting before the reload has
            // finished would take over the old accounts.
            await capabilityCatalog.reloadProviders();
            detail.adoptAccounts();
          }}
          onTestPing={detail.test}
        />
        {!isOauth && !driver?.fixedBaseUrl && (
          <ProviderEndpointPanel
            {...ping}
            endpoint={edits.endpoint}
            onEndpointChange={(endpoint) => detail.edit({ endpoint })}
            proxy={edits.proxy}
            onProxyChange={(proxy) => detail.edit({ proxy })}
            proxyOpen={isProxyOpen}
            onProxyOpenChange={setProxyOpen}
            canRestoreDefault={!isOwnProvider(provider) && defaultAddress !== ''}
            onRestoreDefault={() => detail.edit({ endpoint: defaultAddress })}
            onTestPing={detail.test}
          />
        )}
        <ManualModelEntry
          provider={provider}
          endpoint={edits.endpoint}
          proxy={edits.proxy}
          apiKey={unsavedKeyOf(edits.apiKey, edits.accounts)}
          options={options}
          protocols={protocols}
          oauthPending={isOauth && !isUsable(provider)}
          selected={edits.models}
          onSelectedChange={(models) => detail.edit({ models })}
          onSaved={async () => {
            // Reload, then adopt, as for imported accounts; the other way round the edits would
            // miss the models just stored.
            await capabilityCatalog.reloadProviders();
            detail.adoptModels();
          }}
        />
        {panel && (
          <section data-testid="detail-plugin-panel" className="flex flex-col gap-item-gap">
            <h3 className="font-semibold text-sm">{texts.panelHeading}</h3>
            <p className="text-muted-foreground text-xs">
              {texts.panelSource(driver?.name || texts.panelDriver)}
            </p>
            <ProviderPanelFrame panel={panel} onSaveModelConfig={saveModelMapping} />
          </section>
        )}
      </UnfinishedEntries>
    </DetailDrawer>
  );
}
