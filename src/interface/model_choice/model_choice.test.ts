/*
 * Pins down how models are sorted to brands, turned into options, selected and described in the
 * composer's menu. The tables and literals state the expected results, so a change to a matching
 * rule shows up as one named case. The last block builds its menus through one helper, from inputs
 * that start out empty, and passes the result on to the search. Nothing is shared between tests
 * but constants.
 */
import { describe, expect, it } from 'vitest';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { formatContextSize } from '../texts/formats';
import { formatMessage } from '../texts/message_formatter';
import { describeModelMenu, type ModelMenuInputs, searchModelMenu } from './model_menu';
import { countEffortBars, directModelKey, normalizeModelOptions, supportsReasoning } from './model_options';
import { getModelTexts } from './model_texts';
import {
  deselectShown,
  filterOptions,
  listEffortLevels,
  listSidebarEntries,
  selectShown,
  toggleOption,
} from './picker_options';
import { findModelBrand } from './provider_brand_icon';
import { classifyModelCategory, type ProviderNames, providerBrandOf } from './provider_brands';

// Keyword cases hold the line between a word and a part of one: 'my-zuli-bot' is zuli, while
// 'zulips' falls back. A model id outweighs the provider that resells it, so openrouter with
// 'gpt-4o' counts as openai. An unknown name passes through as a brand but not as a provider, as
// the two vudezi rows show.
it.each<[ProviderNames, string]>([
  [{ brand: 'CPA' }, 'cliproxyapi'],
  [{ brand: ' Lark ' }, 'feishu'],
  [{ brand: '@dravent.zuli' }, 'zuli'],
  [{ brand: '@dravent.cutter' }, 'dravent-allinone'],
  [{ brand: 'vudezi' }, 'vudezi'],
  [{ provider: 'vudezi' }, 'fallback'],
  [{}, 'fallback'],
  [{ provider: 'my-zuli-bot' }, 'zuli'],
  [{ provider: 'zulips' }, 'fallback'],
  [{ provider: 'openrouter', id: 'gpt-4o' }, 'openai'],
  [{ provider: 'OpenRouter' }, 'openrouter'],
  [{ provider: 'Local Ollama' }, 'ollama'],
  [{ provider: 'Claude Proxy' }, 'anthropic'],
])('%j is of the brand %s', (names, brand) => expect(providerBrandOf(names)).toBe(brand));

it.each([
  ['my-codex-proxy', 'x', 'openai'],
  ['foo', 'claude-sonnet-4', 'anthropic'],
  ['antigravity', '', 'gemini'],
  ['ollama', 'deepseek-r1', 'deepseek'],
  ['foo', 'bar', undefined],
])('%s with %s has the sign of %s', (provider, model, brand) => {
  // The optional access lets the row without any match compare as undefined instead of throwing.
  expect(findModelBrand(provider, model)?.[0]).toBe(brand);
});

it('sorts models into families', () => {
  const named = [
    { id: 'o3-mini' },
    { id: 'pro1' },
    { id: 'x', displayName: '主力模型组' },
    { id: 'x', category: 'Group' },
  ];
  // map also hands over the index and the array, so a second parameter added to
  // classifyModelCategory would receive the index here.
  expect(named.map(classifyModelCategory)).toEqual(['openai', 'other', 'group', 'group']);
});

describe('model records', () => {
  it.each([
    [{ reasoning: false, id: 'o1-preview' }, false],
    [{ supportedReasoningEfforts: null, supportsThinking: true }, false],
    [{ reasoning: false, supportedReasoningEfforts: ['low'] }, true],
    [{ id: 'deepseek-reasoner' }, true],
    [{ id: 'gpt-4o' }, false],
  ])('%j thinks: %s', (model, thinks) => expect(supportsReasoning(model)).toBe(thinks));

  // The first record of an id wins whole: the second 'a' doesn't even add its category. The record
  // with an empty id goes, as does the tier whose id is blank, while a reasoning of false is kept
  // rather than taken for missing.
  it('become options, each id once', () => {
    expect(
      normalizeModelOptions([
        { id: 'a', wireProtocol: 'openai', ownedBy: 'x', displayName: 'A', reasoning: false },
        { id: 'a', category: 'text' },
        { id: '' },
        { id: 'b', serviceTiers: [{ id: ' ' }, { id: 'fast' }] },
      ]),
    ).toEqual([
      { id: 'a', label: 'a', protocol: 'openai', ownedBy: 'x', reasoning: false },
      { id: 'b', label: 'b', serviceTiers: [{ id: 'fast' }] },
    ]);
    // The parts are written as a JSON array, so a quote within an id is escaped and can't be
    // mistaken for the end of a part. A missing last part becomes null and keeps its place.
    expect(directModelKey('p', 'm"', undefined)).toBe('direct:["p","m\\"",null]');
  });
});

it('lights as many bars as a level is high', () => {
  // The made-up names mean nothing, so the position in the list alone can decide the number of
  // bars.
  const levels = (count: number) => Array.from({ length: count }, (_, index) => `l${index}`);
  const bars = [3, 4, 5].map((count) => levels(count).map((level) => countEffortBars(level, levels(count))));
  // The lowest level lights one bar and the highest all four, however many there are. Three levels
  // skip the two, and five have two levels share it.
  expect(bars).toEqual([
    [1, 3, 4],
    [1, 2, 3, 4],
    [1, 2, 2, 3, 4],
  ]);
  // Without a position to go by, the name decides: in any case for 'XHIGH', and for 'medium'
  // although the list given lacks it. An unknown name gets three.
  expect([
    countEffortBars('XHIGH'),
    countEffortBars('medium', ['low', 'high']),
    countEffortBars('?'),
  ]).toEqual([4, 2, 3]);
});

describe('picker', () => {
  const all = { key: 'all', kind: 'all' as const };
  const [x, y, z] = [{ id: 'x' }, { id: 'y', disabled: true }, { id: 'z' }];

  it('narrows by provider, or by family where no provider is named', () => {
    // The index stands in as the id, and the spread comes after it so that a case can set its own.
    const keysOf = (...options: object[]) =>
      listSidebarEntries(options.map((option, index) => ({ id: `${index}`, ...option }))).map(
        ({ key }) => key,
      );
    // Providers are trimmed and keep the order in which they first appear; an option without one
    // adds no entry.
    expect(keysOf({ provider: ' B ' }, { provider: 'A' }, {})).toEqual(['all', 'B', 'A']);
    // Families have an order of their own: openai comes first although the deepseek model does in
    // the list.
    expect(keysOf({ id: 'deepseek-chat' }, { id: 'gpt-5' })).toEqual(['all', 'openai', 'deepseek']);
    const models = [{ id: 'm1', displayName: 'gpt 4o' }, { id: 'gpt-4o' }];
    // Case is ignored but a hyphen is no space, so the search finds the name 'gpt 4o' and not the
    // id 'gpt-4o'.
    expect(filterOptions(models, { entry: all, search: 'GPT 4' })).toEqual(models.slice(0, 1));
  });

  it('selects in the order of the list, never what is disabled', () => {
    const options = ['a', 'b', 'c'].map((id) => ({ id }));
    expect(toggleOption(options, ['b', 'a'], { id: 'c' }, true)).toEqual(['a', 'b', 'c']);
    expect(toggleOption(options, ['b'], { id: 'b' }, false)).toEqual([]);
    // With true, what was selected outside the shown options stays; with false in the next case,
    // 'old' is replaced.
    expect(selectShown([y, z], ['x'], true)).toEqual(['x', 'z']);
    expect(selectShown([x, y, z], ['old'], false)).toEqual(['x', 'z']);
    // Deselecting also removes the disabled y, and leaves q alone because it isn't shown.
    expect(deselectShown([x, y], ['x', 'y', 'q'])).toEqual(['q']);
  });

  it('offers the levels of the chosen model', () => {
    // An unknown model gets the usual four levels. Null efforts and a reasoning of false both give
    // an empty list, which join turns into an empty string.
    expect(
      [
        {},
        { supportedReasoningEfforts: null },
        { reasoning: false },
        { supportedReasoningEfforts: ['x'] },
      ].map((option) => listEffortLevels(option).join()),
    ).toEqual(['low,medium,high,max', '', '', 'x']);
  });

  it('rounds context sizes', () => {
    // Rounding goes to the nearest unit, so 1500 reads 2K, and below a thousand the number stays
    // as it is.
    expect([1_048_576, 128_000, 1500, 999].map(formatContextSize)).toEqual(['1M', '128K', '2K', '999']);
  });
});

describe('composer menu', () => {
  // Starts from nothing chosen and nothing loaded; a case overrides just what it is about.
  const menuOf = (inputs: Partial<ModelMenuInputs>) =>
    describeModelMenu(
      {
        modelChoice: { kind: 'inherit' },
        primaries: null,
        availableProviders: [],
        providerDisplayNames: { openai: 'OpenAI', deepseek: 'DeepSeek' },
        ...inputs,
      },
      formatMessage,
      getModelTexts(),
    );
  const gpt = { providerInstanceId: 'openai', modelId: 'gpt-5', wireProtocol: '' };
  const fallback = { providerInstanceId: 'deepseek', modelId: 'deepseek-chat', wireProtocol: '' };
  // The cast hides that the other fields of a record are missing, so code that starts to read one
  // gets undefined here.
  const provider = (name: string, models: string[], enabled = true) =>
    ({ name, displayName: name.trim().toUpperCase(), models, enabled }) as ProviderRecord;

  it('lists named groups and those with a chain', () => {
    // Four groups go in and three come out: the first has neither a name nor fallbacks. 'FAST'
    // finds its group by name and in another case.
    const { groups } = menuOf({
      primaries: [
        gpt,
        { ...gpt, id: 'g', fallbacks: [fallback] },
        { ...gpt, id: 'f', name: 'fast' },
        { name: 'draft' },
      ],
      modelChoice: { kind: 'group', groupId: 'FAST' },
    });
    expect(
      groups.map(({ label, modelLabel, chain, isCurrent, choice }) => [
        label,
        modelLabel,
        chain,
        isCurrent,
        choice,
      ]),
    ).toEqual([
      [
        'OpenAI/gpt-5',
        '',
        '1. OpenAI/gpt-5 (主力) → 2. DeepSeek/deepseek-chat',
        false,
        { kind: 'group', groupId: 'g' },
      ],
      [
        'fast',
        'OpenAI/gpt-5',
        '1. OpenAI/gpt-5 (主力)',
        true,
        { kind: 'group', groupId: 'f', groupName: 'fast' },
      ],
      ['draft', '', '', false, null],
    ]);
  });

  it('offers each model of each provider once, and the chosen one in any case', () => {
    const { direct, button } = menuOf({
      availableProviders: [
        provider('a', ['gpt-5', ' GPT-5 ', '']),
        provider('b', ['gpt-5']),
        provider('off', ['x'], false),
      ],
      modelChoice: { kind: 'pair', providerName: 'off', modelId: 'x' },
    });
    // The two spellings of gpt-5 fold into one entry and the empty id is dropped. The switched-off
    // provider offers nothing, yet its chosen model is added last, labelled by its plain id
    // instead of 'OFF'.
    expect(direct.map(({ label, isCurrent }) => [label, isCurrent])).toEqual([
      ['A/gpt-5', false],
      ['B/gpt-5', false],
      ['off/x', true],
    ]);
    expect(button.label).toBe('off/x');
  });

  it.each<[string, Partial<ModelMenuInputs>, label: string, isLoading: boolean]>([
    ['nothing known yet', {}, '选择模型', true],
    ['nothing to be known', { primariesError: 'no' }, '选择模型', false],
    ['the default', { defaultProvider: 'openai', defaultModelId: 'gpt-5' }, 'OpenAI/gpt-5', false],
    ['the first of the pool', { primaries: [{ name: 'draft' }, gpt] }, 'OpenAI/gpt-5', false],
    [
      'a group that is gone',
      { primaries: [gpt], modelChoice: { kind: 'group', groupId: 'g', groupName: 'Old' } },
      'Old',
      false,
    ],
  ])('names on its button %s', (_, inputs, label, isLoading) => {
    const { button, brokenGroup } = menuOf(inputs);
    expect(button).toMatchObject({ label, isLoading });
    expect(brokenGroup?.name).toBe(label === 'Old' ? 'Old' : undefined);
  });

  it.each<[string, Partial<ModelMenuInputs>, isGone: boolean]>([
    ['the default', { primaries: [gpt] }, true],
    ['the default with another to take over', { primaries: [{ ...gpt, fallbacks: [fallback] }] }, false],
    ['a model', { modelChoice: { kind: 'pair', providerName: 'openai', modelId: 'gpt-5' } }, true],
    ['one that is there', { modelChoice: { kind: 'pair', providerName: 'deepseek', modelId: 'r1' } }, false],
  ])('says whether the provider of %s is gone', (_, inputs, isGone) => {
    // deepseek is the sole provider here, so whatever rests on openai alone counts as gone.
    const menu = menuOf({ availableProviders: [provider('deepseek', ['r1', 'deepseek-chat'])], ...inputs });
    const current = [menu.followDefault, ...menu.direct].find(({ isCurrent }) => isCurrent);
    // The button and the current row must agree. A row that is there may leave isGone out, hence
    // the false.
    expect([menu.button.isGone, current?.isGone ?? false]).toEqual([isGone, isGone]);
  });

  it('finds by the characters in their order, exact matches first', () => {
    const menu = menuOf({
      primaries: [{ ...gpt, name: 'fast', fallbacks: [fallback] }],
      availableProviders: [provider('a', ['deep-seek-r1', 'dolphin-sea-k', 'gpt-5'])],
    });
    // Sections keep their order whatever the ranks: 'fast' matches 'sea k' loosely and still
    // stands before the exact 'dolphin-sea-k'.
    const find = (search: string) => {
      const { followDefault, groups, direct } = searchModelMenu(menu, search);
      return [...followDefault, ...groups, ...direct].map(({ label }) => label);
    };
    expect(find('跟随默认')).toEqual(['OpenAI/gpt-5']);
    expect(find('DeepSeek/')).toEqual(['fast']);
    expect(find('sea k')).toEqual(['fast', 'A/dolphin-sea-k', 'A/deep-seek-r1']);
    expect(find('direct')).toHaveLength(3);
    expect(find('zzz')).toEqual([]);
  });
});
