/*
 * Holds the wording of the schedule list and editor in Chinese and English, and registers both
 * under their locale. The Chinese object sets the shape that the English one must match, and a few
 * labels are borrowed from the general catalogs. Components read the texts through the hook, plain
 * functions such as describeSchedule through the getter.
 */
import { enUs } from '../../texts/en_us/catalog';
import { createScreenTexts } from '../../texts/screen_texts';
import { zhCn } from '../../texts/zh_cn/catalog';

/**
 * The keys of modes, fields, placeholders and faults are the schedule modes, as the editor looks
 * them up by the chosen mode.
 */
const chinese = {
  addTitle: '添加定时任务',
  editTitle: '编辑定时任务',
  hint: '设定执行周期和交给主理人的任务指令。',
  name: '任务名称',
  timezone: '时区',
  timing: '执行周期',
  modes: { daily: '每天固定时刻', interval: '固定间隔', cron: 'Cron 表达式' },
  fields: {
    daily: '每日执行时刻',
    interval: zhCn.triggers.intervalMinutesLabel,
    cron: zhCn.triggers.scheduleCron,
  },
  placeholders: {
    daily: '09:00',
    interval: '间隔分钟数（如 60）',
    cron: '分 时 日 月 周（如 0 9 * * 1-5）',
  },
  faults: {
    daily: '请填写时刻，如 09:00。',
    interval: '请填写整数分钟，至少为 1。',
    cron: 'Cron 表达式须为五段：分 时 日 月 周。如每周一 9:00 写作 0 9 * * 1。',
  },
  prompt: '定时任务指令',
  promptPlaceholder: '到点后交由主理人执行的任务指令（如：汇总今日进展并输出进度报告）',
  addFile: '@ 引用文件',
  addSkill: '# 引入技能',
  files: '引用文件候选',
  noFiles: '暂无匹配文件',
  skills: '引入技能候选',
  noSkills: '暂无匹配技能',
  enable: '启用定时任务',
  cancel: zhCn.common.cancel,
  save: '保存定时任务',
  saving: '正在保存…',
  // These three are named after the modes because describeSchedule calls the one that the
  // expression's mode selects.
  daily: (time: string) => `每天 ${time}`,
  interval: (minutes: string) => `每 ${minutes} 分钟`,
  // Also receives whole expressions without a known prefix, as those count as cron.
  cron: (expression: string) => `Cron ${expression}`,
};

/**
 * The type makes a missing or misspelt key a compile error.
 */
const english: Readonly<typeof chinese> = {
  addTitle: 'Add a scheduled task',
  editTitle: 'Edit scheduled task',
  hint: 'When it runs, and what the lead is told to do then.',
  name: 'Name',
  timezone: 'Time zone',
  timing: 'Runs',
  modes: { daily: 'Every day', interval: 'Repeatedly', cron: 'Cron' },
  fields: {
    daily: 'Time of day',
    interval: enUs.triggers.intervalMinutesLabel,
    cron: enUs.triggers.scheduleCron,
  },
  placeholders: {
    daily: '09:00',
    interval: 'Minutes, such as 60',
    cron: 'minute hour day month weekday, such as 0 9 * * 1-5',
  },
  faults: {
    daily: 'Enter a time, such as 09:00.',
    interval: 'Enter whole minutes, at least 1.',
    cron: 'Cron takes five parts: minute, hour, day, month and weekday. Mondays at 9:00 are 0 9 * * 1.',
  },
  prompt: 'Instruction',
  promptPlaceholder: 'What the lead does each time. For example: sum up today’s progress and write a report',
  addFile: '@ File',
  addSkill: '# Skill',
  files: 'Files',
  noFiles: 'No file matches',
  skills: 'Skills',
  noSkills: 'No skill matches',
  enable: 'Run this task',
  cancel: enUs.common.cancel,
  save: 'Save task',
  saving: 'Saving…',
  daily: (time) => `Every day at ${time}`,
  // The minutes come as text without their "m": "schedule:interval:1m" reads "Every minute", 15m
  // "Every 15 minutes".
  interval: (minutes) => (minutes === '1' ? 'Every minute' : `Every ${minutes} minutes`),
  cron: (expression) => `Cron ${expression}`,
};

export const { getTexts: getScheduleTexts, useTexts: useScheduleTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});
