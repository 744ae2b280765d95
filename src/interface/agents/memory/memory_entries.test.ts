/*
 * Checks how `describeMemory` fills in what a memory lacks, and how `filterMemories` chooses and
 * sorts. Steps are compared as one string of text, percent and tool.
 */
import { expect, it } from 'vitest';
import { describeMemory, filterMemories } from './memory_entries';

/**
 * The text serves as the id, so results can be named by it. `fields` comes last and may replace
 * the tier.
 */
const memory = (content: string, fields: object = {}) => ({
  id: content,
  tier: 'episodic' as const,
  content,
  ...fields,
});

// The rows cover three kinds of step marker, a step that is nothing but a tool, text without
// markers, a cut after 58 characters, an empty text, and stored values. In the last row a stored
// score of 0 has to survive, and stored steps are sorted.
it.each<[string, object, category: string, score: number, steps: string[]]>([
  [
    '1. 拉取代码 [git]\r\n\n2、跑测试 `工具: test`\n步骤 3：合并',
    {},
    '代码与门禁工程',
    0.92,
    ['拉取代码 92 git', '跑测试 85 test', '合并 78'],
  ],
  ['- [git]', {}, '代码与门禁工程', 0.92, ['[git] 92 git']],
  ['先想清楚再动手', {}, '通用执行策略', 0.88, ['先想清楚再动手 88']],
  ['长'.repeat(61), {}, '通用执行策略', 0.88, [`${'长'.repeat(58)}… 88`]],
  ['', {}, '通用执行策略', 0.85, []],
  [
    '- a',
    {
      taskCategory: ' 自定 ',
      contributionScore: 0,
      keySteps: [
        { step: 'low', contribution: 0.1 },
        { step: 'high', contribution: 0.9 },
      ],
    },
    '自定',
    0,
    ['high 90', 'low 10'],
  ],
])('reads the memory %j', (content, fields, category, score, steps) => {
  const { taskCategory, contributionScore, keySteps } = describeMemory(memory(content, fields));
  expect([taskCategory, contributionScore]).toEqual([category, score]);
  expect(
    keySteps.map(({ step, contribution, toolOrSkill }) =>
      [step, Math.round(contribution * 100), toolOrSkill].filter((part) => part !== undefined).join(' '),
    ),
  ).toEqual(steps);
});

it('finds memories by their words and puts the most useful first', () => {
  const memories = [
    memory('Git 分支', { contributionScore: 0.1 }),
    memory('git commit', { contributionScore: 0.9 }),
    memory('git', { tier: 'semantic' }),
    memory('视频'),
  ].map(describeMemory);
  // 'git' drops out by its tier and '视频' by its category.
  const found = filterMemories(memories, { tier: 'episodic', category: '代码与门禁工程', search: ' GIT ' });
  expect(found.map(({ id }) => id)).toEqual(['git commit', 'Git 分支']);
});
