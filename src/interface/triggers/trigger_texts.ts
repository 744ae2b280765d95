/*
 * Holds the wording for schedules in Chinese and English, and turns the pair into the
 * `useTriggerTexts` hook. The Chinese object sets the shape: `TriggerTexts` is derived from it, so
 * an entry added there without an English counterpart doesn't compile.
 */
import { counted } from '../texts/counted';
import { createScreenTexts } from '../texts/screen_texts';

/** The texts that the catalogs don't hold. */
const chinese = {
  everyMinutes: (minutes: number) => `每 ${minutes} 分钟`,
  cron: (expression: string, zone: string) => `Cron: ${expression} (${zone})`,
  daily: (time: string, zone: string) => `每天 ${time} (${zone})`,
  notStarted: (time: string, reason: string) => `${time} 未能启动：${reason}`,
  channelCount: (count: number) => `${count} 个通道`,
  noGroups: '还没有项目组。请先创建一个，或选择系统助理。',
  noAssistantSessions: '系统助理暂无会话，请先和它开始一次对话。',
  targetFixed: '目标会话在创建后不可更改。',
};

export type TriggerTexts = typeof chinese;

const english: TriggerTexts = {
  // The singular drops the number: 1 gives “Every minute”, 45 gives “Every 45 minutes”. The
  // Chinese sentence needs no such split.
  everyMinutes: (minutes) => (minutes === 1 ? 'Every minute' : `Every ${minutes} minutes`),
  cron: (expression, zone) => `Cron: ${expression} (${zone})`,
  daily: (time, zone) => `Every day at ${time} (${zone})`,
  notStarted: (time, reason) => `Couldn’t start at ${time}: ${reason}`,
  channelCount: (count) => counted(count, 'channel'),
  noGroups: 'There are no project groups yet. Create one first, or choose the assistant.',
  noAssistantSessions: 'The assistant has no conversations yet. Start one first.',
  targetFixed: 'The target can’t be changed later.',
};

export const { useTexts: useTriggerTexts } = createScreenTexts<TriggerTexts>({
  'zh-CN': chinese,
  'en-US': english,
});
