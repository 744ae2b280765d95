/*
 * Guards the catalogs against each other: both languages are flattened into maps from dotted key
 * to text, which the tests then compare and search. The maps are built once and only read. Two
 * tests stand apart: one reads the Chinese source files themselves, since a clash between them
 * can't be seen in the finished catalog, and one tries `toIcuPlaceholders` on a small tree.
 */
import { expect, it } from 'vitest';
import { toIcuPlaceholders, uiMessageCatalog } from './message_catalog';
import type { MessageTree } from './message_tree';

function textsOf(tree: MessageTree, prefix = ''): Map<string, string> {
  const texts = new Map<string, string>();
  for (const [segment, node] of Object.entries(tree)) {
    if (typeof node === 'string') texts.set(prefix + segment, node);
    else for (const [key, text] of textsOf(node, `${prefix}${segment}.`)) texts.set(key, text);
  }
  return texts;
}

/**
 * Takes any number of braces and keeps them in the result, so `{count}` in one language and
 * `{{count}}` in the other count as different. Sorting lets the languages order their words
 * differently.
 */
const placeholdersOf = (texts: Map<string, string>) =>
  Object.fromEntries(
    [...texts].map(([key, text]) => [key, [...text.matchAll(/\{+\s*\w+\s*\}+/g)].map(String).sort()]),
  );

const chinese = textsOf(uiMessageCatalog['zh-CN']);
const english = textsOf(uiMessageCatalog['en-US']);

it('has the same keys with the same placeholders in both languages', () => {
  expect(placeholdersOf(english)).toEqual(placeholdersOf(chinese));
});

it('has no key in two of the files that a namespace is put together from, where one text would swallow the other', () => {
  const files = import.meta.glob<Record<string, MessageTree>>('./zh_cn/{settings,chat,extensions}/*.ts', {
    eager: true,
  });
  // That one has a branch of its own.
  const { browserRelay } = uiMessageCatalog['zh-CN'].settings.space;
  // The third piece of the path is the namespace: `./zh_cn/chat/squad.ts` gives `chat`. With it in
  // front, `settings` and `chat` may use the same key.
  const keys = Object.entries(files).flatMap(([path, parts]) =>
    Object.values(parts)
      .filter((part) => part !== browserRelay)
      .flatMap((part) => Object.keys(part).map((key) => `${path.split('/')[2]}: ${key}`)),
  );
  // Keeps the second and later occurrences, so a failure names the keys that clash.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
});

it.each([
  ['zh-CN', chinese],
  ['en-US', english],
])('has a written text for every key in %s', (_, texts) => {
  const unwritten = [...texts].filter(
    ([key, text]) => !text.trim() || text === key || /todo:|lorem/i.test(text),
  );
  expect(unwritten).toEqual([]);
});

it('keeps Chinese out of the English texts', () => {
  const chineseLeft = [...english].filter(([, text]) => /\p{Script=Han}/u.test(text));
  // A language is listed by its own name.
  expect(chineseLeft).toEqual([['settings.space.languageZh', '简体中文']]);
});

it('rewrites placeholders and shares what has none', () => {
  const messages = {
    quota: { window: '短期滚动窗口 ({{hours}} 小时)', step: '步骤 #{{ index }}', plain: '额度' },
    result: { done: '{messages} 条消息 · {bytes}', dotted: '{{a.b}} {{ }}' },
    hints: [{ text: '{{key}}' }, { text: '@' }],
  };
  const rewritten = toIcuPlaceholders(messages as unknown);
  expect(rewritten).toEqual({
    quota: { window: '短期滚动窗口 ({hours} 小时)', step: '步骤 #{index}', plain: '额度' },
    result: messages.result,
    hints: [{ text: '{key}' }, { text: '@' }],
  });
  // `toHaveProperty` compares by content, which a copy would pass too; only the inner `===` proves
  // that the branch is the same object.
  expect(rewritten).toHaveProperty(
    'result',
    expect.toSatisfy((result) => result === messages.result),
  );
  expect(rewritten).toHaveProperty(
    'hints.1',
    expect.toSatisfy((hint) => hint === messages.hints[1]),
  );
  expect(toIcuPlaceholders(rewritten)).toBe(rewritten);
});
