import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { CategorySettings, SaveCategorySettingsInput } from '../../shared/api/category_settings';
import type { CatalogModel, ModelIdentity } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { formatMessage } from '../texts/message_formatter';
import {
  type CatalogEntry,
  findSupplyGap,
  isCandidateAvailable,
  keepTalkingModels,
  modelTraits,
} from './candidate_pool';
import { type CategoryEditor, createCategoryEditor } from './category_editor';
import type { CategoryClient } from './category_store';
import { validateGroupName } from './group_names';
import type { EditableModelGroup } from './model_groups';

/**
 * The provider is the same for each model, so two of them differ by `modelId` alone unless a test
 * passes another protocol.
 */
const model = (modelId: string, wireProtocol = 'openai'): ModelIdentity => ({
  providerInstanceId: 'p',
  modelId,
  wireProtocol,
});
const [a, b, c] = [model('a'), model('b'), model('c')];
/**
 * This is the stored shape: the first model's identity lies flat in the group and the others are
 * in `fallbacks`. The editor shows the same group as one list, `members: [a, b]`.
 */
const fast = { id: 'grp_1', name: 'fast', ...a, fallbacks: [b], degradeEnabled: true };
const slow = { id: 'grp_2', name: 'slow', ...b, fallbacks: [], degradeEnabled: false };
/** Somebody's choice of long ago: no group, but not to be lost. */
const plain = { ...c, fallbacks: [] };

/**
 * Shared by the whole suite and set anew in `beforeEach` or `open`. Tests replace methods on
 * `client` itself, which works even after `open` because the store looks each method up at the
 * moment it calls it.
 */
let stored: CategorySettings;
let writes: SaveCategorySettingsInput[];
let catalog: CatalogModel[];
let client: CategoryClient;
let editor: CategoryEditor;

/**
 * The clone keeps daemon and editor apart: an answer read earlier must not change when `stored`
 * does, and the editor must not reach into `stored` through it.
 */
const answer = () => ({ categories: { text: structuredClone(stored) } });

/**
 * A client method that has to fail during the first load must be replaced before this is called.
 * The editor is also kept in `editor`, for `afterEach` and for the table tests.
 */
async function open(settings: CategorySettings): Promise<CategoryEditor> {
  stored = settings;
  editor = createCategoryEditor('text', client);
  await editor.load();
  return editor;
}

/** Lets everything that has been begun come to its end. */
const settle = () => vi.advanceTimersByTimeAsync(0);
/**
 * Gives one string for each group, its id and then its models in order: `grp_1 a b`, or just
 * `grp_2` when the group is empty.
 */
const namesOf = (groups: readonly EditableModelGroup[]) =>
  groups.map(({ id, members }) => [id, ...members.map(({ modelId }) => modelId)].join(' '));

beforeEach(() => {
  // New ids are made from `Date.now()`, so with the clock at 7 a draft is `draft_7` and a new
  // group `grp_7`.
  vi.useFakeTimers({ now: 7 });
  // A failed save is logged with `console.error`; the tests that provoke one would otherwise
  // clutter the output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  writes = [];
  catalog = [{ ...a }, { ...b }, { ...c }];
  client = {
    getCategoryModelCatalog: async () => ({ items: catalog }),
    getCategorySettings: async () => answer(),
    getSpaceSettings: async () => ({}),
    getProviderDetails: async () => [],
    // `category` is taken out so that it isn't stored as a setting. A save without `primaries`
    // leaves the stored list as it was, which is what a change of the default alone relies on.
    saveCategorySettings: async ({ category, ...input }) => {
      writes.push(structuredClone({ category, ...input }));
      stored = { ...stored, ...input };
      return answer();
    },
    broadcastCategorySettingsChanged: vi.fn(),
    notify: { success: vi.fn(), error: vi.fn(), info: vi.fn() },
    formatMessage,
  };
});

afterEach(() => {
  // Stops the timer that ends the `saved` status. It must come before the real timers return,
  // since the timer belongs to the fake clock.
  editor.stop();
  vi.useRealTimers();
});

describe('reading', () => {
  it('parts groups from plain choices and from what lacks its protocol', async () => {
    const broken = { name: 'old', providerInstanceId: 'p', modelId: 'x' };
    const { state } = await open({
      defaultGroupId: 'FAST',
      defaultPrimary: c,
      primaries: [plain, broken, fast],
    });
    // The default was stored as `FAST` with model `c`, yet it resolves to `grp_1` and `a`: the
    // group is found by its name whatever the case, and its first model wins over the stored one.
    expect(state.get()).toMatchObject({
      groups: [{ id: 'grp_1', members: [a, b] }],
      keptPrimaries: [plain],
      unresolvedPrimaries: [broken],
      defaultGroupId: 'grp_1',
      defaultPrimary: a,
    });
  });

  // The stored model goes together with the missing group. Only the state is cleared; loading
  // alone must not cause a save.
  it('clears a default group that is gone, and writes nothing', async () => {
    const { state } = await open({ defaultGroupId: 'gone', defaultPrimary: a, primaries: [fast] });
    expect([state.get().defaultGroupId, state.get().defaultPrimary, writes]).toEqual([null, null, []]);
  });

  it('keeps a draft and a name that is being typed', async () => {
    const { state, load, createDraftGroup, typeGroupName } = await open({ primaries: [fast] });
    createDraftGroup();
    // Typing changes `name` but not the committed name. That difference is how a later load knows
    // that the stored `fast` must not replace the text in the field.
    typeGroupName('grp_1', 'fas ter');
    await load({ isFresh: true });
    expect(state.get().groups.map(({ name }) => name)).toEqual(['', 'fas ter']);
  });

  it('drops settings that were read before an edit', async () => {
    const { state, load, setDefaultModel } = await open({ defaultPrimary: a });
    // The fake daemon copies its settings as soon as it is asked, so this reading holds `a` as the
    // default, whatever is chosen afterwards.
    const reading = load({ isFresh: true });
    setDefaultModel(b);
    await reading;
    await settle();
    // The edit raised the store's change count while the reading was under way, so its record is
    // dropped and `b` stays. The loading flag must be cleared all the same.
    expect(state.get()).toMatchObject({ defaultPrimary: b, isLoading: false });
  });
});

describe('groups', () => {
  it.each<[string, (editor: CategoryEditor) => void, groups: string[], defaults: (string | null)[]]>([
    [
      'moves a fallback up to the top',
      (e) => e.moveMember('grp_1', 1, 0),
      ['grp_1 b a', 'grp_2 b'],
      ['grp_1', 'b'],
    ],
    [
      'moves nothing beyond the end',
      (e) => e.moveMember('grp_1', 1, 2),
      ['grp_1 a b', 'grp_2 b'],
      ['grp_1', 'a'],
    ],
    ['lets the next one follow', (e) => e.removeMember('grp_1', 0), ['grp_1 b', 'grp_2 b'], ['grp_1', 'b']],
    ['empties a group', (e) => e.removeMember('grp_2', 0), ['grp_1 a b', 'grp_2'], ['grp_1', 'a']],
    ['adds a model', (e) => e.addModelToGroup('grp_2', c), ['grp_1 a b', 'grp_2 b c'], ['grp_1', 'a']],
    [
      'adds no model twice',
      (e) => e.addModelToGroup('grp_1', model('b', 'other')),
      ['grp_1 a b', 'grp_2 b'],
      ['grp_1', 'a'],
    ],
    ['deletes the default group', (e) => e.deleteGroup('grp_1'), ['grp_2 b'], ['grp_2', 'b']],
    ['deletes another group', (e) => e.deleteGroup('grp_2'), ['grp_1 a b'], ['grp_1', 'a']],
    ['chooses a group', (e) => e.setDefaultGroup('grp_2'), ['grp_1 a b', 'grp_2 b'], ['grp_2', 'b']],
    ['chooses a model', (e) => e.setDefaultModel(c), ['grp_1 a b', 'grp_2 b'], [null, 'c']],
  ])('%s', async (_, act, groups, defaults) => {
    // Each row starts from `grp_1` with `a` and `b`, which is the default, and `grp_2` with `b`
    // alone. The last two columns give the groups and then the default group and model that should
    // result.
    const { state } = await open({ defaultGroupId: 'grp_1', defaultPrimary: a, primaries: [fast, slow] });
    act(editor);
    await settle();
    const { defaultGroupId, defaultPrimary } = state.get();
    expect(namesOf(state.get().groups)).toEqual(groups);
    expect([defaultGroupId, defaultPrimary?.modelId]).toEqual(defaults);
    // The stored defaults must equal those on the screen: when the default group gets another
    // first model, its new leader has to be written too, not just shown.
    expect([stored.defaultGroupId, stored.defaultPrimary?.modelId]).toEqual(defaults);
  });

  it('leaves the default group alone when another one with its model goes', async () => {
    // `grp_1` and `grp_3` both begin with `a`. The default is told by its id, so deleting `grp_1`
    // must not count as deleting the default.
    const { state, deleteGroup } = await open({
      defaultGroupId: 'grp_3',
      primaries: [fast, slow, { ...fast, id: 'grp_3', name: 'third' }],
    });
    deleteGroup('grp_1');
    expect(state.get().defaultGroupId).toBe('grp_3');
  });

  it('writes groups whole, what is no group after them, and drafts never', async () => {
    // `plain` is stored first on purpose: the expected write has `fast` before it.
    const { createDraftGroup, setMemberTuning } = await open({ primaries: [plain, fast] });
    createDraftGroup();
    setMemberTuning('grp_1', 1, { reasoningEffort: 'high' });
    // The first tuning is written at once and this one waits for it, so the last write carries
    // both. A service tier of null must not turn up in the written group.
    setMemberTuning('grp_1', 0, { serviceTier: null });
    await settle();
    expect(writes.at(-1)).toEqual({
      category: 'text',
      defaultGroupId: null,
      defaultPrimary: null,
      primaries: [{ ...fast, fallbacks: [{ ...b, reasoningEffort: 'high' }] }, plain],
    });
  });

  it('makes the first model of an empty category its default', async () => {
    const { state, createDraftGroup, addModelToGroup } = await open({});
    createDraftGroup();
    // The draft becomes `grp_7` and, having no name, is called after its model. There was no
    // default, so `b` becomes the default model, but the group isn't made the default group.
    addModelToGroup('draft_7', b);
    await settle();
    expect(state.get()).toMatchObject({
      groups: [{ id: 'grp_7', name: 'p/b' }],
      defaultPrimary: b,
      defaultGroupId: null,
    });
  });

  it.each([
    ['another model than the default', c, ['grp_7 a c']],
    ['the default itself', a, ['grp_7 a b']],
  ])('begins a chain with %s', async (_, picked, groups) => {
    // The default `a` leads in both rows. Picking `c` makes `c` the fallback; picking `a` itself
    // leaves no second model, so the catalog is searched and `b` is the first that differs.
    const { state, createChainGroup } = await open({ defaultPrimary: a });
    createChainGroup(picked);
    expect(namesOf(state.get().groups)).toEqual(groups);
  });

  it.each([
    [' ', 'settings.space.groupNameRequired'],
    ['a b', 'settings.space.groupNameInvalid'],
    ['v1.2', 'settings.space.groupNameInvalid'],
    ['x'.repeat(33), 'settings.space.groupNameInvalid'],
    ['SLOW', 'settings.space.groupNameDuplicate'],
    ['组'.repeat(32), null],
  ])('judges the name "%s"', async (name, problem) => {
    // `SLOW` collides with `slow` because case doesn't count. The limit is 32 characters, not
    // bytes: 32 of `组` pass though they take 96 bytes in UTF-8, while 33 of `x` don't.
    const { state, typeGroupName, commitGroupName, setDegradeEnabled } = await open({
      primaries: [fast, slow],
    });
    expect(validateGroupName(name, 'grp_1', state.get().groups)).toBe(problem);
    typeGroupName('grp_1', name);
    // A refused name changes nothing here, so by itself it causes no save. The next line forces
    // one, to prove that the list is then written with the old name `fast`.
    commitGroupName('grp_1');
    setDegradeEnabled('grp_1', false); // Saves the list, but no name that was refused.
    await settle();
    expect(stored.primaries?.[0]?.name).toBe(problem ? 'fast' : name);
  });
});

describe('saving', () => {
  it('writes the first of quick edits at once and the others together, losing none', async () => {
    const { state, moveMember, setDefaultModel } = await open({ primaries: [fast, slow] });
    // This write starts at once. The two edits below come while it runs and share the next one,
    // hence two writes for three edits.
    moveMember('grp_1', 0, 1);
    editor.addModelToGroup('grp_2', c);
    setDefaultModel(c);
    expect(state.get().saveStatus).toBe('saving');
    await settle();
    // Fallbacks are counted for each group in each write. The second must still say `[1, 1]`:
    // choosing a default doesn't ask for the groups, but it must not drop the list already
    // waiting, or `c` would be missing from `grp_2`.
    expect(writes.map(({ primaries }) => primaries?.map(({ fallbacks }) => fallbacks?.length))).toEqual([
      [1, 0],
      [1, 1],
    ]);
    expect(stored.defaultPrimary).toEqual(c);
    expect(state.get().saveStatus).toBe('saved');
    // The `saved` status lasts 2000 ms and then returns to `idle`.
    await vi.advanceTimersByTimeAsync(2000);
    expect(state.get().saveStatus).toBe('idle');
  });

  it.each<[string, (settings: CategorySettings) => CategorySettings, string | null]>([
    [
      'forgets the group',
      (s) => ({ ...s, defaultGroupId: undefined }),
      'defaultGroupId 期望 grp_1，读回 null',
    ],
    ['keeps another model', (s) => ({ ...s, defaultPrimary: c }), 'defaultPrimary 读回与提交不一致'],
    ['loses a group', (s) => ({ ...s, primaries: [] }), 'primaries 数量期望 1，读回 0'],
    [
      'loses a fallback',
      (s) => ({ ...s, primaries: [{ ...fast, fallbacks: [b] }] }),
      '模型组 a 降级链读回不一致',
    ],
    [
      'sorts the chain, and keeps what is broken',
      (s) => ({ ...s, primaries: [{ ...fast, fallbacks: [c, b], degradeEnabled: false }, { name: 'old' }] }),
      null,
    ],
  ])('notices a daemon that %s', async (_, distort, problem) => {
    const { state, addModelToGroup } = await open({ defaultGroupId: 'grp_1', primaries: [fast] });
    // The real fake save is kept, so the write happens as usual and is distorted afterwards. The
    // store reads the settings back after a save, and it's there that the damage must be noticed.
    const save = client.saveCategorySettings;
    client.saveCategorySettings = async (input) => {
      await save(input);
      stored = distort(stored);
      return answer();
    };
    addModelToGroup('grp_1', c);
    await settle();
    // The last row passes although the chain comes back as `c`, `b`, the degrade switch differs
    // and a broken entry was added: the check compares which fallbacks are there, not their order.
    expect(state.get().saveStatus).toBe(problem ? 'error' : 'saved');
    if (problem) expect(client.notify.error).toHaveBeenCalledWith(`SAVE_VERIFY_FAILED: ${problem}`);
  });

  it('shows the stored default again after a failure, keeps the edit, and saves it with the next one', async () => {
    const { state, addModelToGroup, setDefaultModel } = await open({ defaultPrimary: a, primaries: [fast] });
    const save = client.saveCategorySettings;
    // Fails once and puts the working save back before it throws, so the next edit goes through.
    client.saveCategorySettings = async () => {
      client.saveCategorySettings = save;
      throw new Error('busy');
    };
    addModelToGroup('grp_1', c);
    await settle();
    setDefaultModel(b);
    // `setDefaultModel` writes no groups by itself. This edit writes the whole list, and with it
    // the `c` whose own save had failed.
    editor.setDegradeEnabled('grp_1', false);
    await settle();
    expect(state.get()).toMatchObject({ saveStatus: 'saved', defaultPrimary: b });
    expect(stored.primaries?.[0]).toMatchObject({ fallbacks: [b, c], degradeEnabled: false });
  });

  it('shows a group again whose deletion was not saved', async () => {
    const { state, deleteGroup } = await open({ defaultGroupId: 'grp_1', primaries: [fast, slow] });
    client.saveCategorySettings = () => Promise.reject(new Error('busy'));
    // Awaiting is enough here: for the default group the promise ends only after the save has
    // failed and the stored settings have been read again.
    await deleteGroup('grp_1');
    // `grp_1` returns to its stored place ahead of `grp_2`, and is the default again.
    expect([namesOf(state.get().groups), state.get().defaultGroupId]).toEqual([
      ['grp_1 a b', 'grp_2 b'],
      'grp_1',
    ]);
    // The notice about the new default would be untrue, since nothing was saved.
    expect(client.notify.info).not.toHaveBeenCalled();
  });

  it('replaces nothing that could not be read', async () => {
    // With no record read, the store turns the save away. Otherwise a list holding just the new
    // group would replace the stored `fast`.
    client.getCategorySettings = () => Promise.reject(new Error('offline'));
    client.getSpaceSettings = () => Promise.reject(new Error('offline'));
    const { createChainGroup } = await open({ primaries: [fast] });
    createChainGroup(a);
    await settle();
    expect(writes).toEqual([]);
  });
});

describe('supply', () => {
  // By default a provider that is enabled but has no credentials. Its name `p` is the
  // `providerInstanceId` of the models above, which is how the two are matched.
  const provider = (changes: Partial<ProviderRecord>) =>
    ({
      name: 'p',
      enabled: true,
      credentialStatus: 'not_configured',
      models: [],
      ...changes,
    }) as ProviderRecord;
  const entry: CatalogEntry = { ...a };

  it.each<[Partial<ProviderRecord>, boolean]>([
    [{ credentialStatus: 'configured' }, true],
    [{ credentialStatus: 'configured', enabled: false }, false],
    [{}, false],
    [{ isLocal: true }, true],
    [{ baseUrl: ' HTTP://LOCALHOST:11434/v1' }, true],
    [{ baseUrl: 'http://localhost.example.com' }, false],
    [{ name: 'other' }, true],
  ])('a model of %j is available: %s', (changes, isAvailable) => {
    // Credentials count only while the provider is enabled, and a local one needs none. The
    // address is judged by its whole host, trimmed and in any case, so `localhost.example.com`
    // isn't local. When no provider has the model's name, the model counts as available.
    expect(isCandidateAvailable(entry, [provider(changes)])).toBe(isAvailable);
  });

  it('keeps of a provider the models that can hold a conversation here', () => {
    const modelObjects = ['a', 'b', 'c', 'd'].map((id) => ({ id, category: id === 'c' ? 'image' : '' }));
    const providers = [
      provider({ credentialStatus: 'configured', models: ['a', 'b', 'c', 'd'], modelObjects }),
    ];
    const catalog = [entry, { ...b, isRuntimeAvailable: false }];
    // `c` falls out as an image model and `b` because the catalog calls it unavailable. `d` isn't
    // in the catalog at all, and that alone doesn't exclude it.
    expect(keepTalkingModels({ catalog, providers })[0]?.models).toEqual(['a', 'd']);
  });

  it('takes traits from the catalog before the provider, and tells why there is no model', () => {
    const providers = [
      provider({ modelObjects: [{ id: 'a', reasoning: true, supportedReasoningEfforts: ['low'] }] }),
    ];
    // The catalog's `false` is an answer and beats the provider's `true`. The efforts are missing
    // from the catalog, so the provider's are taken; service tiers are in neither, which gives an
    // empty list.
    expect(modelTraits({ catalog: [{ ...entry, reasoning: false }], providers }, a)).toEqual({
      reasoning: false,
      efforts: ['low'],
      serviceTiers: [],
    });
    const gapOf = (changes: Partial<ProviderRecord>) =>
      findSupplyGap({ catalog: [], providers: [provider(changes)] }, false);
    // Neither provider offers a model; being custom is enough to change the reason from the whole
    // space to this category.
    expect([gapOf({}), gapOf({ isCustom: true })]).toEqual([
      'entire_space_no_models',
      'current_category_no_models',
    ]);
  });
});
