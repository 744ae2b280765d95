import { isNonBlankText } from '../../shared/api/json_value';
import type { Project } from '../../shared/api/project_records';
import type { CreateTriggerInput, ScheduledTrigger } from '../../shared/api/trigger_records';
import { withOwnChanges } from '../data/own_changes';
import { DEFAULT_DAILY_TIME, DEFAULT_INTERVAL_MINUTES } from './trigger_times';

const DEFAULT_CRON = '0 9 * * 1-5';

/** The fields of the form; the three kinds of schedule keep their values beside each other. */
export interface TriggerForm {
  name: string;
  scope: CreateTriggerInput['targetScope'];
  projectId: string;
  prompt: string;
  scheduleType: CreateTriggerInput['scheduleType'];
  intervalMinutes: number;
  dailyTime: string;
  cronExpression: string;
}

export function openTriggerForm(trigger: ScheduledTrigger | null, projects: readonly Project[]): TriggerForm {
  return {
    name: trigger?.name ?? '',
    scope: trigger?.targetScope ?? 'project',
    projectId: trigger?.targetProjectId || projects[0]?.id || '',
    prompt: trigger?.prompt ?? '',
    scheduleType: trigger?.scheduleType ?? 'interval',
    intervalMinutes: trigger?.intervalMinutes || DEFAULT_INTERVAL_MINUTES,
    dailyTime: trigger?.dailyTime || DEFAULT_DAILY_TIME,
    cronExpression: trigger?.cronExpression || DEFAULT_CRON,
  };
}

/** A project that can't be chosen any more has to make way for another target. */
export const isTriggerFormComplete = (form: TriggerForm, projects: readonly Project[]): boolean =>
  (form.scope !== 'project' || projects.some(({ id }) => id === form.projectId)) &&
  [
    form.name,
    form.prompt,
    ...(form.scheduleType === 'daily' ? [form.dailyTime] : []),
    ...(form.scheduleType === 'cron' ? [form.cronExpression] : []),
  ].every(isNonBlankText);

/** The whole trigger: what doesn't apply is null. A paused one stays paused. */
export const toTriggerInput = (
  form: TriggerForm,
  timeZoneId: string,
  isEnabled: boolean,
): CreateTriggerInput => ({
  name: form.name.trim(),
  enabled: isEnabled,
  targetScope: form.scope,
  targetProjectId: form.scope === 'project' ? form.projectId : null,
  prompt: form.prompt.trim(),
  scheduleType: form.scheduleType,
  intervalMinutes: form.scheduleType === 'interval' ? form.intervalMinutes : null,
  dailyTime: form.scheduleType === 'daily' ? form.dailyTime : null,
  cronExpression: form.scheduleType === 'cron' ? form.cronExpression.trim() : null,
  timeZoneId,
});

const targetOf = ({ scope, projectId }: TriggerForm) => ({ scope, projectId });
const timingOf = ({ scheduleType, intervalMinutes, dailyTime, cronExpression }: TriggerForm) => ({
  ...{ scheduleType, intervalMinutes, dailyTime, cronExpression },
});

/** The form as it would open now, with what was entered since; where the prompt goes and when are one thing each. */
export function withEntered(latest: TriggerForm, opened: TriggerForm, entered: TriggerForm): TriggerForm {
  const isChanged = (partOf: (form: TriggerForm) => object) =>
    JSON.stringify(partOf(entered)) !== JSON.stringify(partOf(opened));
  return {
    ...withOwnChanges(latest, opened, entered),
    ...(isChanged(targetOf) && targetOf(entered)),
    ...(isChanged(timingOf) && timingOf(entered)),
  };
}

/** The names of the projects in a choice, in their order; those of one name are told apart by their ids. */
export function projectOptionLabels(projects: readonly Project[], unknown: string): string[] {
  const labels = projects.map((project) => projectOptionLabel(project, unknown));
  return labels.map((label, index) => {
    const isUnique = labels.indexOf(label) === labels.lastIndexOf(label);
    return isUnique ? label : `${label} (${projects[index]?.id})`;
  });
}

/** The name, unless it only repeats the id; then the folder's, and the id at last. */
function projectOptionLabel({ id, name, rootPath }: Project, unknown: string): string {
  const ownId = id.trim();
  const isTelling = (text: string) => text !== '' && text.toLowerCase() !== ownId.toLowerCase();
  const ownName = name?.trim() ?? '';
  if (isTelling(ownName)) return ownName;
  const folder = rootPath?.split(/[\\/]/).filter(Boolean).at(-1)?.trim() ?? '';
  // A bare drive says nothing.
  if (isTelling(folder) && !folder.endsWith(':')) return folder;
  return ownId === '' ? unknown : `${unknown} (${ownId})`;
}
