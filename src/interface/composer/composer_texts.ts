/*
 * Keeps the composer's wording in two tables, Chinese and English, and hands out the one that
 * matches the active app locale. The Chinese table decides which keys exist, and a type derived
 * from it holds the English table to the same keys. Plain code asks for the table at the moment it
 * needs a text, while components subscribe to the locale through the hook.
 */
import { useStore } from '@nanostores/react';
import type { AppLocale } from '../../shared/api/locale';
import { appLocale } from '../texts/active_locale';

/** The composer's own words, for which the catalogs have no key. */
const chinese = {
  file: '文件',
  command: '指令',
  previewImage: '预览图片',
  removeImage: '删除图片',
  attachmentDetails: '附件详情与预览',
  readingPreview: '正在读取预览…',
  noPreview: '仅引用，无预览内容。',
  noCommands: '未找到匹配的指令',
  skills: '引入技能',
  noSkills: '未找到匹配的技能',
  typeSlash: '输入 / 执行快捷指令',
  typeAt: '输入 @ 引用文件',
  typeHash: '输入 # 引入技能',
  clearLabel: '清空上下文 / 新建对话',
  clearDescription: '清空当前会话上下文或开启新对话',
  compactLabel: '压缩会话上下文',
  compactDescription: '立即压缩当前会话工作记忆，释放上下文窗口并保持高缓存命中',
  yoloLabel: '切换自动执行模式',
  yoloOn: '当前：已开启 · 一键切换免确认自动执行',
  yoloOff: '当前：已关闭 · 一键切换免确认自动执行',
  steerLabel: '切换为引导插话模式',
  steerDescription: '在途生成期间按引导插话模式发送',
  queueLabel: '切换为排队发送模式',
  queueDescription: '将消息加入队列尾端按序执行',
  fileLabel: '引用工作区文件',
  fileDescription: '输入 @ 检索并引用项目文件',
  skillLabel: '引入领域技能',
  skillDescription: '输入 # 检索并引入已安装技能',
  transcribing: '转写中…',
  clearFailed: '清空上下文失败',
};

/**
 * The keys come from the Chinese table, so a text is added there first. Type checking then fails
 * until the English table has the key too.
 */
export type ComposerTexts = Readonly<Record<keyof typeof chinese, string>>;

/**
 * A key that the Chinese table lacks is refused here as well, so the two tables can't drift apart.
 */
const english: ComposerTexts = {
  file: 'File',
  command: 'Command',
  previewImage: 'Preview image',
  removeImage: 'Remove image',
  attachmentDetails: 'Attachment details and preview',
  readingPreview: 'Reading preview…',
  noPreview: 'Attached as a reference. No preview.',
  noCommands: 'No matching commands',
  skills: 'Use a skill',
  noSkills: 'No matching skills',
  typeSlash: 'Type / to run a command',
  typeAt: 'Type @ to reference a file',
  typeHash: 'Type # to use a skill',
  clearLabel: 'Clear context / new conversation',
  clearDescription: 'Clear this session’s context or start a new conversation',
  compactLabel: 'Compact context',
  compactDescription: 'Compact this session’s working memory now to free its context window',
  yoloLabel: 'Toggle auto-execution',
  yoloOn: 'Now on · run tools without asking',
  yoloOff: 'Now off · run tools without asking',
  steerLabel: 'Switch to steering',
  steerDescription: 'While a turn runs, what you send steers it',
  queueLabel: 'Switch to queueing',
  queueDescription: 'What you send waits at the end of the queue',
  fileLabel: 'Reference a workspace file',
  fileDescription: 'Type @ to find and reference project files',
  skillLabel: 'Use a skill',
  skillDescription: 'Type # to find and use installed skills',
  transcribing: 'Transcribing…',
  clearFailed: 'Failed to clear context',
};

/**
 * The record covers the whole locale type, so a locale added to that type fails type checking
 * until it gets a table here.
 */
const texts: Readonly<Record<AppLocale, ComposerTexts>> = { 'zh-CN': chinese, 'en-US': english };

/**
 * Reads the locale at the time of the call and does not subscribe. Call it when the text is
 * needed, not once at module load, or the words stay in the old language after a switch.
 */
export const getComposerTexts = (): ComposerTexts => texts[appLocale.get()];

/** For components: drawn anew when the locale changes. */
export const useComposerTexts = (): ComposerTexts => texts[useStore(appLocale)];
