import type { ToolFeedback } from '../../../shared/api/task_records';
import { canonicalizeToolId } from '../tools/tool_identity';
import { feedbackErrorCodes } from './feedback_text';

const COMPARED_CHARACTERS = 40;

/** A report as the screen lists it; the daemon can leave out any field. */
export interface FeedbackItem extends ToolFeedback {
  feedbackId: string;
  toolName: string;
  title: string;
  problem: string;
  /** Of all reports that are listed as this one, those that wait for a resolution. */
  openIds: readonly string[];
}

export type FeedbackStatus = 'resolved' | 'failed' | 'submitted' | 'proposed' | 'other';

export function feedbackStatusKey(status = ''): FeedbackStatus {
  const word = status.trim().toLowerCase();
  if (word === 'resolved' || word === 'failed') return word;
  if (word.startsWith('submitted')) return 'submitted';
  return word.startsWith('proposed') ? 'proposed' : 'other';
}

export function isFeedbackResolved({ status, resolution = '' }: ToolFeedback): boolean {
  const key = feedbackStatusKey(status);
  return key === 'resolved' || (key === 'other' && resolution.trim() !== '');
}

/** How much an item tells; of two about the same thing, the one that tells more counts. */
const weightOf = (item: ToolFeedback): number =>
  (isFeedbackResolved(item) ? 0 : 4) +
  (item.problem ? 2 : 0) +
  (item.suggestion ? 1 : 0) +
  (item.createdAtUnixMs ? 0.5 : 0);

function mergeItems(earlier: FeedbackItem, later: FeedbackItem): FeedbackItem {
  const [winner, loser] = weightOf(later) > weightOf(earlier) ? [later, earlier] : [earlier, later];
  return {
    ...loser,
    ...winner,
    toolName: winner.toolName || loser.toolName,
    title: winner.title || loser.title,
    problem: winner.problem || loser.problem,
    suggestion: winner.suggestion || loser.suggestion,
    resolution: winner.resolution?.trim() || loser.resolution,
    openIds: [...earlier.openIds, ...later.openIds],
  };
}

/** By what an item is recognised: the tool with the title, and the tool with the beginning of the problem. */
function keysOf({ feedbackId, toolName, title, problem, sameTitleHistory }: FeedbackItem): string[] {
  if (sameTitleHistory) return [`history::${feedbackId}`];
  const keys = [title, problem.slice(0, COMPARED_CHARACTERS)]
    .filter(Boolean)
    .map((text) => `${toolName}::${text}`);
  return keys.length > 0 ? keys : [`id::${feedbackId}`];
}

/** Agents report the same thing again and again; each is listed once. */
export function mergeFeedbackItems(feedbacks: readonly ToolFeedback[]): FeedbackItem[] {
  const known = new Map<string, { item: FeedbackItem }>();
  for (const feedback of feedbacks) {
    const toolName = canonicalizeToolId(feedback.toolName ?? '');
    const title = feedback.title?.trim() ?? '';
    const problem = feedback.problem?.trim() ?? '';
    const ownId = feedback.feedbackId?.trim();
    const feedbackId = ownId || `legacy-${toolName || 'tool'}-${feedback.createdAtUnixMs || known.size}`;
    const openIds = isFeedbackResolved(feedback) ? [] : [feedbackId];
    const item = { ...feedback, feedbackId, toolName, title, problem, openIds };
    const saysNothing = problem === '' && title !== '' && canonicalizeToolId(title) === toolName;
    if (ownId && saysNothing && !item.sameTitleHistory) continue;
    const keys = keysOf(item);
    const earlier = keys.map((key) => known.get(key)).find(Boolean);
    if (earlier) earlier.item = mergeItems(earlier.item, item);
    const entry = earlier ?? { item };
    for (const key of keys) known.set(key, entry);
  }
  return [...new Set(known.values())].map(({ item }) => item);
}

interface FeedbackFilter {
  search: string;
  status: FeedbackStatus | 'all';
  toolName: string | null;
}

/** `statusLabels` are searched, too: the user sees them. */
export function filterFeedbackItems(
  items: readonly FeedbackItem[],
  { search, status, toolName }: FeedbackFilter,
  statusLabel: (status: string | undefined) => string,
): FeedbackItem[] {
  const wanted = search.trim().toLowerCase();
  const textOf = (item: FeedbackItem) =>
    [
      item.title,
      item.toolName,
      item.category,
      item.problem,
      item.suggestion,
      item.resolution,
      statusLabel(item.status),
      ...feedbackErrorCodes(item),
    ].join('\n');
  return items.filter(
    (item) =>
      (status === 'all' || feedbackStatusKey(item.status) === status) &&
      (toolName === null || item.toolName === toolName) &&
      textOf(item).toLowerCase().includes(wanted),
  );
}
