/*
 * Holds one sample call for each of two cards, in Chinese and in English, written in the markup
 * that `parseOpenUi` reads. The addresses of pictures and sounds are filled in by `artifact` when
 * the module loads, so the finished texts hold whole addresses. `openUiLibrary` takes each sample
 * into its definition, from where the catalog lists it in the user's language.
 */
import type { BilingualText } from '../../texts/bilingual_text';

const artifact = (number: number, file: string) => `task://task-1767052800000-${number}/artifacts/0/${file}`;

/**
 * Arguments are bound by position, so these seven must follow the first seven names in the `props`
 * of `CharacterCard`, from `name` to `tags`. The third is the actor's name as `actorExample`
 * writes it. A straight double quote inside a text would end it, unless a backslash stands before
 * it.
 */
export const characterExample: BilingualText = {
  zh: `root = character_card(
  "沈知微 (Shen Zhiwei)",
  "外冷内热的法医，习惯用玩笑挡住真心话",
  "林夏 · ACT-001",
  [["工作服", "${artifact(1, 'work.png')}", "白大褂，袖口卷到手肘"], ["便装", "${artifact(2, 'casual.png')}", "深色风衣"]],
  [["neutral", "平静", "${artifact(3, 'neutral.png')}", "${artifact(4, 'neutral.mp3')}", "先看证据，再听故事。", "语速平稳，目光不躲"], ["happy", "喜悦", "${artifact(5, 'happy.png')}", "${artifact(6, 'happy.mp3')}", "原来你也会认错。", "笑意只到眼角"], ["sad", "悲伤", "${artifact(7, 'sad.png')}", "${artifact(8, 'sad.mp3')}", "她没等到我。", "句尾放轻"], ["angry", "愤怒", "", "", "把手从证物上拿开。", "压低声音，不喊"]],
  [["动机", "查清师父的旧案"], ["弱点", "不肯求助"], ["转折", "发现证据来自亲人"]],
  ["法医", "慢热", "左利手"]
)`,
  en: `root = character_card(
  "Shen Zhiwei",
  "A forensic doctor, cool outside and warm within, who hides what she means behind jokes",
  "Lin Xia · ACT-001",
  [["At work", "${artifact(1, 'work.png')}", "A white coat with the sleeves rolled up"], ["Off duty", "${artifact(2, 'casual.png')}", "A dark trench coat"]],
  [["neutral", "Calm", "${artifact(3, 'neutral.png')}", "${artifact(4, 'neutral.mp3')}", "Evidence first, stories later.", "An even pace and a steady look"], ["happy", "Happy", "${artifact(5, 'happy.png')}", "${artifact(6, 'happy.mp3')}", "So you can admit a mistake.", "The smile stays in the eyes"], ["sad", "Sad", "${artifact(7, 'sad.png')}", "${artifact(8, 'sad.mp3')}", "She didn’t wait for me.", "The end of the line fades"], ["angry", "Angry", "", "", "Take your hands off the evidence.", "A low voice, no shouting"]],
  [["Motive", "To solve her teacher’s old case"], ["Weakness", "Never asks for help"], ["Turning point", "The evidence comes from her own family"]],
  ["Forensic doctor", "Slow to warm up", "Left-handed"]
)`,
};

/**
 * The eight arguments follow the first eight names in the `props` of `ActorCard`, from `name` to
 * `modelTruth`. The views and the last two arguments are lists of pairs, each with its label
 * first.
 */
export const actorExample: BilingualText = {
  zh: `root = actor_card(
  "林夏 · ACT-001",
  "二十七岁，清瘦，五官柔和而眼神坚定",
  "${artifact(11, 'face.png')}",
  [["0° 正面", "${artifact(12, 'front.png')}"], ["45° 侧前", "${artifact(13, 'three-quarter.png')}"], ["90° 侧面", "${artifact(14, 'profile.png')}"], ["180° 背面", "${artifact(15, 'back.png')}"]],
  "speech-1 · 清泉",
  "${artifact(16, 'voice.mp3')}",
  [["脸型", "鹅蛋脸，下颌线清晰"], ["标记", "右眉尾有一颗小痣"], ["身高", "168 厘米"]],
  [["图像模型", "portrait-2"], ["种子", "40213"], ["参考强度", "0.72"]]
)`,
  en: `root = actor_card(
  "Lin Xia · ACT-001",
  "Twenty-seven, slim, with soft features and a determined look",
  "${artifact(11, 'face.png')}",
  [["0° front", "${artifact(12, 'front.png')}"], ["45° three-quarter", "${artifact(13, 'three-quarter.png')}"], ["90° profile", "${artifact(14, 'profile.png')}"], ["180° back", "${artifact(15, 'back.png')}"]],
  "speech-1 · Clear spring",
  "${artifact(16, 'voice.mp3')}",
  [["Face", "Oval, with a clear jawline"], ["Mark", "A small mole at the end of the right eyebrow"], ["Height", "168 cm"]],
  [["Picture model", "portrait-2"], ["Seed", "40213"], ["Reference strength", "0.72"]]
)`,
};
