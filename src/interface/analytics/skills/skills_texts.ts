/*
 * Holds the wording of the skills tab in Chinese and English and offers it as a hook. The Chinese
 * object sets the shape that the English one has to follow.
 */
import { counted } from '../../texts/counted';
import { createScreenTexts } from '../../texts/screen_texts';

/**
 * A key added here must be added to the English texts too, or the types no longer match. The
 * separator stands between the names of agents in the ranking.
 */
const chinese = {
  calls: '技能触发总次数',
  // The numbers arrive already formatted, as text, so they can't be used for arithmetic here.
  outcomes: (succeeded: string, failed: string) => `成功 ${succeeded} · 失败 ${failed}`,
  successRate: '技能执行成功率',
  successOf: (succeeded: string, all: string) => `成功 ${succeeded} 次 / 共 ${all} 次触发`,
  activeAndBound: '活跃 / 已绑定技能',
  activeHint: '智能体已绑定与会话触发',
  averageDuration: '技能平均耗时',
  durationHint: '<1s 按毫秒、≥1s 按秒展示',

  ranking: '技能调用次数与执行成功率',
  nameAndId: '技能名称 / ID',
  boundAgents: '绑定智能体',
  callCount: '触发次数',
  callShare: '技能触发占比',
  failures: '失败次数',
  rate: '成功率',
  duration: '平均耗时',
  separator: '、',
  noSkills: '暂无技能触发',

  recent: '最近技能触发与执行记录',
  time: '时间',
  name: '技能名称',
  trigger: '触发方式',
  agent: '智能体',
  took: '耗时',
  status: '状态',
  noRecent: '暂无技能触发记录',
};

/**
 * The annotation also gives the functions below their parameter types.
 */
const english: typeof chinese = {
  calls: 'Skill runs',
  outcomes: (succeeded, failed) => `${succeeded} succeeded · ${failed} failed`,
  successRate: 'Success rate',
  // The total is handed over together with its noun, which the Chinese wording doesn't need.
  successOf: (succeeded, all) => `${succeeded} of ${counted(all, 'run')} succeeded`,
  activeAndBound: 'In use / given to agents',
  activeHint: 'Run in this time, and held by agents',
  averageDuration: 'Average time',
  durationHint: 'Milliseconds below a second, then seconds',

  ranking: 'Skills by runs and success',
  nameAndId: 'Skill / ID',
  boundAgents: 'Agents',
  callCount: 'Runs',
  callShare: 'Share of all runs',
  failures: 'Failures',
  rate: 'Succeeded',
  duration: 'Average time',
  separator: ', ',
  noSkills: 'No skill has run',

  recent: 'Latest skill runs',
  time: 'Time',
  name: 'Skill',
  trigger: 'Started by',
  agent: 'Agent',
  took: 'Time taken',
  status: 'Status',
  noRecent: 'No skill runs',
};

export const { useTexts: useSkillsTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });
