/*
 * Shapes the daemon's answers about models: category settings, the catalog, the settings of a
 * space, and figures on context and storage. Member sets such as identity and tuning are plain
 * objects that are spread into several records, so a change to one reaches all of these. The
 * category shape serves both the settings answer and the space settings, and the tuning members
 * are exported for the models of providers.
 */
import type {
  CategorySettings,
  CategorySettingsAnswer,
  ModelFallback,
  ModelGroup,
} from '../../../shared/api/category_settings';
import type {
  CatalogModel,
  CategoryModelCatalog,
  CompactionResult,
  ContextStats,
  ModelCapabilities,
  ModelIdentity,
  ModelServiceTier,
  SessionStorageGcResult,
} from '../../../shared/api/model_records';
import type { Expert, SpaceSettings, ToolPolicy } from '../../../shared/api/space_settings';
import {
  anyRecord,
  dictionary,
  each,
  flag,
  list,
  nullable,
  number,
  READ_ELSEWHERE,
  record,
  required,
  text,
} from './record_shape';

const name = required(text, '');
const texts = list(text);

const identity = each(text, 'providerInstanceId', 'modelId', 'wireProtocol');
/**
 * The same three members as in identity, but with fallbacks. A group or catalog entry may lack its
 * modelId, while a fallback model or a default primary has a string there.
 */
const wholeIdentity = each(name, 'providerInstanceId', 'modelId', 'wireProtocol');
/**
 * Null is kept apart from a missing member here, so a reader can tell the two cases.
 */
const tuning = each(nullable(text), 'reasoningEffort', 'serviceTier');

const modelGroup = record<ModelGroup>({
  ...identity,
  ...tuning,
  id: text,
  name: nullable(text),
  fallbacks: list(record<ModelFallback>({ ...wholeIdentity, ...tuning })),
  degradeEnabled: flag,
});
/**
 * A null defaultPrimary stays null, and one that is no record is left out. Primaries have no key,
 * so a group without an id is still kept.
 */
const category = record<CategorySettings>({
  defaultGroupId: nullable(text),
  defaultPrimary: nullable(record<ModelIdentity>(wholeIdentity)),
  primaries: list(modelGroup),
  voice: text,
});
/**
 * A dictionary builds a new object on each call, so an answer with categories comes out as a copy
 * even if nothing in it was wrong. Don't compare it with the input by reference to find changes.
 */
export const categorySettings = record<CategorySettingsAnswer>({
  categories: dictionary(category),
  updatedAtUnixMs: number,
});

/**
 * Keyed by id, so a tier with an empty id is dropped. An id of 0 is turned into '0' first and
 * therefore stays.
 */
const serviceTiers = list(record<ModelServiceTier>({ id: name, name: text, description: text }), 'id');
/** How a model can be tuned, wherever it is told. */
export const tuningMembers = { supportedReasoningEfforts: nullable(texts), serviceTiers };

const capabilityMembers = {
  ...tuningMembers,
  maxContextTokens: number,
  ...each(flag, 'supportsVision', 'supportsTools', 'supportsThinking', 'supportsAttachments', 'reasoning'),
};
export const modelCapabilities = record<ModelCapabilities>(capabilityMembers);
const catalogModel = record<CatalogModel>({
  ...identity,
  ...capabilityMembers,
  ...each(text, 'category', 'runtimeStatus'),
  modalities: record(each(texts, 'input', 'output')),
  voices: list(record(each(text, 'id', 'label', 'name'))),
  isRuntimeAvailable: flag,
});
/**
 * If items is no array it is left out rather than replaced by an empty list, so readers have to
 * expect undefined.
 */
export const modelCatalog = record<CategoryModelCatalog>({ items: list(catalogModel) });

/**
 * The contextStrategy passes through unchecked; it is listed because the type of the members asks
 * for each known name. Versions are shaped two levels deep: { a: { b: 2 }, c: 5 } becomes { a: {
 * b: '2' } }.
 */
export const spaceSettings = record<SpaceSettings>({
  categories: dictionary(category),
  memoryStrategy: nullable(anyRecord),
  contextStrategy: READ_ELSEWHERE,
  experts: dictionary(record<Expert>({ name, duty: name })),
  extensionVersions: dictionary(dictionary(text)),
  toolPolicy: nullable(
    record<ToolPolicy>({
      yoloModeEnabled: required(flag, false),
      ...each(required(texts, []), 'disabledTools', 'webSearchBackendPriority'),
    }),
  ),
});

const share = record({ count: number, provenance: text });
/**
 * Token figures may be null and stay so, which keeps a figure that isn't known apart from a real
 * 0. The parts of the breakdown share one shape, and a part that is no record is left out without
 * harm to the others.
 */
export const contextStats = record<ContextStats>({
  ...each(nullable(number), 'capacityTokens', 'usedTokens', 'reservedOutputTokens'),
  isCapacityAssumed: flag,
  provenance: text,
  calculationMethod: nullable(text),
  breakdown: record(each(share, 'system', 'currentUser', 'tools', 'history', 'reference', 'other')),
  owner: record({
    ...each(text, 'perspective', 'scope', 'mode'),
    ...each(nullable(text), 'projectId', 'sessionId', 'providerName', 'modelId', 'requestId'),
    ...each(nullable(number), 'draftRevision', 'stepIndex'),
  }),
});
export const compactionResult = record<CompactionResult>(each(number, 'tokensBefore', 'tokensAfter'));
export const storageGcResult = record<SessionStorageGcResult>(
  each(number, 'deletedMessages', 'reclaimedBytes'),
);
