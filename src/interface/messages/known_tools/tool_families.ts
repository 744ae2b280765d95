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
  /** What a call acts on: the arguments that may say it, or how to read it. */
  readonly target?: string | ReadTarget;
}

/** What holds for all tools whose names begin so, unless they say otherwise. The first that fits counts. */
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
