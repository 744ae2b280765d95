/*
 * Keeps the words of both cards in Chinese and English and offers them in two ways: a hook for
 * components, and a plain getter for code outside rendering, such as the readers of looks and
 * emotions. Texts that need a number or a name are functions, so each language can set its own
 * word order and quotation marks.
 */
import { createScreenTexts } from '../../texts/screen_texts';

const chinese = {
  character: '角色表演卡',
  characterAbout:
    '角色表演卡，挂载演员并展示叙事动机、可切换的剧内造型 looks 与可点击的情绪调色盘（神态特写、试听、代表台词，缺失素材一键让助手补生成）',
  playedBy: '挂载演员：',
  looks: '造型切换',
  onlyLook: '默认造型',
  // Counts from 1: callers pass the index plus one.
  look: (number: number) => `造型 ${number}`,
  emotions: '情绪调色盘',
  emotion: (number: number) => `情绪 ${number}`,
  noExpression: '待生成神态特写',
  sample: '试听',
  generate: (emotion: string) => `生成「${emotion}」神态与试听`,
  generationAsked: '已准备补生成指令',
  fromCard: '来自回答中的卡片：',
  // Names the result in the notice after a request, whereas generate labels the button that starts
  // it.
  generated: (emotion: string) => `「${emotion}」神态与试听`,
  quote: (text: string) => `「${text}」`,

  actor: '演员素体卡',
  actorAbout:
    '演员素体卡，原地内联展示中性定妆母本、四视图转台、可播放的干声母本、精简身份锁定锚点与模型工程真值',
  master: '定妆主照 · 跨剧母本',
  face: '定妆母本',
  voice: '声线母本',
  voiceSample: '干声母本',
  turnaround: '转台与三维参考母本：',
};

/**
 * Typed by the Chinese texts, so a key that is missing or misspelt here does not compile, and the
 * parameters of the functions get their types from there.
 */
const english: typeof chinese = {
  character: 'Character',
  characterAbout:
    'A role with its actor, its motives, its looks and its emotions, each with a close-up and a line to listen to. The assistant can be asked for what is missing.',
  playedBy: 'Played by: ',
  looks: 'Looks',
  onlyLook: 'Look',
  look: (number) => `Look ${number}`,
  emotions: 'Emotions',
  emotion: (number) => `Emotion ${number}`,
  noExpression: 'No close-up yet',
  sample: 'sample',
  generate: (emotion) => `Make a close-up and a sample for “${emotion}”`,
  generationAsked: 'Request ready',
  fromCard: 'From a card in an answer:',
  generated: (emotion) => `A close-up and a sample for “${emotion}”`,
  quote: (text) => `“${text}”`,

  actor: 'Actor',
  actorAbout:
    'An actor as in every role: the face, four views all round, the voice to listen to, what identifies them, and what models need to know.',
  master: 'Master portrait · for every role',
  face: 'Master portrait',
  voice: 'Voice',
  voiceSample: 'Voice sample',
  turnaround: 'All-round views and 3D reference: ',
};

export const { getTexts: getCardTexts, useTexts: useCardTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});
