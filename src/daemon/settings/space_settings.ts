import { join } from 'node:path';
import type { CategorySettings } from '../../shared/api/category_settings';
import { USUAL_WINDOW_TOKENS } from '../../shared/api/context_strategy';
import { everyMember } from '../../shared/api/every_member';
import { isRecord, type JsonRecord, listOf, recordOf } from '../../shared/api/json_record';
import { numberOrNull } from '../../shared/api/json_value';
import { MODEL_CATEGORIES, type ModelIdentity } from '../../shared/api/model_records';
import { SPACE_SETTINGS_MEMBERS } from '../../shared/api/space_settings';
import { defaultMembers, findGroup, membersOf, type StoredGroup } from '../../shared/model_groups';
import { inSystemLanguage } from '../common/language';
import { optionalText } from '../common/request_fields';
import { currentNameOf, identityOf, scriptedModels } from '../providers/scripted_models';
import { JsonFile } from '../state/json_file';
import { keepWithinRanges } from './strategy_ranges';

const CATEGORY_MEMBERS = everyMember<CategorySettings>()([
  'defaultGroupId',
  'defaultPrimary',
  'primaries',
  'voice',
]);

interface SettingsDocument {
  settings: JsonRecord;
  updatedAtUnixMs: number;
}

const isDocument = (value: unknown): value is SettingsDocument =>
  isRecord(value) && isRecord(value.settings) && typeof value.updatedAtUnixMs === 'number';

function firstSettings(): JsonRecord {
  const [swift, thorough] = scriptedModels.map(identityOf);
  const emptyCategories = MODEL_CATEGORIES.map((name) => [name, { primaries: [], defaultPrimary: null }]);
  return {
    categories: {
      ...Object.fromEntries(emptyCategories),
      text: {
        defaultGroupId: 'grp_standard',
        defaultPrimary: swift,
        primaries: [
          {
            id: 'grp_standard',
            name: inSystemLanguage({ zh: '标准', en: 'Standard' }),
            ...swift,
            fallbacks: [],
            degradeEnabled: true,
          },
          {
            id: 'grp_thorough',
            name: inSystemLanguage({ zh: '深入', en: 'Thorough' }),
            ...thorough,
            reasoningEffort: 'medium',
            fallbacks: [swift],
            degradeEnabled: true,
          },
        ],
      },
    },
    toolPolicy: {
      yoloModeEnabled: false,
      disabledTools: [],
      webSearchBackendPriority: ['codex', 'grok', 'kimi', 'tavily', 'exa'],
    },
    experts: {},
  };
}

/** The identity that a stored entry names, whichever of its two spellings it uses. */
function readIdentity(entry: unknown): ModelIdentity | null {
  const record = recordOf(entry);
  const providerInstanceId = record.providerInstanceId ?? record.provider;
  const modelId = record.modelId ?? record.model;
  if (typeof providerInstanceId !== 'string' || typeof modelId !== 'string') return null;
  return {
    providerInstanceId: currentNameOf(providerInstanceId),
    modelId,
    wireProtocol: String(record.wireProtocol ?? ''),
  };
}

/** A model as a group names it, with the settings that the group gives it. */
export interface TunedModel {
  identity: ModelIdentity;
  reasoningEffort: string | null;
  serviceTier: string | null;
}

function readMember(entry: unknown): TunedModel[] {
  const identity = readIdentity(entry);
  if (!identity) return [];
  const record = recordOf(entry);
  const [reasoningEffort, serviceTier] = ['reasoningEffort', 'serviceTier'].map((name) =>
    optionalText(record, name),
  );
  return [{ identity, reasoningEffort: reasoningEffort ?? null, serviceTier: serviceTier ?? null }];
}

/** The settings of the space, the model categories among them. */
export class SpaceSettings {
  private readonly file: JsonFile<SettingsDocument>;
  /** How often the user has had to be asked anew. */
  private withdrawals = 0;

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'space_settings.json'), isDocument, () => ({
      settings: firstSettings(),
      updatedAtUnixMs: Date.now(),
    }));
    if (this.file.isNew) this.file.replace(this.file.value);
  }

  get all(): JsonRecord {
    return this.file.value.settings;
  }

  get updatedAtUnixMs(): number {
    return this.file.value.updatedAtUnixMs;
  }

  private get approvesEverything(): boolean {
    return recordOf(this.all.toolPolicy).yoloModeEnabled === true;
  }

  /** For what begins now: answers, whenever it is asked, whether tool calls run without the user's word. */
  grantFreedom(): () => boolean {
    const { approvesEverything, withdrawals } = this;
    return () => approvesEverything && withdrawals === this.withdrawals;
  }

  /** The window that the user expects of a model whose service doesn't tell it; null leaves it to a guess. */
  usualWindowTokens(guess: 'nearby' | 'remote'): number | null {
    const tokens = numberOrNull(recordOf(this.all.contextStrategy).defaultContextWindowTokens);
    // Forms save it with all the rest, and hardly a model on this computer has so much.
    return tokens === USUAL_WINDOW_TOKENS && guess === 'nearby' ? null : tokens;
  }

  update(changes: JsonRecord): void {
    const known = SPACE_SETTINGS_MEMBERS.filter((name) => name in changes);
    const changed = known.map((name) => [
      name,
      name === 'contextStrategy' ? keepWithinRanges(changes[name]) : changes[name],
    ]);
    this.store({ ...this.all, ...Object.fromEntries(changed) });
  }

  /** Every category, or the one asked for. */
  categories(category: string | null): JsonRecord {
    const categories = recordOf(this.all.categories);
    return category === null ? categories : { [category]: recordOf(categories[category]) };
  }

  updateCategory(category: string, changes: JsonRecord): void {
    const stored = recordOf(recordOf(this.all.categories)[category]);
    const known = CATEGORY_MEMBERS.filter((name) => name in changes);
    const changed = { ...stored, ...Object.fromEntries(known.map((name) => [name, changes[name]])) };
    // Clients can't send entries that lack a part of their identity, and mustn't lose them by that.
    if (Array.isArray(changes.primaries) && Array.isArray(stored.primaries)) {
      const broken = stored.primaries.filter((entry) => !readIdentity(entry)?.wireProtocol);
      changed.primaries = [...changes.primaries, ...broken];
    }
    this.storeCategory(category, changed);
  }

  /** Has one model take the place of others, wherever models that write text are chosen. */
  replaceModels(isReplaced: (model: ModelIdentity) => boolean, model: ModelIdentity): void {
    const isOutdated = (entry: unknown) => {
      const identity = readIdentity(entry);
      return identity !== null && isReplaced(identity);
    };
    const { defaultPrimary, primaries } = this.textCategory();
    this.storeCategory('text', {
      ...this.textCategory(),
      defaultPrimary: isOutdated(defaultPrimary) ? model : defaultPrimary,
      primaries: listOf(primaries)
        .map(recordOf)
        .map((group) => ({
          ...group,
          ...(isOutdated(group) && model),
          fallbacks: listOf(group.fallbacks).filter((entry) => !isOutdated(entry)),
        })),
    });
  }

  /** Has models be found under their provider's new name, wherever they are chosen. */
  renameProvider(from: string, to: string): void {
    const rename = (member: string, value: unknown) =>
      value === from && (member === 'providerInstanceId' || member === 'provider') ? to : value;
    const renamed = JSON.stringify(this.all, rename);
    if (renamed !== JSON.stringify(this.all)) this.store(recordOf(JSON.parse(renamed)));
  }

  /** The models that are asked in turn where nothing is chosen; none where nothing was ever set. */
  defaultMembers(): readonly TunedModel[] {
    const { defaultGroupId, defaultPrimary } = this.textCategory();
    const settings = {
      defaultGroupId,
      defaultPrimary: recordOf(defaultPrimary),
      primaries: this.textGroups(),
    };
    return defaultMembers(settings, readMember);
  }

  /** The models of a group, by its id or name, in the order in which they are tried; none when it is gone. */
  membersOfGroup(groupId: string): readonly TunedModel[] {
    const group = findGroup(this.textGroups(), groupId);
    return group ? membersOf(group).flatMap(readMember) : [];
  }

  private textGroups(): StoredGroup<JsonRecord>[] {
    const groups = listOf(this.textCategory().primaries).map(recordOf);
    return groups.map((group) => ({ ...group, fallbacks: listOf(group.fallbacks).map(recordOf) }));
  }

  private textCategory(): JsonRecord {
    return recordOf(recordOf(this.all.categories).text);
  }

  private storeCategory(category: string, settings: JsonRecord): void {
    this.store({ ...this.all, categories: { ...recordOf(this.all.categories), [category]: settings } });
  }

  private store(settings: JsonRecord): void {
    const { approvesEverything } = this;
    this.file.replace({ settings, updatedAtUnixMs: Date.now() });
    if (approvesEverything && !this.approvesEverything) this.withdrawals += 1;
  }
}
