/*
 * Finds the icon and the target text for a call by the exact name of its tool. The rows of
 * knownTools are spread into ruleOfName, and describeKnownTool runs the reader of the row it finds
 * there on the call. A name without a row gets an icon by its prefix and a target from
 * tellingArgument. Most rows only list argument names; the functions at the end serve calls whose
 * subject lies in a list or has to be searched for.
 */
import { recordOf } from '../../../shared/api/json_record';
import type { ToolIconName } from '../../messages/names/tool_icons';
import { truncateValue } from '../../messages/tool_text';
import { inLocale } from '../../texts/bilingual_text';
import {
  addressOrUri,
  argument,
  type DescribedCall,
  firstArgumentSummary,
  isInternalRunId,
  listArgument,
  pickArgument,
  type ReadTarget,
} from './call_arguments';
import { mediaGenerationSubtitle } from './media_subtitle';

export interface CallSubject {
  iconName: ToolIconName;
  /** What the call acts on; may be empty. */
  target: string;
}

const filePath = addressOrUri('path file filePath pattern title');
const taskId = argument('taskId task_id');

/**
 * One row may serve several names, separated by single spaces. The table is built when the module
 * loads, so filePath and taskId have to stand above it, while the readers below are function
 * declarations and can be used before their place.
 */
const knownTools: readonly (readonly [names: string, ToolIconName, ReadTarget])[] = [
  ['file.read', 'file-text', filePath],
  ['file.write file.batch_write', 'file-plus', filePath],
  ['file.patch', 'file-edit', filePath],
  ['file.delete', 'trash', filePath],
  ['file.list', 'file-search', filePath],
  ['file.grep', 'search', filePath],
  ['file.propose_capability file.hash_read file.hash_patch', 'sparkles', filePath],
  ['shell.run', 'terminal', argument('command cmd script')],
  ['http.search', 'search', argument('query url search')],
  ['zarv.decide', 'check-square', argument('question prompt decision goal task title summary')],
  [
    'skill.read skill.load skill.search skill.reload',
    'sparkles',
    argument('id skill skillId skill_id query packageId'),
  ],
  ['read_task', 'file-text', argument('title comment')],
  ['write_task', 'file-edit', argument('title comment')],
  ['feedback capability.propose', 'sparkles', argument('title toolName problem')],
  ['team.member.list', 'layers', argument('title name agentId memberId teamId')],
  ['team.member.add', 'sparkles', argument('title name agentId memberId teamId')],
  ['team.member.remove', 'trash', argument('title name agentId memberId teamId')],
  ['plan.propose', 'sparkles', proposedPlan],
  ['goal.update plan.claim plan.complete', 'check-square', changedItem],
  ['goal.read plan.ready plan.get', 'file-text', argument('title goalId taskId')],
  ['openui.schema', 'sparkles', namedComponents],
  ['openui.list', 'layers', argument('packageId category tag')],
  ['tool.search', 'search', argument('query keyword keywords')],
  ['cutloom', 'video', argument('action command project title output')],
  ['image.generate', 'image', mediaGenerationSubtitle],
  ['video.generate', 'video', mediaGenerationSubtitle],
  ['audio.generate music.generate', 'volume', mediaGenerationSubtitle],
  ['event.emit', 'sparkles', argument('eventType name title')],
  ['exec.list task.list', 'layers', argument('status mode sessionId')],
  ['exec.read', 'terminal', argument('execId taskId')],
  ['task.read', 'file-text', taskId],
  ['task.wait', 'layers', taskId],
  ['task.submit', 'layers', argument('command title task')],
  ['fetch_trends', 'search', tellingArgument],
  ['stage_draft', 'file-plus', tellingArgument],
];
/**
 * 'file.write file.batch_write' becomes two entries with the same icon and reader. Should a name
 * stand in two rows, the later row wins.
 */
const ruleOfName = new Map(
  knownTools.flatMap(([names, iconName, readTarget]) =>
    names.split(' ').map((name) => [name, { iconName, readTarget }] as const),
  ),
);

/** For tools of the name catalog. */
export function describeKnownTool(call: DescribedCall): CallSubject {
  const rule = ruleOfName.get(call.name);
  if (rule) return { iconName: rule.iconName, target: rule.readTarget(call) };
  return { iconName: iconOfFamily(call.name), target: tellingArgument(call) };
}

function iconOfFamily(name: string): ToolIconName {
  // The final dot is part of the test: 'agent.memory.search' gets the database icon, a bare
  // 'agent.memory' the general one.
  if (name.startsWith('agent.memory.')) return 'database';
  return name.startsWith('agent.profile.') ? 'sparkles' : 'layers';
}

/**
 * Names a plan by the title of its first item. If that title isn't text the number of items stands
 * in, so three untitled items read 'Plan items: 3'. A call without a list falls back to its own
 * title or summary.
 */
function proposedPlan(call: DescribedCall): string {
  const items = listArgument(call, 'items');
  if (!items) return argument('title summary description')(call);
  const { title } = recordOf(items[0]);
  const count = { zh: `共 ${items.length} 项计划`, en: `Plan items: ${items.length}` };
  return truncateValue(typeof title === 'string' ? title : inLocale(count));
}

/**
 * Only the first change is shown, even when the call makes several.
 */
function changedItem(call: DescribedCall): string {
  const { content } = recordOf(listArgument(call, 'changes')?.[0]);
  return typeof content === 'string'
    ? truncateValue(content)
    : argument('content summary outcome taskId title')(call);
}

function namedComponents(call: DescribedCall): string {
  const components = listArgument(call, 'components');
  if (!components) return argument('packageId')(call);
  // Blank names are dropped before joining, so that no stray commas appear: 'Button', '' and
  // 'Card' give 'Button, Card'. Each name is cut by itself and the joined list once more.
  const names = components.map((component) => truncateValue(component)).filter(Boolean);
  return truncateValue(names.join(', '));
}

function tellingArgument(call: DescribedCall): string {
  const value = pickArgument(call, 'description signature summary title name query url content');
  // Only when none of the listed arguments is found does the first argument stand in. One that is
  // found but null or empty gives an empty target and no such search.
  const target = value === undefined ? firstArgumentSummary(call) : value || '';
  // An internal run id would tell the user nothing, so the target is left empty. String() is there
  // because the value may be of another type.
  return isInternalRunId(String(target)) ? '' : truncateValue(target);
}
