import { type AgentMemory, type AgentMemoryTier, MEMORY_TIERS } from '../../../shared/api/agent_records';
import { recordOf, textOf } from '../../../shared/api/json_record';
import { foldText } from '../../../shared/folded_text';

export const isMemoryTier = (value: unknown): value is AgentMemoryTier =>
  MEMORY_TIERS.some((tier) => tier === value);

/** The empty form: the edited memory and the tier, then the text. */
export const NOTHING_WRITTEN = { editedId: '', tier: '', content: '' };

export function readWrittenMemory(kept: unknown): typeof NOTHING_WRITTEN {
  const record = recordOf(kept);
  const [editedId, tier] = [textOf(record, 'editedId'), textOf(record, 'tier')];
  return { editedId, tier, content: textOf(record, 'content') };
}

interface MemoryKeyStep {
  step: string;
  /** From 0 to 1. */
  contribution: number;
  toolOrSkill?: string;
  rationale?: string;
}

/** A memory with what its text tells where the daemon says nothing. */
export interface ShownMemory extends AgentMemory {
  taskCategory: string;
  contributionScore: number;
  keySteps: MemoryKeyStep[];
}

/** The first group with a word of the text names its category; the categories are stored as they stand, in Chinese. */
const CATEGORIES: readonly (readonly [category: string, words: readonly string[]])[] = [
  ['视频与分镜制作', ['视频', '分镜', '剪辑', '镜头', '转场', '画面', '帧']],
  ['Zuli接口与通道治理', ['zuli', '机器人', '通道', 'webhook', '订阅', '回调', '接口']],
  ['代码与门禁工程', ['代码', '门禁', 'eslint', 'stylelint', 'test', 'git', '分支', '构建']],
  ['任务排期与协同', ['排期', '进度', '协同', '待办', 'okr', '任务', '主理人']],
  ['策略反思与经验沉淀', ['记忆', '反思', '知识', '检索', '总结', '经验']],
];

const STEP_MARKER = /^(?:\d+[.、)]|[-*•]|步骤\s*\d+[:：]|【步骤\d*】)\s*(.+)$/i;
const TOOL_REFERENCE = /[`[(](?:工具|技能|tool|skill)?[:：]?\s*([\w@.-]+)[`)\]]/i;
const CONTRIBUTIONS = [0.92, 0.85, 0.78, 0.7, 0.62, 0.55, 0.48, 0.4, 0.35, 0.3, 0.25];
const LAST_CONTRIBUTION = 0.2;
const DEFAULT_SCORE = 0.85;
/** The text below them holds all. */
const MOST_STEPS = 100;

/** The memory's category, by its stored Chinese name. */
function classifyMemoryCategory(content: string): string {
  const text = content.toLowerCase();
  return CATEGORIES.find(([, words]) => words.some((word) => text.includes(word)))?.[0] ?? '通用执行策略';
}

/** The steps that the lines of a memory name; earlier ones count for more. */
function extractMemoryKeySteps(content: string): MemoryKeyStep[] {
  const lines = content
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const steps = lines.flatMap((line) => STEP_MARKER.exec(line)?.[1]?.trim() || []).slice(0, MOST_STEPS);
  const [first] = lines;
  if (steps.length === 0 && first) {
    const step = first.length > 60 ? `${first.slice(0, 58)}…` : first;
    // Chinese like the categories; the card names both in the user's language.
    return [{ step, contribution: 0.88, rationale: '核心经验策略' }];
  }
  return steps.map((text, index) => {
    const [reference = '', toolOrSkill] = TOOL_REFERENCE.exec(text) ?? [];
    const step = text.replace(reference, '').trim() || text;
    const contribution = CONTRIBUTIONS[index] ?? LAST_CONTRIBUTION;
    return { step, contribution, ...(toolOrSkill && { toolOrSkill }) };
  });
}

export function describeMemory(memory: AgentMemory): ShownMemory {
  const stored = memory.keySteps ?? [];
  const keySteps =
    stored.length > 0
      ? stored.toSorted((left, right) => right.contribution - left.contribution)
      : extractMemoryKeySteps(memory.content);
  return {
    ...memory,
    keySteps,
    taskCategory: memory.taskCategory?.trim() || classifyMemoryCategory(memory.content),
    contributionScore: memory.contributionScore ?? keySteps[0]?.contribution ?? DEFAULT_SCORE,
  };
}

interface MemoryFilter {
  tier: AgentMemoryTier;
  /** None for all of them. */
  category: string | null;
  search: string;
}

/** The memories that fit the filter, the most useful first. */
export function filterMemories(memories: readonly ShownMemory[], filter: MemoryFilter): ShownMemory[] {
  const wanted = foldText(filter.search.trim());
  return memories
    .filter(({ tier, taskCategory, content, keySteps }) => {
      if (tier !== filter.tier || (filter.category !== null && taskCategory !== filter.category))
        return false;
      const texts = [content, taskCategory, ...keySteps.map(({ step }) => step)];
      return texts.some((text) => foldText(text).includes(wanted));
    })
    .sort((left, right) => right.contributionScore - left.contributionScore);
}
