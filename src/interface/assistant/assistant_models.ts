/*
 * Settles which model answers for the assistant and which ones can be chosen. The atom chosen
 * holds the choice as it was made; the current choice, the default and the answering model are
 * computed from it and from settings, providers and catalog, so a change in one of these carries
 * through by itself. showSession and select write chosen, and follow adds choices made in other
 * windows. Stored choices belong to the current sessionId, so showSession has to run before one is
 * read or saved for a session.
 */
import { atom, computed, type ReadableAtom, readonlyType } from 'nanostores';
import type { CategorySettings } from '../../shared/api/category_settings';
import type { CatalogModel, ModelIdentity } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/types';
import { defaultMembers, findGroup, membersOf } from '../../shared/model_groups';
import { formatErrorMessage } from '../design/notify';
import { findAnswering } from '../model_choice/provider_models';
import { isNamed, keepTalkingModels } from '../models/candidate_pool';
import type { capabilityBridgeStore } from '../stores/capability_bridge_store';
import type { ReadState } from '../stores/live_read';
import {
  type ModelChoice,
  type ModelChoiceCommand,
  type modelChoiceStore,
  parseModelChoice,
} from '../stores/model_choice_store';
import { onStoredElsewhere, pageEvents } from '../stores/page_events';
import type { PageStorage } from '../stores/page_storage';

/** The assistant's choice where its session has none: earlier versions kept it here, and it outlives the session. */
const CHOICE_KEY = 'tessarin.assistant_model_choice';

interface AnsweringModel {
  providerName: string;
  modelId: string;
}

/**
 * Handed in rather than reached for, so that plain atoms serve as well as the stores of the
 * application.
 */
interface ModelsSurroundings {
  providerNames: Pick<typeof capabilityBridgeStore, 'mergeProviderDisplayNames' | 'subscribe'>;
  choices: Pick<typeof modelChoiceStore, 'resolveModelChoice' | 'saveModelChoice'>;
  storage: PageStorage;
  settings: ReadableAtom<ReadState<CategorySettings>>;
  catalog: ReadableAtom<ReadState<readonly CatalogModel[]>>;
  providers: ReadableAtom<ReadState<readonly ProviderRecord[]>>;
}

interface TextModels {
  /** None as long as they are not loaded. */
  settings: CategorySettings | null;
  /** Why the last reading of them failed. */
  error: string | null;
  /**
   * Empty both before they are loaded and when there are none.
   */
  providers: readonly ProviderRecord[];
}

/** The first of the models that can answer, as it does in the daemon. */
function answeringOf(
  members: readonly Partial<ModelIdentity>[],
  providers: readonly ProviderRecord[],
): AnsweringModel | null {
  // A model without a provider, or the reverse, cannot be addressed, so half a result counts as
  // none.
  const { providerInstanceId: providerName, modelId } = findAnswering(members, providers).model ?? {};
  return providerName && modelId ? { providerName, modelId } : null;
}

/**
 * Answers with a list so that flatMap can drop what is incomplete: { modelId: 'x' } alone gives
 * [], a full identity a list of one.
 */
const readModel = (model: Partial<ModelIdentity>) =>
  model.providerInstanceId && model.modelId ? [model] : [];

/** The choice with the present name of its provider, which may have had another when it was made. */
function withPresentName(
  choice: ModelChoiceCommand,
  providers: readonly ProviderRecord[],
): ModelChoiceCommand {
  // Present names go before former ones: if a provider is called 'A' today, a choice of 'A' stays
  // with it, even if another one once had that name.
  if (choice.kind !== 'pair' || providers.some(({ name }) => name === choice.providerName)) return choice;
  const renamed = providers.find(({ formerNames }) => formerNames?.includes(choice.providerName));
  // Without a match the choice keeps its unknown name and does not turn into the default
  // unnoticed.
  return renamed ? { ...choice, providerName: renamed.name } : choice;
}

/** Which model the assistant uses and which ones there are. */
export function createAssistantModels(surroundings: ModelsSurroundings) {
  const { choices, storage } = surroundings;
  const chosen = atom<ModelChoiceCommand>({ kind: 'inherit' });
  const known = computed(
    [surroundings.settings, surroundings.providers],
    (settings, providers): TextModels => ({
      settings: settings.value,
      error: settings.cause ? formatErrorMessage(settings.cause) : null,
      providers: providers.value ?? [],
    }),
  );
  // The name is replaced on reading and the stored choice stays as it is, so a renaming also takes
  // effect when the providers load after the choice was made.
  const choice = computed([chosen, known], (made, { providers }) => withPresentName(made, providers));
  // Only the catalog knows which models can answer here.
  const models = computed([known, surroundings.catalog], (all, { value }) => ({
    ...all,
    providers: keepTalkingModels({ catalog: value?.filter(isNamed) ?? [], providers: all.providers }),
  }));
  // Null until the settings are loaded. It builds on models, not on known, so that only what
  // keepTalkingModels has left can answer.
  const defaultModel = computed(
    models,
    ({ settings, providers }) => settings && answeringOf(defaultMembers(settings, readModel), providers),
  );
  const displayNames = atom<Readonly<Record<string, string>>>({});
  // A plain variable that no computed store notices. Whoever changes it has to set chosen as well,
  // as showSession does.
  let sessionId: string | null = null;

  function nameProviders(): void {
    // An empty display name gives way to the plain name, so no provider ends up without a label.
    const own = known.get().providers.map(({ name, displayName }) => [name, displayName || name] as const);
    displayNames.set(surroundings.providerNames.mergeProviderDisplayNames(Object.fromEntries(own)));
  }

  // The session's own choice goes first. Where it has none, the one kept under CHOICE_KEY is taken
  // and also saved for the session, so that the next call finds it in the first step.
  function resolve(): ModelChoice {
    const scope = { projectId: ASSISTANT_PROJECT_ID, sessionId };
    const stored = choices.resolveModelChoice(scope);
    if (stored.kind !== 'inherit') return stored;
    const kept = parseModelChoice(storage.read(CHOICE_KEY) ?? '');
    if (kept) choices.saveModelChoice({ ...scope, choice: kept });
    return kept ?? stored;
  }

  return {
    choice,
    models,
    displayNames: readonlyType(displayNames),
    defaultModel,
    answering: computed([choice, models, defaultModel], (current, { settings, providers }, byDefault) => {
      if (current.kind === 'pair') return { providerName: current.providerName, modelId: current.modelId };
      // A group that is no longer in the settings leads to the default. One that is found, but has
      // no model able to answer, gives null and not the default.
      const group = current.kind === 'group' && findGroup(settings?.primaries ?? [], current.groupId);
      return group ? answeringOf(membersOf(group).flatMap(readModel), providers) : byDefault;
    }),

    showSession(nextId: string | null): void {
      // Has to be set before resolve reads it; the other way round, the choice of the former
      // session would be shown.
      sessionId = nextId;
      chosen.set(resolve());
    },

    select(next: ModelChoiceCommand): void {
      chosen.set(next);
      choices.saveModelChoice({ projectId: ASSISTANT_PROJECT_ID, sessionId, choice: next });
      // A reset must also remove the kept choice, else resolve would bring it back for the next
      // session that has none of its own.
      if (next.kind === 'reset') storage.remove(CHOICE_KEY);
      else storage.write(CHOICE_KEY, JSON.stringify(next));
    },

    /** Follows the providers' names, and the model that is chosen in another window; the answer ends that. */
    follow(): () => void {
      // Names come from two sources, and a change in either merges them again. The subscription to
      // the providers calls back at once, so the names are filled in by the time follow returns.
      const removals = [
        surroundings.providerNames.subscribe(nameProviders),
        surroundings.providers.subscribe(nameProviders),
        onStoredElsewhere(pageEvents, CHOICE_KEY, () => chosen.set(resolve())),
      ];
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}

export type AssistantModels = ReturnType<typeof createAssistantModels>;
