import { ActorCard } from './actor_card';
import { CharacterCard } from './character_card';
import type { OpenUiDefinition } from './openui_element';
import { actorExample, characterExample } from './openui_examples';

const names = (text: string): readonly string[] => text.trim().split(/\s+/);

interface CatalogDefinition extends OpenUiDefinition {
  /** The name that models are taught. */
  snakeName: string;
  title: string;
  signature: string;
  example: string;
  isPrimaryPreset?: true;
}

/** Every component that a message can use, in the order of the catalog. */
export const openUiLibrary: readonly CatalogDefinition[] = [
  {
    name: 'CharacterCard',
    snakeName: 'character_card',
    title: '角色表演卡',
    description:
      '角色表演卡，挂载演员并展示叙事动机、可切换的剧内造型 looks 与可点击的情绪调色盘（神态特写、试听、代表台词，缺失素材一键让助手补生成）',
    signature:
      'character_card(name: string, role: string, actorRef?: string, looks?: string[][] /* [lookTitle, imageUri, wardrobeNote?] */, emotionPalette?: string[][] /* [emotionKey, emotionLabel, expressionImageUri, voiceAudioUri, sampleLine?, cueNote?] */, narrative?: string[][], tags?: string[])',
    example: characterExample,
    isPrimaryPreset: true,
    props: names(
      `name! role! actorRef looks emotionPalette narrative tags actingHabits performanceVoice bio specs children`,
    ),
    component: CharacterCard,
  },
  {
    name: 'ActorCard',
    snakeName: 'actor_card',
    title: '演员素体卡',
    description:
      '演员素体卡，原地内联展示中性定妆母本、四视图转台、可播放的干声母本、精简身份锁定锚点与模型工程真值',
    signature:
      'actor_card(name: string, baselineSummary: string, faceRef: string, turnaroundViews: string[][], voiceId: string, voiceSampleRef?: string, identityAnchors?: string[][], modelTruth?: string[][])',
    example: actorExample,

    props: names(
      `name! baselineSummary faceRef turnaroundViews voiceId voiceSampleRef identityAnchors modelTruth turnaroundRef title role avatar voice tags bio specs`,
    ),
    component: ActorCard,
  },
];

export interface OpenUIComponentEntry {
  id: string;
  name: string;
  title: string;
  type: 'openui';
  packageId: string;
  signature: string;
  description: string;
  example: string;
  isPrimaryPreset?: true;
}

const PACKAGE_ID = '@tessarin.core';

/** The library as the catalog of capabilities lists it. */
export const listOpenUIComponents = (): OpenUIComponentEntry[] =>
  openUiLibrary.map(({ snakeName, title, signature, description, example, isPrimaryPreset }) => ({
    id: `${PACKAGE_ID}:${snakeName}`,
    name: snakeName,
    title,
    type: 'openui',
    packageId: PACKAGE_ID,
    signature,
    description,
    example,
    ...(isPrimaryPreset && { isPrimaryPreset }),
  }));
