/*
 * Keeps the words of the models screens in Chinese and English and hands them out through
 * createScreenTexts. The Chinese object sets the shape, and the English one has to match it, so a
 * key missing there fails to compile. Entries that depend on a number or on names are functions,
 * and a few take their words from the shared catalogs so that both places read the same.
 */
import { counted } from '../texts/counted';
import { enUs } from '../texts/en_us/catalog';
import { createScreenTexts } from '../texts/screen_texts';
import { zhCn } from '../texts/zh_cn/catalog';

/**
 * Both languages name this many models at most and give a number for longer lists.
 */
const MOST_NAMES = 3;

/** The words of the models card for which the catalogs have no key. */
const chinese = {
  incompleteModel: '模型身份不完整，未修改默认模型',
  chainName: (model: string) => `${model} 降级链`,
  chainCreated: '已创建模型组降级链',
  modelGroups: (count: number) => `模型组 (${count})`,
  groupCategory: '模型组',
  availableModels: (count: number) => `可用模型 (${count})`,
  searchDefaults: '搜索模型组或候选模型…',
  searchPrimary: '搜索首选模型…',
  searchMember: '搜索要添加的模型…',
  searchModels: zhCn.settings.space.modelSearchPlaceholder,
  noPrimary: '没有可选模型',
  noMember: '没有可添加的模型',
  availableHint: (count: number) =>
    count === 0
      ? '目前没有可用于此能力的模型。'
      : `当前可用 ${count} 个模型，可直接在上方「默认」直选；需要顺序降级时再新建模型组。`,
  browseModels: '浏览可用模型',
  // The number is the total, not the rest: five ids give three names and then 等 5 个模型. English
  // counts only those left over.
  notUsable: (modelIds: readonly string[]) =>
    `${modelIds.slice(0, MOST_NAMES).join('、')}${modelIds.length > MOST_NAMES ? ` 等 ${modelIds.length} 个模型` : ''}：`,
  unresolvedTitle: (count: number) => `待修复的存量模型组（${count}）`,
  unresolvedLine: (label: string, missing: string) => `${label} · 缺少${missing}，暂不可执行`,
  unresolvedHint: '这些条目不会被本次编辑删除；补齐协议后才会重新参与路由。',
  unknownInstance: '未知实例',
  unknownModel: '未知模型',
  missingIdentity: '实例或模型标识',
  missingProtocol: '线缆协议',
  moveUp: '上移',
  moveDown: '下移',
  remove: '移除',
  addMember: '添加模型到该组',
  thinking: '思考强度',
  thinkingPrefix: '思考',
  thinkingDefault: '思考: 默认',
  speed: '速度档位',
  speedPrefix: '速度',
  speedDefault: '速度: 默认',
  dialogHint: '浏览当前能力的候选模型：可设为默认主力或加入模型组降级链。',
  voices: (count: number, names: string) => `${count} 种音色: ${names}…`,
  provider: '供应商',
  model: '模型',
  voice: '音色',
  presetVoice: zhCn.settings.space.audioVoiceLabel,
  saveVoice: zhCn.settings.space.audioVoiceSaveBtn,
};

/**
 * Without "as const" the entries are plain strings, not literals, so a translation may differ in
 * its words but not in its keys or parameters.
 */
export type ModelsTexts = Readonly<typeof chinese>;

/**
 * The annotation also types the parameters, which is why none are typed below.
 */
const english: ModelsTexts = {
  incompleteModel: 'The model isn’t fully identified, so the default stays as it was',
  chainName: (model) => `${model} chain`,
  chainCreated: 'Fallback chain created',
  modelGroups: (count) => `Model groups (${count})`,
  groupCategory: 'Group',
  availableModels: (count) => `Available models (${count})`,
  searchDefaults: 'Search model groups and models…',
  searchPrimary: 'Search models…',
  searchMember: 'Search models to add…',
  searchModels: enUs.settings.space.modelSearchPlaceholder,
  noPrimary: 'No models to choose from',
  noMember: 'No models to add',
  // Zero has a sentence of its own. counted receives both forms because the verb changes along
  // with the noun.
  availableHint: (count) =>
    count === 0
      ? 'There is no model yet that can be used for this.'
      : `${counted(count, 'model is', 'models are')} available. Choose one as the default above, or create a group when others should take over.`,
  browseModels: 'Browse models',
  // Five ids a to e give "a, b, c and 2 more: ". The closing space is part of the text, as the
  // reason is meant to follow directly.
  notUsable: (modelIds) =>
    `${modelIds.slice(0, MOST_NAMES).join(', ')}${modelIds.length > MOST_NAMES ? ` and ${modelIds.length - MOST_NAMES} more` : ''}: `,
  unresolvedTitle: (count) => `Model groups that need repair (${count})`,
  unresolvedLine: (label, missing) => `${label} · ${missing} missing, can’t run`,
  unresolvedHint: 'Your changes won’t delete these. They take part again once they are complete.',
  unknownInstance: 'Unknown provider',
  unknownModel: 'unknown model',
  missingIdentity: 'provider or model',
  missingProtocol: 'wire protocol',
  moveUp: 'Move up',
  moveDown: 'Move down',
  remove: 'Remove',
  addMember: 'Add a model to this group',
  thinking: 'Thinking strength',
  thinkingPrefix: 'Thinking',
  thinkingDefault: 'Thinking: default',
  speed: 'Speed tier',
  speedPrefix: 'Speed',
  speedDefault: 'Speed: default',
  dialogHint: 'The models for this capability: make one the default or add it to a group’s fallback chain.',
  // names arrives already joined, and the ellipsis follows whatever the count.
  voices: (count, names) => `${counted(count, 'voice')}: ${names}…`,
  provider: 'Provider',
  model: 'Model',
  voice: 'Voice',
  presetVoice: enUs.settings.space.audioVoiceLabel,
  saveVoice: enUs.settings.space.audioVoiceSaveBtn,
};

/**
 * Components take the hook, as the group card does; the getter is for code that can't call hooks.
 */
export const { getTexts: getModelsTexts, useTexts: useModelsTexts } = createScreenTexts<ModelsTexts>({
  'zh-CN': chinese,
  'en-US': english,
});
