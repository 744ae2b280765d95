/*
 * Supplies the wording of the model lists in Chinese and English and names the model families.
 * Words that the general catalogs already hold are taken from there, so they can't drift apart;
 * the others are written out here. The Chinese table sets the shape that the English one must
 * match, and both go into one helper that yields a plain getter and a hook.
 */
import { counted } from '../texts/counted';
import { enUs } from '../texts/en_us/catalog';
import { createScreenTexts } from '../texts/screen_texts';
import { zhCn } from '../texts/zh_cn/catalog';
import type { ModelFamily } from './provider_brands';

/** The words of the model lists for which the catalogs have no key. */
const chinese = {
  primary: '主力',
  manageModels: '管理空间供应商与模型',
  allModels: '全部模型',
  modelGroups: zhCn.settings.space.modelScopeTabGroups,
  otherModels: '其他',
  search: zhCn.settings.space.modelSearchPlaceholder,
  noMatch: '没有匹配的模型',
  noModels: '还没有模型',
  noneSelected: '暂无已选模型',
  providers: '供应商选择',
  modelList: zhCn.settings.space.modelsListLabel,
  selectShown: '全选当前',
  deselectShown: '取消当前',
  selectAll: '全选',
  selectNone: '全不选',
  clearAll: '清空全部',
  onlySelected: '仅看已选',
  defaultPrimary: '默认主力',
  vision: zhCn.settings.space.capabilityVision,
  tools: zhCn.settings.space.capabilityTools,
  thinking: zhCn.settings.space.capabilityThinking,
  thinkingLevels: '思考档位: ',
  attachments: zhCn.settings.space.capabilityAttachments,
  unavailable: '不可用',
  // Counts go through functions because the word order differs by language; for 2 and 10 the
  // English one gives "2 of 10 selected".
  selectedOf: (selected: number, total: number) => `已选 ${selected} / 共 ${total}`,
  matches: (shown: number, selected: number) => `匹配 ${shown} 个（已选 ${selected}）`,
  modelCount: (count: number) => `${count} 个模型`,
};

/**
 * Derived from the Chinese table, so a new text must be added there and in English before the code
 * compiles.
 */
export type ModelTexts = Readonly<typeof chinese>;

const english: ModelTexts = {
  primary: 'primary',
  manageModels: 'Manage providers and models',
  allModels: 'All models',
  modelGroups: enUs.settings.space.modelScopeTabGroups,
  otherModels: 'Other',
  search: enUs.settings.space.modelSearchPlaceholder,
  noMatch: 'No matching models',
  noModels: 'No models yet',
  noneSelected: 'No models selected',
  providers: 'Providers',
  modelList: enUs.settings.space.modelsListLabel,
  selectShown: 'Select shown',
  deselectShown: 'Deselect shown',
  selectAll: 'Select all',
  selectNone: 'Select none',
  clearAll: 'Clear all',
  onlySelected: 'Selected only',
  defaultPrimary: 'Default',
  vision: enUs.settings.space.capabilityVision,
  tools: enUs.settings.space.capabilityTools,
  thinking: enUs.settings.space.capabilityThinking,
  thinkingLevels: 'Thinking levels: ',
  attachments: enUs.settings.space.capabilityAttachments,
  unavailable: 'Unavailable',
  selectedOf: (selected, total) => `${selected} of ${total} selected`,
  matches: (shown, selected) => `${shown} shown (${selected} selected)`,
  // English distinguishes singular and plural, so the number goes through `counted`; the Chinese
  // text takes it as it is.
  modelCount: (count) => counted(count, 'model'),
};

export const { getTexts: getModelTexts, useTexts: useModelTexts } = createScreenTexts<ModelTexts>({
  'zh-CN': chinese,
  'en-US': english,
});

/**
 * Brand names are the same in both languages. `Exclude` makes the compiler demand a name for each
 * further family.
 */
const familyNames: Readonly<Record<Exclude<ModelFamily, 'group' | 'other'>, string>> = {
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  google: 'Google',
  xai: 'xAI',
  deepseek: 'DeepSeek',
  minimax: 'MiniMax',
};

/**
 * The two families without a brand are handled first, which also narrows the type enough for the
 * lookup: "xai" gives "xAI", "other" the translated word.
 */
export function nameModelFamily(family: ModelFamily, { modelGroups, otherModels }: ModelTexts): string {
  if (family === 'group') return modelGroups;
  return family === 'other' ? otherModels : familyNames[family];
}
