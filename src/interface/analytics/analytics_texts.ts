/*
 * Holds the words of the analytics screen in Chinese and English and gives them out through one
 * hook. Some words are taken from the shared catalogs, so a change there shows here too; the
 * others are written in place. The Chinese record sets the shape, the English one is checked
 * against it, and both go to createScreenTexts under their language tag. nameOf works beside them:
 * it looks a value up in a record of words that the caller passes.
 */
import { enUs } from '../texts/en_us/catalog';
import { createScreenTexts } from '../texts/screen_texts';
import { zhCn } from '../texts/zh_cn/catalog';

/**
 * Has no annotation, because AnalyticsTexts is derived from it: a key added or removed here
 * changes what the English record must hold.
 */
const chinese = {
  tabs: {
    model_statistic: '模型',
    context_statistic: '上下文',
    tool_call_statistic: '工具',
    skill_statistic: '技能',
    feedback_statistic: '反馈',
    performance_statistic: '性能',
  },
  tabStrip: '数据分析',
  subtitle: '模型调用、上下文构成、缓存命中率与工具执行成功率',
  dapp: '应用',
  daemon: '核心',

  range: zhCn.settings.space.usageFilterRange,
  presets: {
    today: '今天',
    '1h': '近 1 小时',
    '6h': '近 6 小时',
    '24h': zhCn.settings.space.usageRange24h,
    '7d': '7 天',
    '30d': '30 天',
    all: '全部',
    custom: zhCn.settings.space.usageRangeCustom,
  },
  customRange: '自定义时间范围',
  from: zhCn.settings.space.usageFilterFrom,
  to: zhCn.settings.space.usageFilterTo,
  cancel: zhCn.common.cancel,
  apply: '应用',

  refresh: '刷新',
  refreshInterval: '自动刷新间隔',
  intervals: { realtime: '实时', '1s': '1 秒', '5s': '5 秒', '30s': '30 秒', '1m': '1 分钟' },

  all: zhCn.settings.space.usageFilterAll,
  filters: {
    providerName: zhCn.settings.space.usageFilterProvider,
    modelId: zhCn.settings.space.usageFilterModel,
    agentId: '智能体',
    category: zhCn.settings.space.usageFilterCategory,
    outcome: '状态',
  },
  categories: {
    text: zhCn.settings.space.usageCategoryText,
    image: zhCn.settings.space.usageCategoryImage,
    video: zhCn.settings.space.usageCategoryVideo,
    audio: zhCn.settings.space.usageCategoryAudio,
    music: zhCn.settings.space.modelCategoryMusic,
  },
  outcomes: {
    success: zhCn.settings.space.usageOutcomeSuccess,
    error: zhCn.settings.space.usageOutcomeError,
    cancelled: '取消',
  },

  reading: {
    model_statistic: '正在读取用量趋势',
    context_statistic: '正在读取上下文构成',
    tool_call_statistic: '正在读取工具调用',
    skill_statistic: '正在读取技能触发',
    feedback_statistic: '正在读取反馈状态',
  },
  unavailable: '用量账本暂不可用',
  // The count is how many rows come next, the total how many there are.
  moreRows: (count: number, total: number) => `再显示 ${count} 行（共 ${total} 行）`,
  moreEntries: (count: number) => `还有 ${count} 个`,
  fewerEntries: '收起',
};

/**
 * The literals widen to string, so a translation is free in its words but not in its keys: one
 * that is missing or misspelt fails to compile.
 */
export type AnalyticsTexts = typeof chinese;

const english: AnalyticsTexts = {
  tabs: {
    model_statistic: 'Models',
    context_statistic: 'Context',
    tool_call_statistic: 'Tools',
    skill_statistic: 'Skills',
    feedback_statistic: 'Feedback',
    performance_statistic: 'Performance',
  },
  tabStrip: 'Analytics',
  subtitle: 'Model calls, context, cache hits and the success of tools',
  dapp: 'Application',
  daemon: 'Daemon',

  range: enUs.settings.space.usageFilterRange,
  presets: {
    today: 'Today',
    '1h': '1 hour',
    '6h': '6 hours',
    '24h': enUs.settings.space.usageRange24h,
    '7d': '7 days',
    '30d': '30 days',
    all: 'All',
    custom: enUs.settings.space.usageRangeCustom,
  },
  customRange: 'Custom time range',
  from: enUs.settings.space.usageFilterFrom,
  to: enUs.settings.space.usageFilterTo,
  cancel: enUs.common.cancel,
  apply: 'Apply',

  refresh: 'Refresh',
  refreshInterval: 'Refresh interval',
  intervals: { realtime: 'Live', '1s': '1 second', '5s': '5 seconds', '30s': '30 seconds', '1m': '1 minute' },

  all: enUs.settings.space.usageFilterAll,
  filters: {
    providerName: enUs.settings.space.usageFilterProvider,
    modelId: enUs.settings.space.usageFilterModel,
    agentId: 'Agent',
    category: enUs.settings.space.usageFilterCategory,
    outcome: 'Status',
  },
  categories: {
    text: enUs.settings.space.usageCategoryText,
    image: enUs.settings.space.usageCategoryImage,
    video: enUs.settings.space.usageCategoryVideo,
    audio: enUs.settings.space.usageCategoryAudio,
    music: enUs.settings.space.modelCategoryMusic,
  },
  outcomes: {
    success: enUs.settings.space.usageOutcomeSuccess,
    error: enUs.settings.space.usageOutcomeError,
    cancelled: 'Canceled',
  },

  reading: {
    model_statistic: 'Loading usage',
    context_statistic: 'Loading context figures',
    tool_call_statistic: 'Loading tool calls',
    skill_statistic: 'Loading skill runs',
    feedback_statistic: 'Loading reports',
  },
  unavailable: 'Usage figures are unavailable right now',
  // The parameters take their types from AnalyticsTexts; 20 and 57 give "Show 20 more of 57".
  moreRows: (count, total) => `Show ${count} more of ${total}`,
  moreEntries: (count) => `${count} more`,
  fewerEntries: 'Show fewer',
};

/**
 * The hook is renamed on the way out, so that it stands apart from those of other texts, such as
 * useChartTexts.
 */
export const { useTexts: useAnalyticsTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });

/** The word for a value of the daemon's; a value without one is shown as it is. */
export function nameOf(names: Readonly<Record<string, string>>, value: string | null | undefined): string {
  // Null, undefined and the empty string end here, so the lookup below has a real value.
  if (!value) return '—';
  // Object.hasOwn keeps inherited keys out: for the value toString, names[value] alone would yield
  // a function of the prototype. An unknown value, or one whose word is empty, falls through to
  // itself: with only success in the record, timeout comes back as timeout.
  return (Object.hasOwn(names, value) && names[value]) || value;
}
