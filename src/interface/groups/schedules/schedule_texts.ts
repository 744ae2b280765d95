import { createScreenTexts } from '../../texts/screen_texts';

const chinese = {
  addTitle: '添加定时任务',
  editTitle: '编辑定时任务',
  hint: '设定执行周期和交给主理人的任务指令。',
  name: '任务名称',
  timezone: '时区',
  timing: '执行周期',
  modes: { daily: '每天固定时刻', interval: '固定间隔', cron: 'Cron 表达式' },
  fields: { daily: '每日执行时刻', interval: '间隔分钟数', cron: 'Cron 表达式' },
  placeholders: {
    daily: '09:00',
    interval: '间隔分钟数（如 60）',
    cron: '分 时 日 月 周（如 0 9 * * 1-5）',
  },
  prompt: '定时任务指令',
  promptPlaceholder: '到点后交由主理人执行的任务指令（如：汇总今日进展并输出进度报告）',
  addFile: '@ 引用文件',
  addSkill: '# 引入技能',
  enable: '启用定时任务',
  cancel: '取消',
  save: '保存定时任务',
  saving: '正在保存…',
  daily: (time: string) => `每天 ${time}`,
  interval: (minutes: string) => `每 ${minutes} 分钟`,
  cron: (expression: string) => `Cron ${expression}`,
};

const english: Readonly<typeof chinese> = {
  addTitle: 'Add a scheduled task',
  editTitle: 'Edit scheduled task',
  hint: 'When it runs, and what the lead is told to do then.',
  name: 'Name',
  timezone: 'Time zone',
  timing: 'Runs',
  modes: { daily: 'Every day', interval: 'Repeatedly', cron: 'Cron' },
  fields: { daily: 'Time of day', interval: 'Minutes between runs', cron: 'Cron expression' },
  placeholders: {
    daily: '09:00',
    interval: 'Minutes, such as 60',
    cron: 'minute hour day month weekday, such as 0 9 * * 1-5',
  },
  prompt: 'Instruction',
  promptPlaceholder: 'What the lead does each time. For example: sum up today’s progress and write a report',
  addFile: '@ File',
  addSkill: '# Skill',
  enable: 'Run this task',
  cancel: 'Cancel',
  save: 'Save task',
  saving: 'Saving…',
  daily: (time) => `Every day at ${time}`,
  interval: (minutes) => (minutes === '1' ? 'Every minute' : `Every ${minutes} minutes`),
  cron: (expression) => `Cron ${expression}`,
};

export const { getTexts: getScheduleTexts, useTexts: useScheduleTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});
