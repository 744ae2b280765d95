/*
 * Holds the wording of the feedback screen in Chinese and English and hands it out by language.
 * The Chinese object sets the shape: the English one is checked against its type, so a text
 * present in one and absent from the other stops the build. Both go through createScreenTexts,
 * which gives a getter and a hook. feedbackStatusLabel works on whichever set the caller passes
 * and turns a raw status into a word.
 */
import { enUs } from '../../texts/en_us/catalog';
import { createScreenTexts } from '../../texts/screen_texts';
import { zhCn } from '../../texts/zh_cn/catalog';
import { type FeedbackStatus, feedbackStatusKey } from './feedback_items';

/**
 * The Record over FeedbackStatus makes a new status fail to compile until it has a word here. The
 * English set inherits the same demand through FeedbackTexts.
 */
const chineseStatuses: Readonly<Record<FeedbackStatus, string>> = {
  resolved: '已解决',
  failed: '提交失败',
  submitted: '已提交官方',
  proposed: '待迭代',
  other: '其他未闭环',
};

/**
 * Has no type annotation because FeedbackTexts is derived from it. Don't add "as const": the type
 * would then hold the Chinese literals themselves and reject the English strings. The texts for
 * all, copied and cancel come from the shared catalog and change with it.
 */
const chinese = {
  statuses: chineseStatuses,
  open: '未闭环反馈',
  openHint: '智能体通过 feedback / capability.propose 提交，已解决不再展示',
  proposed: '待本地迭代',
  proposedHint: '能力提案待本地迭代闭环的条目数',
  submitted: '已提交官方',
  submittedHint: '已上报官方、等待官方闭环的条目数',
  tools: '涉及工具 / 能力数',
  toolsHint: '被未闭环反馈关联的工具 / 能力',

  list: '智能体未闭环反馈与能力提案列表',
  historyHint: '默认隐藏已解决历史',
  composition: '未闭环状态构成',
  separator: '，',
  noStatuses: '暂无未闭环反馈可分布',
  searchPlaceholder: '搜索标题、工具、问题或错误码',
  search: '搜索反馈',
  statusFilter: '反馈状态过滤',
  all: zhCn.settings.space.usageFilterAll,
  tool: '关联工具',
  toolFilter: '关联工具筛选',
  allTools: '全部工具',
  showHistory: '查看同名已解决历史',
  // The count arrives as a string, so formatting the number for the language is left to the
  // caller.
  history: (count: string) => `查看已解决历史（${count}）`,
  noMatch: '没有符合筛选条件的反馈',
  onlyHistory: (count: string) => `暂无未闭环反馈（另有 ${count} 条已解决历史，可勾选上方开关查看）`,
  nothing: '暂无未闭环反馈（已解决的反馈不再展示）',

  sameTitle: '同名历史',
  sameTitleResolved: '同标题不同时间的已解决历史，与未闭环记录并列展示、不计入上方 KPI',
  sameTitleOther: '同标题不同时间的历史条目，与其它同名记录并列展示、不参与合并',
  details: '详情',
  collapse: '收起',
  problem: '问题详情',
  suggestion: '改进建议',
  resolution: (text: string) => `解决方案：${text}`,
  copy: '复制诊断',
  copied: zhCn.common.copied,
  // The reason is put in as it comes, so its language and length depend on the caller.
  copyFailed: (reason: string) => `复制失败：${reason}`,
  inspect: '查看工具记录',
  resolve: '标记已解决',
  resolutionLabel: '解决方案',
  resolutionPlaceholder: '填写解决方案：已修复、设计如此或替代做法…',
  confirm: '确认已解决',
  submitting: '提交中…',
  cancel: zhCn.common.cancel,
  resolutionMissing: '请先填写解决方案，再标记已解决',
  resolveUnavailable: '当前运行环境暂不支持标记已解决，请确认桌面桥接已启用',
  resolveFailed: (reason: string) => `标记失败：${reason}`,

  report: {
    heading: '反馈诊断：',
    id: '反馈 ID',
    tool: '关联工具',
    status: '状态',
    category: '分类',
    createdAt: '提交时间',
    codes: '错误码',
    colon: '：',
    listSeparator: '、',
    problem: '问题描述',
    suggestion: '改进建议',
    resolution: '解决方案',
  },
};

export type FeedbackTexts = typeof chinese;

const english: FeedbackTexts = {
  statuses: {
    resolved: 'Resolved',
    failed: 'Not sent',
    submitted: 'Sent to the makers',
    proposed: 'To be worked on',
    other: 'Other',
  },
  open: 'Open reports',
  openHint: 'From agents, about tools and missing capabilities',
  proposed: 'To be worked on',
  proposedHint: 'Proposals that wait for work here',
  submitted: 'Sent to the makers',
  submittedHint: 'Reports that wait for their answer',
  tools: 'Tools concerned',
  toolsHint: 'Tools and capabilities with open reports',

  list: 'Reports and proposals of agents',
  historyHint: 'Resolved ones are hidden',
  composition: 'Open reports by status',
  separator: ', ',
  noStatuses: 'No open reports',
  searchPlaceholder: 'Search titles, tools, problems or error codes',
  search: 'Search reports',
  statusFilter: 'Reports to show',
  all: enUs.settings.space.usageFilterAll,
  tool: 'Tool',
  toolFilter: 'Tool',
  allTools: 'All tools',
  showHistory: 'Show resolved reports',
  // The parameter needs no type of its own, since FeedbackTexts supplies it from the Chinese
  // function of the same name.
  history: (count) => `Show resolved (${count})`,
  noMatch: 'No reports match',
  onlyHistory: (count) => `No open reports. The switch above shows ${count} resolved ones.`,
  nothing: 'No open reports',

  sameTitle: 'Earlier one',
  sameTitleResolved: 'A resolved report with the same title; the figures above don’t count it',
  sameTitleOther: 'An earlier report with the same title, listed by itself',
  details: 'Details',
  collapse: 'Hide',
  problem: 'Problem',
  suggestion: 'Suggestion',
  resolution: (text) => `Resolution: ${text}`,
  copy: 'Copy report',
  copied: enUs.common.copied,
  copyFailed: (reason) => `Couldn’t copy: ${reason}`,
  inspect: 'Show calls',
  resolve: 'Mark as resolved',
  resolutionLabel: 'Resolution',
  resolutionPlaceholder: 'How was it resolved: fixed, as designed, or another way to do it?',
  confirm: 'Mark as resolved',
  submitting: 'Saving…',
  cancel: enUs.common.cancel,
  resolutionMissing: 'Write down how it was resolved first',
  resolveUnavailable: 'Reports can’t be resolved here: the application’s host isn’t available',
  resolveFailed: (reason) => `Couldn’t mark it as resolved: ${reason}`,

  report: {
    heading: 'Report: ',
    id: 'ID',
    tool: 'Tool',
    status: 'Status',
    category: 'Category',
    createdAt: 'Reported',
    codes: 'Error codes',
    colon: ': ',
    listSeparator: ', ',
    problem: 'Problem',
    suggestion: 'Suggestion',
    resolution: 'Resolution',
  },
};

/**
 * The two results are renamed here so that imports say which screen they serve. useFeedbackTexts
 * is a hook and may be called only from components and other hooks; code outside React takes
 * getFeedbackTexts.
 */
export const { getTexts: getFeedbackTexts, useTexts: useFeedbackTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});

/** A status without a word of ours is shown as it is. */
export function feedbackStatusLabel(texts: FeedbackTexts, status = ''): string {
  const key = feedbackStatusKey(status);
  // For the key other the raw text says more than the general word: " parked ", if it maps to
  // other, reads "parked", and a blank or absent status reads as a dash. The word in
  // statuses.other is thus not used here, but the chart needs it to name the whole group.
  return key === 'other' ? status.trim() || '—' : texts.statuses[key];
}
