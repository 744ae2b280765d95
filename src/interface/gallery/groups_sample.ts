/*
 * Sample data for the gallery's group views, built once when the module loads. Ids tie the tables
 * together: members point at profiles by agentId, while plans and live actions are keyed by team
 * id, so changing an id in one place silently detaches the rest. The teams differ on purpose in
 * what they leave out, such as members, a folder or a description. Times are taken relative to the
 * moment of loading and don't move afterwards.
 */
import type { Agent } from '../../shared/api/agent_records';
import type { TeamKnowledgeDoc } from '../../shared/api/team_knowledge_records';
import type { PlanItem, ScheduleRun, Team, TeamSchedule } from '../../shared/api/team_records';
import type { LiveAction } from '../groups/board/team_status';
import type { Experts } from '../groups/member_names';

const NAMES = ['林晓', '周明', 'Ana Costa', '陈一诺', '顾问 K', '沈砚', '许言', 'Jonas Weber'];

/**
 * The index gives the id, so the order of NAMES matters: agt_1 is 周明, and a name put in the middle
 * shifts all later ones. Signatures repeat after four, which leaves agt_3 and agt_7 with an empty
 * one.
 */
export const sampleProfiles: readonly Agent[] = NAMES.map((name, index) => ({
  id: `agt_${index}`,
  name,
  signature: ['拆解需求，盯紧进度', '前端与交互', 'Release notes, docs', ''][index % 4],
}));

export const sampleExperts: Experts = {};

/**
 * Counts on from first for both ids and wraps round the agents: makeMembers(5, 3) gives mbr_5 to
 * mbr_7 with agt_5 to agt_7. Member ids are unique only within a team, since mbr_3 is in team_1,
 * team_3 and team_4. The first member alone leads, though a fifth gets the first title again.
 * Members at odd positions have no description.
 */
const makeMembers = (first: number, count: number): Team['members'] =>
  Array.from({ length: count }, (_, index) => ({
    id: `mbr_${first + index}`,
    agentId: `agt_${(first + index) % NAMES.length}`,
    title: ['主理人', '前端专家', '测试工程师', '文案'][index % 4],
    description: index % 2 === 0 ? '负责拆解目标、分派任务，并对交付结果把关。' : '',
    isLead: index === 0,
  }));

export const sampleTeams: readonly Team[] = [
  {
    id: 'team_1',
    spaceId: 'space_default',
    title: '开放平台研发组',
    description: '负责开放平台的需求交付、技术方案评审与端到端质量验收。',
    assetFolder: '/home/lin/projects/open-platform',
    members: makeMembers(0, 5),
    busyMemberCount: 2,
  },
  {
    id: 'team_2',
    spaceId: 'space_default',
    title: '短剧《渡口》剧组',
    assetFolder: '/home/lin/projects/ferry',
    members: makeMembers(5, 3),
  },
  {
    id: 'team_3',
    spaceId: 'space_default',
    title: 'Reddit 社区运营',
    assetFolder: '',
    members: makeMembers(2, 2),
    enabled: false,
  },
  {
    id: 'team_4',
    spaceId: 'space_default',
    title: '每周复盘',
    assetFolder: '/home/lin/projects/review',
    members: makeMembers(3, 1),
  },
  {
    id: 'team_5',
    spaceId: 'space_default',
    title: '数据迁移与一个相当长的、放不进一行的项目组名称',
    assetFolder: '/home/lin/projects/data',
    members: [],
  },
];

/**
 * Teams without a plan have no key here, as team_3 and team_5. In team_1 the items form a chain:
 * t3 waits for t2, t2 for t1, and t1 for goal_root. An assignee is given either as a member id
 * (mbr_2) or as an agent id (agt_1, who is mbr_1 in that team).
 */
export const samplePlans: Readonly<Record<string, readonly PlanItem[]>> = {
  team_1: [
    { id: 'goal_root', content: '发布 v2.4：回归测试、灰度与公告', status: 'in_progress' },
    { id: 't1', content: '整理发布说明', status: 'running', assignedTo: 'mbr_2', blockedBy: ['goal_root'] },
    {
      id: 't2',
      content: '补齐接口文档里缺少的错误码',
      status: 'pending',
      assignedTo: 'agt_1',
      blockedBy: ['t1'],
    },
    { id: 't3', content: '灰度 5%', status: 'pending', assignedTo: 'mbr_3', blockedBy: ['t2'] },
  ],
  team_2: [
    { id: 'g', content: '第三集分镜定稿', status: 'pending', assignedTo: 'mbr_6' },
    { id: 'h', content: '确认配乐授权', status: 'pending' },
  ],
  team_4: [{ id: 'done', content: '九月复盘', status: 'completed' }],
};

export const sampleActions: Readonly<Record<string, LiveAction>> = {
  team_1: { memberName: '周明', verbPhrase: '修改工作区文件' },
};

export const sampleDocs: readonly TeamKnowledgeDoc[] = [
  {
    docId: 'doc_1',
    kind: 'sop',
    loadMode: 'on_demand',
    title: '发布流程',
    triggerSummary: '准备发布新版本，或需要回滚时',
    tags: ['发布', '回滚'],
    contentMd: '# 发布前\n\n1. 跑完回归测试\n2. 通知值班同事\n\n# 发布\n\n先灰度 5%，观察 30 分钟。',
    hitCount: 12,
  },
  { docId: 'doc_2', kind: 'charter', loadMode: 'always', title: '团队总则', contentMd: '先问清楚，再动手。' },
];

/**
 * The next run is an hour after loading, so on a page left open for longer it lies in the past.
 */
export const sampleSchedule: TeamSchedule = {
  id: 'job_1',
  name: '每日晨会纪要',
  scheduleExpr: 'schedule:daily:09:30',
  timezone: 'Asia/Shanghai',
  promptTemplate: '汇总昨天的进展，按负责人分组，列出阻塞项。',
  enabled: true,
  nextRunAtMs: Date.now() + 3_600_000,
};

/**
 * The latest comes first: run_2 began about 22 hours before loading, run_1 25 hours. The failed
 * run has an error message but neither a duration nor a trace session.
 */
export const sampleRuns: ScheduleRun[] = [
  {
    id: 'run_2',
    status: 'succeeded',
    startedAtMs: Date.now() - 80_000_000,
    durationMs: 48_213,
    summary: '已整理 4 人的进展，2 项阻塞。',
    traceSessionId: 'session_1',
  },
  {
    id: 'run_1',
    status: 'failed',
    triggerSource: 'manual',
    startedAtMs: Date.now() - 90_000_000,
    errorMessage: '模型服务没有回应',
  },
];
