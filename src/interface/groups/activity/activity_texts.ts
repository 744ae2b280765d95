/*
 * Holds the words of the activity panels in Chinese and English and makes the hook that components
 * read them with. Words that other screens use too come from the shared catalogs, so they change
 * there and not here.
 */
import { enUs } from '../../texts/en_us/catalog';
import { createScreenTexts } from '../../texts/screen_texts';
import { zhCn } from '../../texts/zh_cn/catalog';

const chinese = {
  history: '执行历史',
  enable: '启用',
  enableLabel: '启用定时任务',
  runNow: '立即执行',
  starting: '正在触发…',
  edit: zhCn.common.edit,
  removeSchedule: '删除定时任务',
  removeConnector: '删除连接器',
  nextRun: '下次执行',
  noNextRun: '暂无安排',
  lastRun: '上次执行',
  prompt: '任务指令',
  refresh: zhCn.work.connectorActivity.refresh,
  loading: '正在加载…',
  byHand: '手动触发',
  byTimer: '定时触发',
  // Takes the number as text, so the caller decides how it is formatted.
  duration: (milliseconds: string) => `耗时 ${milliseconds} 毫秒`,
  openTrace: '查看执行详情',
  noRuns: '暂无执行记录',
  runStates: { running: '执行中', succeeded: '成功', failed: zhCn.work.run.failed, skipped: '已跳过' },
};

/**
 * Typed after the Chinese texts, so a key added there and forgotten here fails the type check. The
 * keys of runStates have to match the status values that are looked up in it.
 */
const english: Readonly<typeof chinese> = {
  history: 'Runs',
  enable: 'On',
  enableLabel: 'Run this task',
  runNow: 'Run now',
  starting: 'Starting…',
  edit: enUs.common.edit,
  removeSchedule: 'Delete task',
  removeConnector: 'Delete connector',
  nextRun: 'Next run',
  noNextRun: 'Not planned',
  lastRun: 'Last run',
  prompt: 'Instruction',
  refresh: enUs.work.connectorActivity.refresh,
  loading: 'Loading…',
  byHand: 'Started by hand',
  byTimer: 'Scheduled',
  duration: (milliseconds) => `Took ${milliseconds} ms`,
  openTrace: 'Show what was done',
  noRuns: 'No runs yet',
  runStates: { running: 'Running', succeeded: 'Succeeded', failed: enUs.work.run.failed, skipped: 'Skipped' },
};

export const { useTexts: useActivityTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });
