import type { ToolIconName } from '../names/tool_icons';
import type { ReadTarget } from './call_arguments';
import { filePath } from './call_targets';

/** The broad kind of work that a tool does. */
export type ToolCategory =
  | 'shell'
  | 'http'
  | 'file'
  | 'memory'
  | 'agent'
  | 'browser'
  | 'context'
  | 'skill'
  | 'image'
  | 'video'
  | 'audio'
  | 'env'
  | 'legacy_grep'
  | 'legacy_glob'
  | 'legacy_read'
  | 'legacy_write'
  | 'legacy_delegate'
  | 'generic';

export interface ToolFacts {
  readonly category?: ToolCategory;
  readonly icon?: ToolIconName;
  /** The object of a call: the arguments that may name it, or a function that reads it. */
  readonly target?: string | ReadTarget;
}

/** Facts of all tools whose names begin so, unless a tool has its own. The first prefix that fits counts. */
const families: readonly (readonly [prefix: string, ToolFacts])[] = [
  ['file.', { category: 'file', icon: 'sparkles', target: filePath }],
  ['agent.memory.', { category: 'memory', icon: 'database' }],
  ['agent.profile.', { category: 'agent', icon: 'sparkles' }],
  ['agent.', { category: 'agent' }],
  ['connector.', { category: 'agent' }],
  ['channel.', { category: 'agent' }],
  ['team.member.', { target: 'title name agentId memberId teamId' }],
  ['browser.', { category: 'browser' }],
  ['work.', { category: 'context' }],
  ['goal.', { category: 'context' }],
  ['plan.', { category: 'context' }],
  ['openui.', { category: 'context' }],
  ['schedule.', { category: 'context' }],
  ['task.', { category: 'context' }],
  ['skill.', { category: 'skill', icon: 'sparkles', target: 'id skill skillId skill_id query packageId' }],
];

export const familyOf = (name: string): ToolFacts | undefined =>
  families.find(([prefix]) => name.startsWith(prefix))?.[1];
