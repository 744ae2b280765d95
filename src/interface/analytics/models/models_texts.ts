/*
 * Holds the wording of the model usage view in Chinese and English and turns it into one hook. The
 * Chinese object sets the shape: its type is derived from the literal, and the English object has
 * to match it key by key, so a phrase missing on one side fails to compile. Entries with figures
 * are functions, because word order, brackets and plurals differ between the languages. They take
 * text that is already formatted and do no rounding of their own.
 */
import { counted } from '../../texts/counted';
import { enUs } from '../../texts/en_us/catalog';
import { createScreenTexts } from '../../texts/screen_texts';
import { zhCn } from '../../texts/zh_cn/catalog';

/**
 * A new phrase starts here, since the shared type is read off this object. It is left without "as
 * const", so plain phrases widen to string and the English ones may differ.
 */
const chinese = {
  collaboration: '多智能体与项目组协同态势',
  completionRate: '计划完结率',
  groupPlans: '项目组计划完结率',
  activeAndBlocked: (active: string, blocked: string) => `进行中 ${active} · 阻塞 ${blocked}`,
  sessions: '主会话 / 派生子会话',
  sessionCounts: (main: string, spawned: string) => `${main} 主会话 · ${spawned} 子会话`,
  sessionsHint: '主控路由与并行 Worker 会话分布',
  channels: '消息通道与定时任务',
  channelCounts: (channels: string, schedules: string) => `${channels} 通道（${schedules} 定时任务）`,
  channelMessages: (count: string) => `共 ${count} 条通道消息`,

  trend: '用量趋势',
  totalTokens: '总用量',
  tokens: (count: string) => `${count} Token`,
  totalCalls: '总调用',
  inputAndOutput: (input: string, output: string) => `输入 ${input} · 输出 ${output}`,
  calls: (count: string) => `${count} 次`,
  callOutcomes: (succeeded: string, failed: string) => `成功 ${succeeded} · 失败 ${failed}`,
  // Starts with its own separator, so it can be appended to another phrase such as the outcomes
  // above, and left out without a stray dot.
  cancelled: (count: string) => ` · 取消 ${count}`,
  // Full-width brackets bring their own spacing in Chinese; the English counterpart has to add a
  // space in front.
  details: (text: string) => `（${text}）`,
  noTrend: '所选范围内暂无模型 Token',
  chart: '用量趋势纵向堆叠柱形图',
  wholeDay: '全天',
  time: '时间',

  ranking: '模型聚合',
  modelAndProvider: '模型 / 供应商',
  providerAndModel: '供应商 / 模型',
  category: zhCn.settings.space.usageFilterCategory,
  callCount: '调用次数',
  successRate: '成功率',
  rankedTokens: '输入 / 输出 / 总 Token',
  cacheRate: '缓存命中率',
  speed: '速度',
  averageDuration: '平均耗时',
  anomaly: '异常',
  noModels: '暂无模型调用',

  recentCalls: '最近模型调用记录',
  agent: '智能体',
  callTokens: 'Token（输入 / 输出 / 总计）',
  duration: '耗时',
  status: '状态',
  noCalls: '暂无调用明细',
  outputWithin: (tokens: string, duration: string) => `输出 ${tokens} Token / ${duration}`,

  notReported: '未上报',
  nothingReported: '没有任何一步上报缓存用量',
  reportedSteps: (count: string) => `已上报 ${count} 步`,
  cacheAnomaly: '上游统计异常：缓存读取 Token 大于输入 Token（read > input），比率未做截断',
};

/**
 * Parameter types come along too, which is why the English functions can leave theirs out.
 */
export type ModelsTexts = typeof chinese;

const english: ModelsTexts = {
  collaboration: 'Agents and project groups at work',
  completionRate: 'Plans completed',
  groupPlans: 'Completed plan items',
  activeAndBlocked: (active, blocked) => `${active} in progress · ${blocked} blocked`,
  sessions: 'Main and spawned conversations',
  sessionCounts: (main, spawned) => `${main} main · ${spawned} spawned`,
  sessionsHint: 'Conversations of leads and of those who work beside them',
  channels: 'Message channels and schedules',
  // Only the channels go through the plural helper; "scheduled" reads the same for one and for
  // many.
  channelCounts: (channels, schedules) => `${counted(channels, 'channel')} (${schedules} scheduled)`,
  channelMessages: (count) => `${counted(count, 'message')} in all`,

  trend: 'Usage',
  totalTokens: 'Used',
  tokens: (count) => counted(count, 'token'),
  totalCalls: 'Calls',
  inputAndOutput: (input, output) => `${input} in · ${output} out`,
  // The bare figure is enough here, where Chinese needs a measure word. It stays a function so
  // that callers treat both languages alike.
  calls: (count) => count,
  callOutcomes: (succeeded, failed) => `${succeeded} succeeded · ${failed} failed`,
  cancelled: (count) => ` · ${count} canceled`,
  details: (text) => ` (${text})`,
  noTrend: 'No tokens were used in this time',
  chart: 'Tokens over time, stacked by model',
  wholeDay: 'whole day',
  time: 'Time',

  ranking: 'Models',
  modelAndProvider: 'Model / provider',
  providerAndModel: 'Model / provider',
  category: enUs.settings.space.usageFilterCategory,
  callCount: 'Calls',
  successRate: 'Succeeded',
  rankedTokens: 'Tokens in / out / total',
  cacheRate: 'Cache hits',
  speed: 'Speed',
  averageDuration: 'Average time',
  anomaly: 'Inconsistent',
  noModels: 'No model has been called',

  recentCalls: 'Latest model calls',
  agent: 'Agent',
  callTokens: 'Tokens in / out / total',
  duration: 'Time taken',
  status: 'Status',
  noCalls: 'No calls',
  outputWithin: (tokens, duration) => `${tokens} tokens out in ${duration}`,

  notReported: 'Not reported',
  nothingReported: 'No step has reported its use of the cache',
  reportedSteps: (count) => `Reported by ${counted(count, 'step')}`,
  cacheAnomaly:
    'The provider’s figures contradict each other: it read more tokens from the cache than it was given. The rate is shown as it is.',
};

/**
 * The keys are the locale names by which a catalog is picked. The general hook name is renamed on
 * the way out, so that imports tell which texts they get.
 */
export const { useTexts: useModelsTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });
