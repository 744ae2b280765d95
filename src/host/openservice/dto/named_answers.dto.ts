import { isRecord, type JsonRecord, listOf, recordOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { nameMembers } from '../../common/member_names';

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
export function nameModel<Model extends JsonRecord>(described: Model): Model {
  const model = nameMembers(described, {
    supportedReasoningEfforts: ['reasoningLevels', 'supportedReasoningLevels'],
  });
  const { supportedReasoningEfforts: levels } = model;
  return Array.isArray(levels) ? { ...model, supportedReasoningEfforts: effortNames(levels) } : model;
}

export const nameCatalog = (answer: unknown): unknown => changeList(answer, 'items', nameModel);
export const nameTestedModels = (answer: unknown): unknown => changeList(answer, 'modelObjects', nameModel);
export const nameDriver = (driver: unknown): unknown => changeList(driver, 'presetModels', nameModel);

export function nameCapabilities(answer: unknown): unknown {
  if (!isRecord(answer) || !isRecord(answer.snapshot)) return answer;
  const named = ['skills', 'tools'].reduce<unknown>(
    (snapshot, name) => changeList(snapshot, name, (entry) => nameMembers(entry)),
    answer.snapshot,
  );
  return { ...answer, snapshot: changeList(named, 'providerDrivers', nameDriver) };
}

/** A page of stored messages. */
export const nameHistory = (page: unknown): JsonRecord =>
  recordOf(changeList(page, 'messages', (message) => nameMembers(message)));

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
export function nameBundle(entry: JsonRecord): JsonRecord {
  const bundle = nameMembers(entry, bundleLists);
  const { capabilities } = bundle;
  return isRecord(capabilities)
    ? { ...bundle, capabilities: nameMembers(capabilities, bundleLists) }
    : bundle;
}

export const nameUsageOverview = (answer: unknown): unknown =>
  isRecord(answer) ? nameMembers(answer, { tokenTotal: ['totalTokens'] }) : answer;

/** Some daemons count tasks where others count the items of plans. */
export function nameUsageBreakdown(answer: unknown): unknown {
  if (!isRecord(answer) || !isRecord(answer.collaborationObservability)) return answer;
  const collaborationObservability = nameMembers(answer.collaborationObservability, {
    planCompletionRate: ['taskCompletionRate'],
    completedPlanItems: ['completedTasks'],
    totalPlanItems: ['totalTasks'],
    activePlanItems: ['activeTasks'],
    blockedPlanItems: ['blockedTasks'],
  });
  return { ...answer, collaborationObservability };
}
