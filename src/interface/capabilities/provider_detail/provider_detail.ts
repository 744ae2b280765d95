import { atom, readonlyType } from 'nanostores';
import { completeAddress, completeProxyAddress } from '../../../shared/addresses';
import type {
  ProviderDriverSpec,
  ProviderRecord,
  ProviderSaveInput,
  ProviderTestInput,
  ProviderTestResult,
} from '../../../shared/api/provider_records';
import { formatErrorMessage } from '../../design/notify';
import type { PingState } from '../../providers/ping_result';
import { editableProviderAccounts, joinAccounts, unsavedKeyOf } from '../../providers/provider_accounts';
import { findProviderByName } from '../../providers/workflow_mapping';
import { changerOf } from '../../stores/change_state';
import { getCapabilityTexts } from '../capability_texts';
import {
  describeProviderChange,
  isOwnProvider,
  openProviderEdits,
  type ProviderEdits,
} from './provider_edits';

interface ProviderDetailState extends PingState {
  edits: ProviderEdits;
  isSaving: boolean;
  saveError: string | null;
}

interface ProviderDetailSurroundings {
  /** As the daemon has it at this moment; the catalog may be read anew while the detail is open. */
  getProvider(): ProviderRecord;
  getDriver(): ProviderDriverSpec | undefined;
  saveProvider(input: ProviderSaveInput): Promise<void>;
  reloadProviders(): Promise<readonly ProviderRecord[]>;
  testConnection(input: ProviderTestInput): Promise<ProviderTestResult>;
}

/** Whether the daemon has taken what a save has sent. */
function isReadBack(
  saved: ProviderRecord | undefined,
  { baseUrl, displayName, proxy }: ProviderSaveInput,
): boolean {
  if (!saved) return false;
  const pairs: [sent: string | null | undefined, stored: string | null | undefined][] = [
    [baseUrl, saved.baseUrl],
    [displayName, saved.displayName],
    [proxy, saved.proxy],
  ];
  return pairs.every(([sent, stored]) => sent === undefined || (sent ?? '') === (stored ?? ''));
}

/** A provider that is being edited. */
export function createProviderDetail(surroundings: ProviderDetailSurroundings) {
  const { getProvider, getDriver } = surroundings;
  let opened = openProviderEdits(getProvider(), getDriver());
  const state = atom<ProviderDetailState>({
    edits: opened,
    isSaving: false,
    saveError: null,
    pingStatus: 'idle',
  });
  const change = changerOf(state);
  const edit = (changes: Partial<ProviderEdits>) => {
    // A test says nothing about another address or key.
    const isTestOutdated = ['endpoint', 'proxy', 'apiKey'].some((name) => name in changes);
    change({
      edits: { ...state.get().edits, ...changes },
      ...(isTestOutdated && { pingStatus: 'idle' }),
    });
  };

  /** The daemon has stored accounts itself, or for another window. What the user has changed here stays. */
  function adoptAccounts(): void {
    const accounts = editableProviderAccounts(getProvider());
    const { edits } = state.get();
    const isChanged = edits.accounts !== opened.accounts;
    edit({ accounts: isChanged ? joinAccounts(edits.accounts, opened.accounts, accounts) : accounts });
    opened = { ...opened, accounts };
  }

  /** Both lists are sent whole, and another window may have added to them. */
  async function adoptLists(): Promise<void> {
    await surroundings.reloadProviders();
    adoptAccounts();
    const { models = [] } = getProvider();
    const { edits } = state.get();
    const isKept = (id: string) => edits.models.includes(id) || !opened.models.includes(id);
    const added = edits.models.filter((id) => !opened.models.includes(id));
    edit({ models: [...new Set([...models.filter(isKept), ...added])] });
    opened = { ...opened, models };
  }

  async function send(input: ProviderSaveInput): Promise<void> {
    await surroundings.saveProvider(input);
    const saved = findProviderByName([...(await surroundings.reloadProviders())], input.name);
    if (!isReadBack(saved, input)) throw new Error(getCapabilityTexts().providerNotReadBack);
  }

  return {
    state: readonlyType(state),
    edit,

    /** Whether the user has changed what a save would send. */
    hasChanges(): boolean {
      const { edits } = state.get();
      return edits !== opened && describeProviderChange(getProvider(), getDriver(), opened, edits) !== null;
    },

    /** Answers the sent change, or null where nothing was saved. */
    async save(): Promise<ProviderSaveInput | null> {
      if (state.get().isSaving) return null;
      const { edits } = state.get();
      if (isOwnProvider(getProvider()) && edits.name.trim() === '') {
        change({ saveError: getCapabilityTexts().providerNameRequired });
        return null;
      }
      if (!describeProviderChange(getProvider(), getDriver(), opened, edits)) return null;
      change({ isSaving: true, saveError: null });
      try {
        await adoptLists();
        const input = describeProviderChange(getProvider(), getDriver(), opened, state.get().edits);
        if (!input) return null;
        await send(input);
        return input;
      } catch (error) {
        change({ saveError: formatErrorMessage(error) });
        return null;
      } finally {
        change({ isSaving: false });
      }
    },

    async test(): Promise<void> {
      const { baseUrl, protocols, name } = getProvider();
      const { endpoint, apiKey, accounts, proxy } = state.get().edits;
      const key = unsavedKeyOf(apiKey, accounts);
      change({ pingStatus: 'testing', pingMs: null, pingError: '' });
      try {
        const result = await surroundings.testConnection({
          providerName: name,
          baseUrl: completeAddress(endpoint) || baseUrl || '',
          protocols: protocols ?? [],
          ...(key && { key }),
          ...(proxy.trim() !== '' && { proxy: completeProxyAddress(proxy) }),
        });
        const { success, latencyMs, errorMessage, baseUrl: found } = result;
        if (!success) throw new Error(errorMessage || getCapabilityTexts().testFailed);
        if (found && state.get().edits.endpoint === endpoint) edit({ endpoint: found });
        change({ pingStatus: 'success', pingMs: latencyMs >= 0 ? latencyMs : null });
      } catch (error) {
        change({ pingStatus: 'error', pingError: formatErrorMessage(error) });
      }
    },

    adoptAccounts,

    /**
     * The same for models that were found or added and saved at once, and for the address where they were found: the
     * next save must not bring back others.
     */
    adoptModels(): void {
      const { models = [], baseUrl } = getProvider();
      const isFoundElsewhere = baseUrl !== undefined && baseUrl !== opened.endpoint;
      const adopted = { models, ...(isFoundElsewhere && { endpoint: baseUrl }) };
      opened = { ...opened, ...adopted };
      edit(adopted);
    },
  };
}

export type ProviderDetail = ReturnType<typeof createProviderDetail>;
