import { createScreenTexts } from '../texts/screen_texts';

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

  range: '时间范围',
  presets: {
    today: '今天',
    '1h': '近 1 小时',
    '6h': '近 6 小时',
    '24h': '近 24 小时',
    '7d': '7 天',
    '30d': '30 天',
    all: '全部',
    custom: '自定义',
  },
  customRange: '自定义时间范围',
  from: '开始时间',
  to: '结束时间',
  cancel: '取消',
  apply: '应用',

  refresh: '刷新',
  refreshInterval: '自动刷新间隔',
  intervals: { realtime: '实时', '1s': '1 秒', '5s': '5 秒', '30s': '30 秒', '1m': '1 分钟' },

  all: '全部',
  filters: {
    providerName: '供应商',
    modelId: '模型',
    agentId: '智能体',
    category: '类别',
    outcome: '状态',
  },
  categories: { text: '文本', image: '图片', video: '视频', audio: '语音', music: '音乐' },
  outcomes: { success: '成功', error: '失败', cancelled: '取消' },

  reading: {
    model_statistic: '正在读取用量趋势',
    context_statistic: '正在读取上下文构成',
    tool_call_statistic: '正在读取工具调用',
    skill_statistic: '正在读取技能触发',
    feedback_statistic: '正在读取反馈状态',
  },
  unavailable: '用量账本暂不可用',
  moreRows: (count: number, total: number) => `再显示 ${count} 行（共 ${total} 行）`,
  moreEntries: (count: number) => `还有 ${count} 个`,
  fewerEntries: '收起',
};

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

  range: 'Time range',
  presets: {
    today: 'Today',
    '1h': '1 hour',
    '6h': '6 hours',
    '24h': 'Last 24 hours',
    '7d': '7 days',
    '30d': '30 days',
    all: 'All',
    custom: 'Custom',
  },
  customRange: 'Custom time range',
  from: 'From',
  to: 'To',
  cancel: 'Cancel',
  apply: 'Apply',

  refresh: 'Refresh',
  refreshInterval: 'Refresh interval',
  intervals: { realtime: 'Live', '1s': '1 second', '5s': '5 seconds', '30s': '30 seconds', '1m': '1 minute' },

  all: 'All',
  filters: {
    providerName: 'Provider',
    modelId: 'Model',
    agentId: 'Agent',
    category: 'Category',
    outcome: 'Status',
  },
  categories: { text: 'Text', image: 'Image', video: 'Video', audio: 'Speech', music: 'Music' },
  outcomes: { success: 'Succeeded', error: 'Failed', cancelled: 'Canceled' },

  reading: {
    model_statistic: 'Loading usage',
    context_statistic: 'Loading context figures',
    tool_call_statistic: 'Loading tool calls',
    skill_statistic: 'Loading skill runs',
    feedback_statistic: 'Loading reports',
  },
  unavailable: 'Usage figures are unavailable right now',
  moreRows: (count, total) => `Show ${count} more of ${total}`,
  moreEntries: (count) => `${count} more`,
  fewerEntries: 'Show fewer',
};

export const { useTexts: useAnalyticsTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });

/** The word for a value of the daemon's; a value without one is shown as it is. */
export function nameOf(names: Readonly<Record<string, string>>, value: string | null | undefined): string {
  if (!value) return '—';
  return (Object.hasOwn(names, value) && names[value]) || value;
}
