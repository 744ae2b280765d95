/*
 * Tests the way from markup to card values without drawing anything: reading whole and partial
 * markup, the listed examples, looks and emotions, and the prompt for missing assets. The locale
 * is a shared store, so tests that change it set it back to Chinese, which the expected titles of
 * later tests rely on.
 */
import { expect, test } from 'vitest';
import { activeLocale } from '../../texts/active_locale';
import { emotionTone, readEmotions, readLooks } from './card_values';
import { buildEmotionAssetPrompt } from './emotion_assets';
import { isOpenUiElement, readOpenUiRoot } from './openui_element';
import { listOpenUIComponents, openUiLibrary } from './openui_library';

/**
 * Puts the props under the component's name, so that one comparison checks both. Whatever is not
 * an element, such as null, is returned as it is.
 */
function read(source: string, isOpen = false) {
  const root = readOpenUiRoot(source, openUiLibrary, isOpen);
  return isOpenUiElement(root) ? { [root.definition.name]: root.props } : root;
}

// A call inside quotes is plain text, and a name may differ in case and hyphen. Null holds its
// place, so "f" still lands in faceRef. Names that refer to each other in a circle, a missing
// role, a longer name that merely ends in a known one, and unclosed markup all give null.
test.each([
  [
    'root = character_card("林", "说 character_card(")',
    { CharacterCard: { name: '林', role: '说 character_card(' } },
  ],
  [
    'tags = ["a", 1]\nroot = ACTOR-CARD ("林 \\"x\\"", null, "f")',
    { ActorCard: { name: '林 "x"', faceRef: 'f' } },
  ],
  ['a = b\nb = a\nroot = character_card("n", a)', null],
  ['root = character_card("only a name")', null],
  ['root = my_character_card("n", "r")', null],
  ['root = character_card("n", "r"', null],
  ['root = [character_card(', null],
  ['', null],
])('reads %j', (source, root) => {
  expect(read(source)).toEqual(root);
});

test('ends what names itself many times over', () => {
  // Each of the nine lists names the one before it 12 times, so full expansion would need 12 to
  // the power of 9, about 5.2 billion texts. The test can end only if the reader limits this.
  const lists = Array.from({ length: 9 }, (_, index) => `a${index + 1} = [${`a${index},`.repeat(12)}]`);
  const source = ['a0 = "x"', ...lists, 'root = actor_card("Lin", a9)'].join('\n');
  expect(read(source)).toMatchObject({ ActorCard: { name: 'Lin' } });
});

test('shows a card as far as its markup has come', () => {
  // Cut off inside the address: the open text and both open lists must be closed by the reader.
  const source = 'root = character_card("林", "法医", "a", [["工作服", "http://a';
  const looks = [['工作服', 'http://a']];
  expect(read(source, true)).toEqual({ CharacterCard: { name: '林', role: '法医', actorRef: 'a', looks } });
  // Tries each shorter beginning, the empty one included, since a stream can pause at any
  // character.
  for (let length = 0; length < source.length; length += 1)
    expect(() => read(source.slice(0, length), true)).not.toThrow();
});

test.each(['zh-CN', 'en-US'] as const)('lists examples in %s that its own components can draw', (locale) => {
  activeLocale.set(locale);
  const entries = listOpenUIComponents();
  expect(entries.map(({ id, isPrimaryPreset }) => [id, isPrimaryPreset])).toEqual([
    ['@tessarin.core:character_card', true],
    ['@tessarin.core:actor_card', undefined],
  ]);
  const drawn = entries.map(({ example }) => Object.keys(Object(read(example))));
  expect(drawn).toEqual([['CharacterCard'], ['ActorCard']]);
  // Looks for a Chinese character, so examples left in the wrong language fail in either locale.
  expect(/[一-鿿]/.test(entries.map(({ example }) => example).join())).toBe(locale === 'zh-CN');
  activeLocale.set('zh-CN');
});

test('reads looks and emotions in all the forms that models write', () => {
  expect(readLooks({ looks: 'task://t/artifacts/0/a.png' })).toMatchObject([{ title: '默认造型' }]);
  expect(
    readLooks({ looks: ['https://a/1.png', 'word', 'https://a/2.png'] }).map(({ title }) => title),
  ).toEqual(['造型 1', '造型 2']);
  // The loose "text" is dropped before numbering, so the last row counts as the third: its 7 is no
  // text, and the key becomes "custom_3".
  const emotions = readEmotions({
    emotionPalette: [['happy'], ['', ''], 'text', [7, '平静', '', '', '你好']],
  });
  expect(emotions.map(({ key, label, sampleLine }) => [key, label, sampleLine, emotionTone(key)])).toEqual([
    ['happy', 'happy', '', 'warning'],
    ['custom_2', '情绪 2', '', 'primary'],
    ['custom_3', '平静', '你好', 'primary'],
  ]);
});

test('asks for missing pictures and sound in one text, in the user’s language', () => {
  const emotion = { key: 'sad', label: '悲伤', imageUri: '', audioUri: '', sampleLine: '', cueNote: '放轻' };
  expect(buildEmotionAssetPrompt({ name: '林', actorRef: '夏' }, emotion)).toBe(
    '请为角色「林」（挂载演员：夏）补生成「悲伤」（sad）情绪的素材：1) 带妆神态特写图，保持演员母本面部身份与当前造型一致；2) 用 audio.generate 以 emotion=sad 生成该台词的试听音频。表演提示：放轻。',
  );
  activeLocale.set('en-US');
  // Without an actor, the colon must follow the name directly.
  expect(buildEmotionAssetPrompt({ name: 'Lin', actorRef: '' }, { ...emotion, label: 'sad' })).toMatch(
    /^Please make .* “sad” \(sad\) of the character “Lin”: 1\)/,
  );
  activeLocale.set('zh-CN');
});
