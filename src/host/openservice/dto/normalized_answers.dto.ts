import { isRecord, type JsonRecord, listOf, recordOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { normalizeMemberNames } from '../../common/member_names';

/** The answer with a changed list of records in it, where there is one. */
function changeList(answer: unknown, name: string, change: (entry: JsonRecord) => unknown): unknown {
  if (!isRecord(answer) || !Array.isArray(answer[name])) return answer;
  const list: unknown[] = answer[name];
  return { ...answer, [name]: list.map((entry) => (isRecord(entry) ? change(entry) : entry)) };
}

/** Levels of thinking come as names or as records with an `effort`. */
function effortNames(levels: unknown): string[] {
  const names = listOf(levels).map((level) => (isRecord(level) ? level.effort : level));
  return [...new Set(names.filter(isNonBlankText).map((name) => name.trim()))];
}

/** A model as its service or its driver describes it. */
export function normalizeModel<Model extends JsonRecord>(described: Model): Model {
  const model = normalizeMemberNames(described, {
    supportedReasoningEfforts: ['reasoningLevels', 'supportedReasoningLevels'],
  });
  const { supportedReasoningEfforts: levels } = model;
  return Array.isArray(levels) ? { ...model, supportedReasoningEfforts: effortNames(levels) } : model;
}

export const normalizeCatalog = (answer: unknown): unknown => changeList(answer, 'items', normalizeModel);
export const normalizeTestedModels = (answer: unknown): unknown =>
  changeList(answer, 'modelObjects', normalizeModel);
export const normalizeDriver = (driver: unknown): unknown =>
  changeList(driver, 'presetModels', normalizeModel);

export function normalizeCapabilities(answer: unknown): unknown {
  if (!isRecord(answer) || !isRecord(answer.snapshot)) return answer;
  const named = ['skills', 'tools'].reduce<unknown>(
    (snapshot, name) => changeList(snapshot, name, (entry) => normalizeMemberNames(entry)),
    answer.snapshot,
  );
  return { ...answer, snapshot: changeList(named, 'providerDrivers', normalizeDriver) };
}

/** A page of stored messages. */
export const normalizeHistory = (page: unknown): JsonRecord =>
  recordOf(changeList(page, 'messages', (message) => normalizeMemberNames(message)));

/** The lists in which a package may tell what it brings, under the names that some manifests give them. */
const bundleLists = {
  skills: ['skillSpecs'],
  tools: ['toolSpecs'],
  renderers: ['rendererSpecs'],
  genui: ['genUi'],
  messageChannels: ['messageChannelSpecs'],
  eventChannels: ['eventChannelSpecs'],
};

/** An entry of the extension catalogue. */
export function normalizeBundle(entry: JsonRecord): JsonRecord {
  const bundle = normalizeMemberNames(entry, bundleLists);
  const { capabilities } = bundle;
  return isRecord(capabilities)
    ? { ...bundle, capabilities: normalizeMemberNames(capabilities, bundleLists) }
    : bundle;
}

export const normalizeUsageOverview = (answer: unknown): unknown =>
  isRecord(answer) ? normalizeMemberNames(answer, { tokenTotal: ['totalTokens'] }) : answer;

/** Some daemons count tasks where others count the items of plans. */
export function normalizeUsageBreakdown(answer: unknown): unknown {
  if (!isRecord(answer) || !isRecord(answer.collaborationObservability)) return answer;
  const collaborationObservability = normalizeMemberNames(answer.collaborationObservability, {
    planCompletionRate: ['taskCompletionRate'],
    completedPlanItems: ['completedTasks'],
    totalPlanItems: ['totalTasks'],
    activePlanItems: ['activeTasks'],
    blockedPlanItems: ['blockedTasks'],
  });
  return { ...answer, collaborationObservability };
}
