import type { CatalogModel } from '../../shared/api/model_records';

export interface Voice {
  id: string;
  label: string;
}

/** For models whose catalog tells no voices. */
const TTS_VOICE_CATALOG: Readonly<Record<string, readonly Voice[]>> = {
  'grok-voice-tts-1.0': [
    { id: 'eve', label: 'Eve · 灵动自然女声' },
    { id: 'ara', label: 'Ara · 温暖亲和女声' },
    { id: 'rex', label: 'Rex · 沉稳磁性男声' },
    { id: 'sal', label: 'Sal · 柔和叙事中性声' },
    { id: 'leo', label: 'Leo · 阳光清朗男声' },
    { id: 'sage', label: 'Sage · 知性冷静女声' },
    { id: 'ash', label: 'Ash · 低沉质感男声' },
    { id: 'coral', label: 'Coral · 明快元气女声' },
  ],
  'grok-tts': [
    { id: 'ara', label: 'Ara · 标准女声' },
    { id: 'rex', label: 'Rex · 标准男声' },
    { id: 'eve', label: 'Eve · 自然女声' },
    { id: 'sal', label: 'Sal · 柔和中性声' },
  ],
  'mimo-tts': [
    { id: 'chelsie', label: 'Chelsie · 清甜少女声' },
    { id: 'cherry', label: 'Cherry · 元气女声' },
    { id: 'serena', label: 'Serena · 温柔知性女声' },
    { id: 'ethan', label: 'Ethan · 阳光青年男声' },
  ],
  'tts-1': [
    { id: 'nova', label: 'Nova · 清脆元气女声' },
    { id: 'shimmer', label: 'Shimmer · 柔和空灵女声' },
    { id: 'alloy', label: 'Alloy · 中性平衡' },
    { id: 'coral', label: 'Coral · 温暖活力女声' },
    { id: 'sage', label: 'Sage · 从容知性女声' },
    { id: 'echo', label: 'Echo · 醇厚男声' },
    { id: 'onyx', label: 'Onyx · 深沉权威男声' },
    { id: 'ash', label: 'Ash · 表现力男声' },
    { id: 'ballad', label: 'Ballad · 抒情故事声' },
  ],
  'speech-02-hd': [
    { id: 'female-shaonv', label: '少女音色 · 清甜灵动' },
    { id: 'female-yujie', label: '御姐音色 · 成熟冷艳' },
    { id: 'female-chengshu', label: '成熟女声 · 温婉知性' },
    { id: 'male-qn-qingse', label: '青涩青年男声' },
    { id: 'male-qn-jingying', label: '精英青年男声' },
    { id: 'presenter_female', label: '知性女播音' },
    { id: 'presenter_male', label: '磁性男播音' },
  ],
  eleven: [
    { id: 'Rachel', label: 'Rachel · 清澈叙事女声' },
    { id: 'Bella', label: 'Bella · 柔和情感女声' },
    { id: 'Charlotte', label: 'Charlotte · 影视魅力女声' },
    { id: 'Adam', label: 'Adam · 深沉电影旁白男声' },
    { id: 'Josh', label: 'Josh · 低沉质感男声' },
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

const normalize = (text = '') => text.trim().toLowerCase();

function findVoiceFamily(modelId: string): string {
  if (Object.hasOwn(ALIASES, modelId)) return ALIASES[modelId] ?? '';
  if (Object.hasOwn(TTS_VOICE_CATALOG, modelId)) return modelId;
  if (modelId.includes('eleven')) return 'eleven';
  return /mimo|qwen/.test(modelId) ? 'mimo-tts' : '';
}

/** The voices that a model declares, else those that it is known for. */
export function listVoicesForModel(modelId: string, declared: CatalogModel['voices'] = []): readonly Voice[] {
  const voices = declared.flatMap(({ id, label, name }) => (id ? [{ id, label: label || name || id }] : []));
  return voices.length > 0 ? voices : (TTS_VOICE_CATALOG[findVoiceFamily(normalize(modelId))] ?? []);
}

export type VoiceInputMode = 'voice_id' | 'preset';

/** ElevenLabs takes ids of voices that only the account's owner knows. */
export const resolveVoiceInputMode = (wireProtocol?: string, officialProvider?: string): VoiceInputMode =>
  [wireProtocol, officialProvider].some((name) => normalize(name) === 'elevenlabs') ? 'voice_id' : 'preset';

export const isPresetVoiceAlias = (text: string): boolean => PRESET_VOICE_IDS.includes(normalize(text));

/** The key of what is wrong with a typed voice, if anything. */
export function validateVoiceId(mode: VoiceInputMode, text: string) {
  if (mode === 'preset') return null;
  if (text.trim() === '') return 'settings.space.audioVoiceIdRequired';
  return isPresetVoiceAlias(text) ? 'settings.space.audioVoiceIdInvalidAlias' : null;
}
