/*
 * Holds the words of the context analytics in Chinese and English and offers them through one
 * hook. The Chinese object sets the shape: `ContextTexts` is its type, and the English one is
 * checked against it, so the two can't differ in their keys. Entries with numbers are functions
 * that receive figures mostly formatted already and only place them in a sentence. Components call
 * `useContextTexts` and pass the result on to plain helpers.
 */
import { counted } from '../../texts/counted';
import { enUs } from '../../texts/en_us/catalog';
import { createScreenTexts } from '../../texts/screen_texts';
import { zhCn } from '../../texts/zh_cn/catalog';
import type { CacheMissCause } from './cache_misses';
import type { ContextCategory } from './context_items';

/**
 * The heading of a cause and one sentence that explains it.
 */
interface CauseTexts {
  title: string;
  summary: string;
}

/**
 * A record over every `CacheMissCause`, so a new cause doesn't compile until it is named here, and
 * in the English texts through `ContextTexts`. The 5 minutes and 8192 tokens are plain words in
 * these sentences: changing a threshold in code doesn't change them.
 */
const chineseCauses: Readonly<Record<CacheMissCause, CauseTexts>> = {
  'idle-gap': {
    title: '闲置超过 5 分钟后缓存命中下降',
    summary: '检测到长闲置间隔后，下一次调用出现已上报的低缓存命中。',
  },
  'small-input': {
    title: '输入低于 8192 Token 且没有缓存上报',
    summary: '调用输入低于阈值，同时供应商没有提供缓存字段。',
  },
  'single-call-session': {
    title: '单调用 Session',
    summary: '这些 Session 只有一次调用，无法形成可复用的缓存前缀。',
  },
  'heavy-tool-result': {
    title: '工具结果尾部较重',
    summary: '工具结果 Token 达到绝对阈值或占上下文的较大比例。',
  },
  'compaction-prefix-shift': {
    title: '压缩后缓存前缀发生变化',
    summary: '压缩记录之后的调用出现相对前一调用的低缓存命中。',
  },
  'model-provider-switch': {
    title: '模型/供应商切换或网关未上报缓存',
    summary: '检测到 Session 内切换，或调用缺少缓存上报字段。',
  },
};

/**
 * Declared apart to be checked against `ContextCategory`: a category added to `contextCategories`
 * needs a name here and in English.
 */
const chineseCategories: Readonly<Record<ContextCategory, string>> = {
  system: '系统',
  conversation: '对话',
  tools: '工具',
  reference: '引用',
  current: '当前输入',
  other: '其他',
};

/**
 * The nested keys are looked up by value elsewhere: `statuses` by the window's status, `rankings`
 * by the tab id and `blocks` by the key of a context part. Renaming one means renaming it there
 * too. Don't add `as const`: the strings would become literal types, and the English texts would
 * no longer fit.
 */
const chinese = {
  sessionContext: '单会话上下文',
  globalContext: '全局上下文',
  unknownProvider: '未知供应商',
  unknownModel: '未知模型',
  noModel: '未指定供应商 / 模型',
  cacheReported: '已上报缓存',
  cacheNotReported: '未回报缓存',
  scope: '上下文范围',
  global: '全局',
  session: '单会话',
  chooseSession: '选择透视会话',
  unnamedSession: '未命名会话',

  window: '上下文窗口',
  statuses: { full: '临界', high: '偏高', healthy: '健康', unknown: zhCn.common.unknown },
  unknown: '未知',
  windowAggregated: '跨模型聚合，不适用单一上下文窗口',
  windowMissing: '未获取到模型上下文窗口',
  // Takes a formatted percentage: '25%' gives `已使用 25%`.
  used: (share: string) => `已使用 ${share}`,
  // Begins with its own separator, since the hero appends it directly to `used` and drops it when
  // the room is unknown.
  roomFor: (count: string) => ` · 约还能容纳 ${count} 个请求`,
  promptCache: '提示词缓存',
  hits: (share: string) => `${share} 命中`,
  notReported: '未上报',
  // The order is cached first, then uncached; both are strings, so the compiler won't notice a
  // swap.
  cacheSplit: (read: string, uncached: string) => `${read} 来自缓存 · ${uncached} 新增（未命中）`,
  coverage: '缓存覆盖',
  // Requests that reported their cache, then all requests: '8' and '10' give `8 / 10 步`.
  steps: (reported: string, all: string) => `${reported} / ${all} 步`,
  uncachedInput: '未命中输入',
  written: (count: string) => `写入 ${count} Token`,
  writeNotReported: '未单独上报写入',

  composition: '上下文构成',
  compositionAndWindow: '上下文构成与窗口占用',
  // Chinese nouns have no plural, so counts go straight into the text, where the English versions
  // call `counted`.
  tokens: (count: string) => `${count} Token`,
  aggregatedNote: '跨模型聚合，不设窗口占用',
  unknownWindowNote: '窗口未知，仅展示构成',
  treemap: '上下文构成树状图',
  noComposition: '暂无上下文构成',
  kinds: { remaining: '可用容量', toolResult: '工具结果', conversation: '会话内容', other: '上下文' },
  // Stands for several small rounds in one entry: '4' and '2%' give `其余 4 轮 · 2%`.
  minorRounds: (count: string, share: string) => `其余 ${count} 轮 · ${share}`,
  remaining: '剩余窗口',
  onlyUsed: '只看已使用',
  onlyUsedLabel: '只看已使用上下文来源',
  categories: chineseCategories,
  blocks: {
    system: '系统提示词与技能',
    history: '历史对话消息',
    tools: '工具定义与结果',
    reference: '记忆与引用资产',
    currentUser: '当前用户输入',
  },
  systemPrompt: '系统提示词',
  toolSchema: '工具 Schema',
  otherTools: '其他工具',
  unknownTool: '未知工具',
  // Takes a raw number, unlike its neighbours. The legend's `ROUND_LABEL` matches this wording, so
  // `第 3 轮` is known as a round even when its key doesn't begin with `conversation`. Reword the
  // two together.
  round: (number: number) => `第 ${number} 轮`,

  trajectory: '会话缓存轨迹',
  // Three strings in a fixed order: calls shown, calls in all, hit rate. The English version must
  // keep it, as the caller is the same.
  trajectoryNote: (shown: string, all: string, rate: string) =>
    `展示最近 ${shown} / ${all} 次调用 · 命中 ${rate}`,
  trajectoryPlot: '缓存命中率轨迹',
  noTrajectory: '暂无足够缓存回执',
  diagnostics: '缓存诊断',
  causes: chineseCauses,
  notObserved: '未观察到',

  ranking: '排名内容',
  rankingKinds: '排名内容类型',
  rankings: { content: '上下文', tools: '工具', sessions: '会话' },
  noContentRanking: '暂无排名内容',
  noToolRanking: '暂无工具上下文排名',
  noSessionRanking: '暂无会话排名',

  recentCalls: '最近调用缓存明细',
  time: '时间',
  agentAndSession: '智能体 / 会话',
  providerAndModel: '供应商 / 模型',
  cacheHits: '缓存命中',
  hitRate: '命中率',
  totalTokens: '总 Token',
  noCalls: '暂无调用缓存明细',

  compaction: 'Session 上下文压缩与节省统计',
  openStrategy: '打开上下文策略',
  compactionCount: '压缩总次数',
  savedTokens: '累计节省 Token',
  byStrategy: '各策略触发分布',
  strategyShare: (strategy: string) => `${strategy}占比`,
  // '3' and '12K' give `3 次 · 省 12K`.
  strategyFigures: (count: string, saved: string) => `${count} 次 · 省 ${saved}`,
  noCompactions: '暂无压缩记录',
  audit: '最近压缩审计',
  noAudit: '暂无净节省压缩审计记录',
  saved: (count: string) => `省 ${count}`,
  strategies: {
    shake: '显著性树摇',
    'soft-compact': '软压缩',
    'semantic-compact': '语义压缩',
    handoff: '交接摘要',
    'snap-compact': '快照压缩',
    emergency: '紧急截断',
    'idle-compact': '闲时压缩',
    auto: '自动阶梯',
  },

  memory: 'EPS 长期记忆沉淀与召回度量',
  agentsWithMemory: (count: string) => `${count} 个智能体已沉淀记忆`,
  memories: '记忆总数',
  // The three kinds come in the order episodic, semantic, procedural, in both languages.
  memoryKinds: (episodic: string, semantic: string, procedural: string) =>
    `情景 ${episodic} · 语义 ${semantic} · 程序性 ${procedural}`,
  recalls: '累计召回次数',
  recalledMemories: (count: string) => `已召回记忆 ${count} 条`,
  recallCoverage: '召回覆盖率',
  recallCoverageHint: '被实际召回并注入上下文的记忆比例',
  neverRecalled: '未召回沉睡记忆',
  neverRecalledHint: '尚未在对话中被检索命中的记忆条目',
};

/**
 * Taken from the Chinese object, so a new text is added there first; the English one then fails to
 * compile until it has it too.
 */
export type ContextTexts = typeof chinese;

/**
 * The few texts that name parts of a context. Helpers such as `breakdownContextItems` ask for this
 * instead of all texts, which keeps them free of the rest of the screen.
 */
export type PartNames = Pick<
  ContextTexts,
  'blocks' | 'systemPrompt' | 'toolSchema' | 'otherTools' | 'unknownTool' | 'remaining' | 'round'
>;

/**
 * The annotation does two jobs: it reports missing or unknown keys, and it gives the arrow
 * functions below their parameter types, which is why they are written without any.
 */
const english: ContextTexts = {
  sessionContext: 'Context of one conversation',
  globalContext: 'Context of all conversations',
  unknownProvider: 'Unknown provider',
  unknownModel: 'Unknown model',
  noModel: 'No model yet',
  cacheReported: 'Cache reported',
  cacheNotReported: 'Cache not reported',
  scope: 'Scope',
  global: 'All',
  session: 'One conversation',
  chooseSession: 'Conversation',
  unnamedSession: 'Unnamed conversation',

  window: 'Context window',
  statuses: { full: 'Nearly full', high: 'Filling up', healthy: 'Healthy', unknown: enUs.common.unknown },
  unknown: 'unknown',
  windowAggregated: 'Several models, so no single window',
  windowMissing: 'The model’s window isn’t known',
  used: (share) => `${share} used`,
  // Keeps the leading separator of the Chinese text, because the hero joins both languages in the
  // same way.
  roomFor: (count) => ` · room for about ${counted(count, 'more request')}`,
  promptCache: 'Prompt cache',
  hits: (share) => `${share} hits`,
  notReported: 'Not reported',
  cacheSplit: (read, uncached) => `${read} from the cache · ${uncached} new`,
  coverage: 'Cache coverage',
  // Only the second number goes through `counted`, since the noun belongs to the total.
  steps: (reported, all) => `${reported} / ${counted(all, 'step')}`,
  uncachedInput: 'Uncached input',
  written: (count) => `${counted(count, 'token')} written`,
  writeNotReported: 'Writes not reported separately',

  composition: 'What fills the context',
  compositionAndWindow: 'What fills the context window',
  tokens: (count) => counted(count, 'token'),
  aggregatedNote: 'several models, so no single window',
  unknownWindowNote: 'window unknown, parts only',
  treemap: 'Parts of the context by size',
  noComposition: 'No context yet',
  kinds: { remaining: 'Free', toolResult: 'Tool result', conversation: 'Conversation', other: 'Context' },
  // The noun handed to `counted` is the whole phrase 'more round', so that its end can take the
  // plural.
  minorRounds: (count, share) => `${counted(count, 'more round')} · ${share}`,
  remaining: 'Free space',
  onlyUsed: 'Used only',
  onlyUsedLabel: 'Show only parts in use',
  categories: {
    system: 'System',
    conversation: 'Conversation',
    tools: 'Tools',
    reference: 'References',
    current: 'Current input',
    other: 'Other',
  },
  blocks: {
    system: 'System prompt and skills',
    history: 'Earlier messages',
    tools: 'Tool definitions and results',
    reference: 'Memories and references',
    currentUser: 'Current message',
  },
  systemPrompt: 'System prompt',
  toolSchema: 'Tool definitions',
  otherTools: 'Other tools',
  unknownTool: 'Unknown tool',
  // Doesn't match `ROUND_LABEL`, so with English labels the legend goes by the key prefix
  // `conversation`.
  round: (number) => `Round ${number}`,

  trajectory: 'Cache hits over time',
  // The noun follows `all`, not `shown`, as in 'Last 1 of' a larger number of calls.
  trajectoryNote: (shown, all, rate) => `Last ${shown} of ${counted(all, 'call')} · ${rate} hits`,
  trajectoryPlot: 'Cache hit rate by call',
  noTrajectory: 'Too few calls reported their cache',
  diagnostics: 'Why the cache missed',
  causes: {
    'idle-gap': {
      title: 'Idle for more than 5 minutes',
      summary: 'After a long pause, the next call found little in the cache.',
    },
    'small-input': {
      title: 'Less than 8,192 tokens in',
      summary: 'The input was small, and the provider reported no cache.',
    },
    'single-call-session': {
      title: 'Conversations with one call',
      summary: 'One call alone leaves nothing to reuse.',
    },
    'heavy-tool-result': {
      title: 'Heavy tool results',
      summary: 'Results are long, or take up much of the context.',
    },
    'compaction-prefix-shift': {
      title: 'Compaction changed the beginning',
      summary: 'After a compaction, the next call found little in the cache.',
    },
    'model-provider-switch': {
      title: 'Another model, or no report',
      summary: 'The conversation changed its model, or a call reported no cache.',
    },
  },
  notObserved: 'Not observed',

  ranking: 'Largest first',
  rankingKinds: 'What to rank',
  rankings: { content: 'Context', tools: 'Tools', sessions: 'Conversations' },
  noContentRanking: 'No context yet',
  noToolRanking: 'No tool has added context',
  noSessionRanking: 'No conversations',

  recentCalls: 'Cache use of the latest calls',
  time: 'Time',
  agentAndSession: 'Agent / conversation',
  providerAndModel: 'Model / provider',
  cacheHits: 'From the cache',
  hitRate: 'Hit rate',
  totalTokens: 'Tokens in all',
  noCalls: 'No calls',

  compaction: 'Context compaction',
  openStrategy: 'Compaction settings',
  compactionCount: 'Compactions',
  savedTokens: 'Tokens saved',
  byStrategy: 'By strategy',
  strategyShare: (strategy) => `Share of ${strategy}`,
  // '3' and '12K' give '3 × · 12K saved'; the sign stands for times and so needs no plural.
  strategyFigures: (count, saved) => `${count} × · ${saved} saved`,
  noCompactions: 'No compactions',
  audit: 'Latest compactions',
  noAudit: 'No compaction has saved tokens',
  saved: (count) => `${count} saved`,
  strategies: {
    shake: 'Salience shake',
    'soft-compact': 'Soft prune',
    'semantic-compact': 'Semantic selection',
    handoff: 'Goal handoff',
    'snap-compact': 'State snapshot',
    emergency: 'Emergency cut',
    'idle-compact': 'Idle compaction',
    auto: 'Automatic',
  },

  memory: 'Long-term memory',
  // The verb changes with the number as well, so both full phrases are given instead of a single
  // noun.
  agentsWithMemory: (count) => counted(count, 'agent has memories', 'agents have memories'),
  memories: 'Memories',
  memoryKinds: (episodic, semantic, procedural) =>
    `${episodic} episodic · ${semantic} semantic · ${procedural} procedural`,
  recalls: 'Recalls',
  // An irregular plural has to be passed as the third argument.
  recalledMemories: (count) => `${counted(count, 'memory', 'memories')} recalled`,
  recallCoverage: 'Recall coverage',
  recallCoverageHint: 'Memories that have been recalled into a context',
  neverRecalled: 'Never recalled',
  neverRecalledHint: 'Memories that no conversation has called for',
};

/**
 * Keyed by locale. The returned `useTexts` is renamed on the way out, so that imports tell which
 * screen's texts they get. As a hook it must be called inside a component; plain functions receive
 * the texts as an argument.
 */
export const { useTexts: useContextTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });
