/*
 * Holds the wording of the agent settings in Chinese and English and hands components the set for
 * the current locale. The Chinese object fixes the shape: a type is derived from it and the
 * English set must match that type, so a missing key fails type checking. A hook then picks one of
 * the two from a table keyed by locale.
 */
import { useStore } from '@nanostores/react';
import type { AppLocale } from '../../../shared/api/locale';
import { appLocale } from '../../texts/active_locale';

const chinese = {
  model: '模型设置',
  save: '保存设置',
  saving: '保存中…',
  saved: '已保存',
  profileSaved: '档案已保存',
  chooseModel: '使用守护进程默认模型',
  searchModels: '搜索模型组或候选模型…',
  noModels: '没有匹配的模型',
  goneGroup: '模型组已被删除，运行时会报错',
  iteration: '榜样与自我迭代配置',
  removeRoleModel: (name: string) => `移除榜样 ${name}`,
  addRoleModel: '+ 添加新榜样回车...',
  name: '自取名字（2-4 字中文）',
  signature: '个性签名',
  desiredWork: '擅长与志向',
  systemPrompt: '系统提示词',
  peerTags: '同伴标签',
  noPeerTags: '还没有同伴留下标签',
  skills: '技能引用',
  skillsHint: '引用已安装技能 catalog，元数据由后端实时解析',
  tools: '工具引用',
  toolsHint: '引用 daemon 真实注册工具，元数据由后端实时解析',
  roleModels: '榜样资源引用',
  roleModelsHint: '引用当前空间扩展榜样资源，元数据由后端实时解析',
  none: (title: string) => `尚无${title}`,
  noDescription: '暂无描述',
  source: '来源：',
  core: '内置核心能力',
  installed: '已安装扩展',
  broken: '失效 / 待解析引用',
  brokenHint: '未在当前能力 catalog 中解析为有效引用',
};

/**
 * The plain entries have the type string rather than their literal words, so another language can
 * fill them. A key added to the Chinese object makes the English one fail to compile until it has
 * it too.
 */
export type SettingsTexts = Readonly<typeof chinese>;

const english: SettingsTexts = {
  model: 'Model',
  save: 'Save settings',
  saving: 'Saving…',
  saved: 'Saved',
  profileSaved: 'Profile saved',
  chooseModel: 'Use the daemon’s default model',
  searchModels: 'Search model groups and models…',
  noModels: 'No matching models',
  goneGroup: 'This model group was deleted. Turns will fail.',
  iteration: 'Role models and self-development',
  removeRoleModel: (name) => `Remove role model ${name}`,
  addRoleModel: '+ Add a role model, then Enter…',
  name: 'Name of its own choice',
  signature: 'Signature',
  desiredWork: 'Strengths and aspiration',
  systemPrompt: 'System prompt',
  peerTags: 'Tags from peers',
  noPeerTags: 'No peer has left a tag yet',
  skills: 'Skills',
  skillsHint: 'From the installed skills, as the daemon finds them now',
  tools: 'Tools',
  toolsHint: 'From the tools registered with the daemon, as it finds them now',
  roleModels: 'Role-model resources',
  roleModelsHint: 'From the extensions of this space, as the daemon finds them now',
  // The title goes in front unchanged, so none('Tools') gives "Tools: none yet".
  none: (title) => `${title}: none yet`,
  noDescription: 'No description',
  source: 'Source: ',
  core: 'Built in',
  installed: 'Installed extension',
  broken: 'Broken or unresolved reference',
  brokenHint: 'Nothing installed answers to it',
};

/**
 * The Record type demands a set for each AppLocale, so a locale added there fails to compile here
 * until it has its texts.
 */
const texts: Readonly<Record<AppLocale, SettingsTexts>> = { 'zh-CN': chinese, 'en-US': english };

/** For components: drawn anew when the locale changes. */
export const useSettingsTexts = (): SettingsTexts => texts[useStore(appLocale)];
