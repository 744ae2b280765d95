/*
 * Checks the rules behind a board card with vitest, from the small helpers up to the complete
 * model. Tables of cases cover team status, the split of a plan into goals and tasks, shortened
 * texts and the choice of an assignee's name. The last test puts these together for one busy team.
 * Two builders keep the cases short by filling in the fields that a case does not care about.
 */
import { describe, expect, it } from 'vitest';
import type { PlanItem, Team } from '../../../shared/api/team_records';
import { assigneeDisplayName } from '../member_names';
import { buildProjectCardModel } from './card_model';
import { buildGoalTaskQueues, planProgress } from './plan_items';
import { cleanActionText, isInternalId, summarizeItemText } from './short_texts';
import { deriveTeamStatus, toolVerbPhrase } from './team_status';

/**
 * Each tuple becomes one item without content or assignee, so cases that need an assignee write
 * their objects out.
 */
const makeItems = (...items: (readonly [id: string, status: string, blockedBy?: string[]])[]): PlanItem[] =>
  items.map(([id, status, blockedBy]) => ({ id, status, blockedBy }));
/**
 * The default folder is not blank, so the folder hint appears only where a test overrides it.
 */
const makeTeam = (fields: Partial<Team> = {}): Team => ({ id: 't1', assetFolder: '/shared', ...fields });

describe('the status of a group', () => {
  const acting = { memberName: 'Ana', verbPhrase: '读取代码文件' };
  // Being switched off outranks an action. A phrase that is nothing but an internal id counts as
  // no action, and ' Done ' shows that case and outer spaces do not matter.
  it.each([
    ['switched off, whoever acts', { enabled: false }, acting, [], 'disabled'],
    ['someone acts', {}, acting, [], 'running'],
    ['an action that says nothing', {}, { memberName: 'Ana', verbPhrase: 'agt_7f3' }, [], 'idle'],
    ['a busy member', { busyMemberCount: 1 }, undefined, [], 'running'],
    ['open work that nobody does', { pendingTaskCount: 1 }, undefined, [], 'blocked'],
    ['an open step', {}, undefined, makeItems(['a', 'Waiting']), 'blocked'],
    ['finished steps', {}, undefined, makeItems(['a', ' Done ']), 'idle'],
  ] as const)('%s', (_case, fields, action, items, status) => {
    expect(deriveTeamStatus(makeTeam(fields), action, items).status).toBe(status);
  });
});

describe('goals and tasks of a plan', () => {
  // In the second case no blocker, id or assignee marks a goal, so the first item after sorting,
  // b, becomes it. The finished c drops out, and d comes after a because 'waiting' is not among
  // the ready statuses.
  it.each([
    [
      'by what blocks them',
      makeItems(['g_root', ''], ['t1', '', ['g_root']], ['t2', '', ['t1']]),
      ['g_root'],
      ['t1', 't2'],
    ],
    [
      'the first where nothing tells',
      makeItems(['a', 'pending'], ['b', 'in_progress'], ['c', 'done'], ['d', 'waiting']),
      ['b'],
      ['a', 'd'],
    ],
    ['by their assignee', [{ id: 'a' }, { id: 'b', assignedTo: 'lead' }], ['b'], ['a']],
    ['all done', makeItems(['a', 'success']), [], []],
  ])('%s', (_case, items, goals, tasks) => {
    const { goalQueue, taskQueue } = buildGoalTaskQueues(items, 'lead');
    expect([goalQueue, taskQueue].map((queue) => queue.map(({ id }) => id))).toEqual([goals, tasks]);
  });
});

it('counts the share of open steps that are being worked on', () => {
  // Two of the three open items are under way, and 2 / 3 rounds to 67 percent. The completed d is
  // not part of the total.
  const items = makeItems(['a', 'running'], ['b', 'IN-PROGRESS'], ['c', ''], ['d', 'completed']);
  expect(planProgress(items)).toEqual({
    inProgressCount: 2,
    totalCount: 3,
    percent: 67,
    allCompleted: false,
  });
});

// The rows with an emoji and a long text pin down where the cut falls: a character made of two
// code units is dropped whole rather than halved.
it.each([
  [summarizeItemText, '修复登录页面的问题：见附件', '修复登录页面的问题'],
  [summarizeItemText, '修复：登录页。', '修复：登录页'],
  [summarizeItemText, `1. **写**[报告](http://a.example)${'很'.repeat(30)}`, `写 报告${'很'.repeat(21)}…`],
  [summarizeItemText, `${'a'.repeat(24)}😀后面`, `${'a'.repeat(24)}…`],
  [cleanActionText, '交给 agt_7f3 处理 @tessarin.core:plan.update', '交给 处理 plan.update'],
  [cleanActionText, '调用agt_1的（mbr_2）node_modules', '调用agt_1的（）node_modules'],
  [toolVerbPhrase, 'exec_command', '执行终端命令'],
  [toolVerbPhrase, 'catalog_lookup', '读取代码文件'],
  [toolVerbPhrase, 'update_plan', '编排协作计划'],
])('%o says %s in short', (shorten, text, expected) => {
  expect(shorten(text)).toBe(expected);
});

it('knows ids from words', () => {
  expect(['agt_', 'node_env', 'node_abc', ' mbr_x '].map(isInternalId)).toEqual([false, false, true, true]);
});

it('names an assignee by member, agent or post, and by the lead where nothing fits', () => {
  // The name of agent a1 is itself an internal id, so it is discarded and the member's title 测试
  // steps in. Agent a2 gets its name from the experts.
  const members = [
    { id: 'mbr_1', agentId: 'a1', title: '测试', isLead: false },
    { id: 'mbr_2', agentId: 'a2', title: '主编', isLead: true },
  ];
  const nameOf = (assignee: string) =>
    assigneeDisplayName(assignee, makeTeam({ members }), [{ id: 'a1', name: 'agt_a1' }], {
      a2: { name: '林', duty: '' },
    });
  expect(['mbr_1', 'a2', 'a1', 'nobody', ''].map(nameOf)).toEqual(['测试', '林', '测试', '林', '林']);
});

it('draws a card of a group at work without naming its step twice', () => {
  const members = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({
    id,
    title: `岗位 ${id}`,
    isLead: id === 'f',
  }));
  // Step s is the one the action line names, so it must be gone from the task queue, while g,
  // which nothing blocks, remains as the goal.
  const items = [
    { id: 'g', status: 'pending', content: '上线新版本' },
    { id: 's', status: 'running', content: '整理发布说明', assignedTo: 'b', blockedBy: ['g'] },
  ];
  const team = makeTeam({ members, memberCount: 8, busyMemberCount: 1, assetFolder: ' ' });
  const card = buildProjectCardModel(team, [], {}, undefined, items);
  expect(card).toMatchObject({
    status: { status: 'running', label: '运行中', badgeVariant: 'warning' },
    actionLine: { text: '岗位 b 正在 整理发布说明 中', active: true, itemId: 's' },
    progressLabel: '1/2 · 50%',
    queues: { goalQueue: [{ id: 'g' }], taskQueue: [], hiddenInProgressCount: 0 },
    members: { totalCount: 8, countLabel: '8 人' },
    needsAssetFolderHint: true,
  });
  // The lead f moves to the front, the others keep their order, and the default limit of four cuts
  // off d and e.
  expect(card.members.avatars.map(({ id }) => id)).toEqual(['f', 'a', 'b', 'c']);
});
