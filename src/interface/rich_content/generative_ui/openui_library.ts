/*
 * Lists the cards that markup can call and describes them for the catalog of capabilities.
 * `readOpenUiRoot` finds a definition by its name and binds arguments by `props`, while
 * `listOpenUIComponents` reads the texts, signature and example of the same definitions. Titles
 * and descriptions are looked up at each call, so a list that was made earlier keeps the language
 * it was made in.
 */
import { CORE_EXTENSION_ID } from '../../../shared/core_extension';
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import { ActorCard } from './actor_card';
import { getCardTexts } from './card_texts';
import { CharacterCard } from './character_card';
import type { OpenUiDefinition } from './openui_element';
import { actorExample, characterExample } from './openui_examples';

/**
 * Trimmed first, because a leading blank would give an empty first name and move every argument by
 * one place. `name! role!` becomes `['name!', 'role!']`.
 */
const names = (text: string): readonly string[] => text.trim().split(/\s+/);

interface CatalogDefinition extends OpenUiDefinition {
  /** The name that models are taught. */
  snakeName: string;
  /**
   * Each key stands for two card texts: `actor` is the title and `actorAbout` the description.
   */
  textKey: 'character' | 'actor';
  /**
   * Only shown, never parsed. Arguments are bound through `props`, so the parameters here must be
   * its first names, in the same order.
   */
  signature: string;
  example: BilingualText;
  /**
   * Absent where it doesn't hold, and the listed entry then has no such key either.
   */
  isPrimaryPreset?: true;
}

/** Every component that a message can use, in the order of the catalog. */
export const openUiLibrary: readonly CatalogDefinition[] = [
  {
    name: 'CharacterCard',
    snakeName: 'character_card',
    textKey: 'character',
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
    textKey: 'actor',
    signature:
      'actor_card(name: string, baselineSummary: string, faceRef: string, turnaroundViews: string[][], voiceId: string, voiceSampleRef?: string, identityAnchors?: string[][], modelTruth?: string[][])',
    example: actorExample,
    props: names(
      `name! baselineSummary faceRef turnaroundViews voiceId voiceSampleRef identityAnchors modelTruth turnaroundRef title role avatar voice tags bio specs`,
    ),
    component: ActorCard,
  },
];

interface OpenUIComponentEntry {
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

/** The library as the catalog of capabilities lists it, in the language of the moment. */
export const listOpenUIComponents = (): OpenUIComponentEntry[] =>
  openUiLibrary.map(({ snakeName, textKey, signature, example, isPrimaryPreset }) => ({
    id: `${CORE_EXTENSION_ID}:${snakeName}`,
    name: snakeName,
    title: getCardTexts()[textKey],
    type: 'openui',
    packageId: CORE_EXTENSION_ID,
    signature,
    description: getCardTexts()[`${textKey}About`],
    example: inLocale(example),
    ...(isPrimaryPreset && { isPrimaryPreset }),
  }));
