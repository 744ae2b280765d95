/*
 * Finds the voices to offer for a speech model and checks a voice that was typed by hand. Voices
 * declared by the catalog win; otherwise the model id is normalized, mapped to a family and looked
 * up in a built-in table, with labels in the language of the window. Apart from that, the protocol
 * or provider decides whether a voice is entered as an id, and only then does the check object to
 * anything.
 */
import type { CatalogModel } from '../../shared/api/model_records';
import { appLocale } from '../texts/active_locale';

export interface Voice {
  id: string;
  label: string;
}

/**
 * Both labels are kept, and one is chosen when the voices are listed.
 */
type KnownVoice = readonly [id: string, chinese: string, english: string];

/** For models whose catalog tells no voices. */
const TTS_VOICE_CATALOG: Readonly<Record<string, readonly KnownVoice[]>> = {
  'grok-voice-tts-1.0': [
    ['eve', 'Eve · 灵动自然女声', 'Eve · lively, natural woman'],
    ['ara', 'Ara · 温暖亲和女声', 'Ara · warm, friendly woman'],
    ['rex', 'Rex · 沉稳磁性男声', 'Rex · calm, deep man'],
    ['sal', 'Sal · 柔和叙事中性声', 'Sal · soft, narrating, neutral'],
    ['leo', 'Leo · 阳光清朗男声', 'Leo · bright, clear man'],
    ['sage', 'Sage · 知性冷静女声', 'Sage · thoughtful, calm woman'],
    ['ash', 'Ash · 低沉质感男声', 'Ash · low, textured man'],
    ['coral', 'Coral · 明快元气女声', 'Coral · cheerful woman'],
  ],
  'grok-tts': [
    ['ara', 'Ara · 标准女声', 'Ara · standard woman'],
    ['rex', 'Rex · 标准男声', 'Rex · standard man'],
    ['eve', 'Eve · 自然女声', 'Eve · natural woman'],
    ['sal', 'Sal · 柔和中性声', 'Sal · soft, neutral'],
  ],
  'mimo-tts': [
    ['chelsie', 'Chelsie · 清甜少女声', 'Chelsie · sweet young woman'],
    ['cherry', 'Cherry · 元气女声', 'Cherry · lively woman'],
    ['serena', 'Serena · 温柔知性女声', 'Serena · gentle, thoughtful woman'],
    ['ethan', 'Ethan · 阳光青年男声', 'Ethan · bright young man'],
  ],
  'tts-1': [
    ['nova', 'Nova · 清脆元气女声', 'Nova · crisp, lively woman'],
    ['shimmer', 'Shimmer · 柔和空灵女声', 'Shimmer · soft, airy woman'],
    ['alloy', 'Alloy · 中性平衡', 'Alloy · neutral, balanced'],
    ['coral', 'Coral · 温暖活力女声', 'Coral · warm, lively woman'],
    ['sage', 'Sage · 从容知性女声', 'Sage · composed woman'],
    ['echo', 'Echo · 醇厚男声', 'Echo · mellow man'],
    ['onyx', 'Onyx · 深沉权威男声', 'Onyx · deep, commanding man'],
    ['ash', 'Ash · 表现力男声', 'Ash · expressive man'],
    ['ballad', 'Ballad · 抒情故事声', 'Ballad · lyrical storyteller'],
  ],
  'speech-02-hd': [
    ['female-shaonv', '少女音色 · 清甜灵动', 'Girl · sweet, lively'],
    ['female-yujie', '御姐音色 · 成熟冷艳', 'Woman · mature, cool'],
    ['female-chengshu', '成熟女声 · 温婉知性', 'Woman · mature, gentle'],
    ['male-qn-qingse', '青涩青年男声', 'Young man · shy'],
    ['male-qn-jingying', '精英青年男声', 'Young man · confident'],
    ['presenter_female', '知性女播音', 'Presenter · thoughtful woman'],
    ['presenter_male', '磁性男播音', 'Presenter · deep-voiced man'],
  ],
  eleven: [
    ['Rachel', 'Rachel · 清澈叙事女声', 'Rachel · clear, narrating woman'],
    ['Bella', 'Bella · 柔和情感女声', 'Bella · soft, emotional woman'],
    ['Charlotte', 'Charlotte · 影视魅力女声', 'Charlotte · charming screen woman'],
    ['Adam', 'Adam · 深沉电影旁白男声', 'Adam · deep film narrator'],
    ['Josh', 'Josh · 低沉质感男声', 'Josh · low, textured man'],
  ],
};

/** Models that speak with the voices of another one. */
const ALIASES: Readonly<Record<string, string>> = {
  'xiaomi/mimo-v2.5-asr': 'mimo-tts',
  'tts-1-hd': 'tts-1',
  'gpt-4o-mini-tts': 'tts-1',
  'speech-02-turbo': 'speech-02-hd',
  'speech-01': 'speech-02-hd',
};

/** Names of voices that are no ElevenLabs voice ids. */
const PRESET_VOICE_IDS: readonly string[] = [
  'default',
  'male',
  'female',
  'narrator',
  'assistant',
  'male-qn-qingse',
  'female-shaonv',
  'presenter_male',
  'presenter_female',
  'audiobook_male_1',
  'audiobook_female_1',
  'male-qn-jingying',
  'female-yujie',
  'female-chengshu',
];

/**
 * A missing text becomes '', so optional names can be compared without a check beforehand.
 */
const normalize = (text = '') => text.trim().toLowerCase();

/**
 * Expects a normalized id, as the keys are lower case. Exact names go before parts of names:
 * 'tts-1-hd' becomes 'tts-1' by alias, 'grok-tts' is its own family, and 'eleven_v3' is caught by
 * the part 'eleven'. The result is '' when nothing fits.
 */
function findVoiceFamily(modelId: string): string {
  // hasOwn keeps an id such as 'constructor' from hitting a member that each object inherits.
  if (Object.hasOwn(ALIASES, modelId)) return ALIASES[modelId] ?? '';
  if (Object.hasOwn(TTS_VOICE_CATALOG, modelId)) return modelId;
  if (modelId.includes('eleven')) return 'eleven';
  return /mimo|qwen/.test(modelId) ? 'mimo-tts' : '';
}

/** The voices that a model declares, else those that it is known for. */
export function listVoicesForModel(modelId: string, declared: CatalogModel['voices'] = []): readonly Voice[] {
  // A voice without an id can't be chosen and is dropped. An empty label falls back to the name,
  // then to the id.
  const voices = declared.flatMap(({ id, label, name }) => (id ? [{ id, label: label || name || id }] : []));
  // If none of the declared voices has an id, the table is used as if nothing had been declared.
  if (voices.length > 0) return voices;
  // The locale is read at the time of the call, so labels already listed stay in the old language
  // after a switch.
  const isEnglish = appLocale.get() === 'en-US';
  // A model of no known family gets an empty list, not an error.
  return (TTS_VOICE_CATALOG[findVoiceFamily(normalize(modelId))] ?? []).map(([id, chinese, english]) => ({
    id,
    label: isEnglish ? english : chinese,
  }));
}

type VoiceInputMode = 'voice_id' | 'preset';

/** ElevenLabs takes ids of voices that only the account's owner knows. */
export const resolveVoiceInputMode = (wireProtocol?: string, officialProvider?: string): VoiceInputMode =>
  [wireProtocol, officialProvider].some((name) => normalize(name) === 'elevenlabs') ? 'voice_id' : 'preset';

/**
 * Case and outer spaces don't matter: ' Male ' counts as 'male'. New entries in the list therefore
 * have to be lower case.
 */
const isPresetVoiceAlias = (text: string): boolean => PRESET_VOICE_IDS.includes(normalize(text));

/** The key of what is wrong with a typed voice, if anything. */
export function validateVoiceId(mode: VoiceInputMode, text: string) {
  // Null means that there is no objection; in preset mode that holds even for an empty text.
  if (mode === 'preset') return null;
  if (text.trim() === '') return 'settings.space.audioVoiceIdRequired';
  // In this mode a name like 'narrator' is refused, since an account's own voice id is wanted.
  return isPresetVoiceAlias(text) ? 'settings.space.audioVoiceIdInvalidAlias' : null;
}
