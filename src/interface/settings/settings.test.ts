/*
 * Tests the logic behind the settings pages without rendering a component: section lookup, the
 * Google sign-in, the compaction strategy editor, proxy presets and clearing the storage. Most
 * stateful parts are created with fake surroundings, so a test can push events, change a store as
 * another window would, or refuse a call. The expected messages are Chinese, the language
 * formatMessage yields here.
 */
import { atom } from 'nanostores';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { BrowserProxyPresetInput } from '../../shared/api/browser_records';
import { Failure, hostFailures } from '../../shared/api/failure';
import type { GoogleIdentityEvent } from '../../shared/api/identity_records';
import type { SpaceSettings } from '../../shared/api/space_settings';
import { createInAppBrowser } from '../browser/in_app_browser';
import { normalizeContextStrategy, reorderPipeline } from '../data/context_strategy';
import { formatMessage } from '../texts/message_formatter';
import { createProxyPresets } from './browser_proxies/proxy_presets';
import { createStrategyEditor } from './context/strategy_editor';
import { createGoogleIdentity } from './google_identity';
import { clearStorage } from './local_cache';
import { matchSettingsSections } from './settings_search';
import { resolveTabRequest } from './tab_requests';
import { formatClientKernelLine } from './versions';

describe('sections', () => {
  const profile = { sectionId: 'profile' };
  // Each row holds an id and what it resolves to for a caller, an address and an event, in that
  // order. An unknown id leads callers and addresses to the profile but gives an event nothing,
  // and an empty id gives nothing to all three.
  it.each([
    ['providers', { ...profile, capabilitiesTab: 'providers' }, profile, { capabilitiesTab: 'providers' }],
    [
      'tools',
      { ...profile, capabilitiesTab: 'tools' },
      { capabilitiesTab: 'tools' },
      { capabilitiesTab: 'tools' },
    ],
    ['usage', profile, profile, profile],
    ['daemon', { sectionId: 'daemon' }, { sectionId: 'daemon' }, { sectionId: 'daemon' }],
    ['nonsense', profile, profile, {}],
    ['', {}, {}, {}],
  ])('asked for as "%s"', (id, byCaller, byAddress, byEvent) => {
    // Must keep the order of the expected columns, since the results are compared as one array.
    const sources = ['caller', 'address', 'event'] as const;
    expect(sources.map((source) => resolveTabRequest(id, source))).toEqual([byCaller, byAddress, byEvent]);
  });

  // ' DARK' shows that blanks at the ends and case don't matter, while 'ssib' is found in the
  // middle of the nickname 'Tessiby' and 'jeev' in the assistant's name. 'theme dark' finds
  // nothing although 'dark' alone does, so the words aren't looked up separately.
  it.each([
    [' DARK', ['appearance']],
    ['40821', ['daemon']],
    ['ssib', ['profile']],
    ['jeev', ['assistant']],
    ['高危工具', ['daemon']],
    ['检查更新', ['system-update']],
    ['theme dark', []],
  ])('are found by "%s"', (query, sections) => {
    const matches = matchSettingsSections(
      query,
      { nickname: 'Tessiby', assistantName: 'Jeeves' },
      formatMessage,
    );
    // Keeps only the keys with a truthy match, so a section that is listed without one doesn't
    // count as found.
    expect(Object.keys(matches).filter((id) => matches[id])).toEqual(sections);
  });

  it('name both versions', () => {
    // A blank client version has to read as unknown. The kernel's 2.0 is left in place for the
    // second check, which shows that a lost connection hides even a known version.
    const versions = { client: ' ', isConnected: true, kernel: '2.0' };
    expect(formatClientKernelLine(versions, formatMessage)).toBe('tessarin 未知 · 内核 2.0');
    expect(formatClientKernelLine({ ...versions, isConnected: false }, formatMessage)).toMatch('内核 未连接');
  });
});

describe('signing in', () => {
  async function open(members: Partial<Parameters<typeof createGoogleIdentity>[0]> = {}) {
    // Does nothing until start subscribes; from then on it is the identity's own receive.
    let push: (event: GoogleIdentityEvent) => void = () => {};
    const notify = { success: vi.fn(), error: vi.fn() };
    const identity = createGoogleIdentity({
      getGoogleIdentityStatus: async () => ({ eventType: 'success', accountId: 'me@example.com' }),
      startGoogleIdentityLogin: async () => {},
      logoutGoogleIdentity: async () => {},
      onGoogleIdentityEvent: (listener) => {
        push = listener;
        return () => {};
      },
      notify,
      formatMessage,
      ...members,
    });
    identity.start();
    // The status read has queued its continuation before this line, so one turn of the microtask
    // queue is enough for an answer that is already resolved to reach the state.
    await Promise.resolve();
    return { identity, notify, push: (event: GoogleIdentityEvent) => push(event) };
  }

  it('follows the events until the account is there', async () => {
    // An empty status leaves accountId null, so an account that turns up later can only have come
    // from an event.
    const { identity, notify, push } = await open({ getGoogleIdentityStatus: async () => ({}) });
    await identity.signIn();
    // The login call has resolved by now, yet busy holds until an event ends it.
    expect(identity.state.get().busy).toBe('login');
    push({ eventType: 'success' });
    expect(identity.state.get()).toMatchObject({ busy: 'idle', accountId: null });
    push({ eventType: 'prompt' });
    push({ eventType: 'success', accountId: 'me' });
    // An error after the sign-in must keep the account 'me'. As it carries no message, the general
    // text is expected.
    push({ eventType: 'error' });
    expect(identity.state.get()).toMatchObject({
      busy: 'idle',
      accountId: 'me',
      errorText: '无法读取登录状态',
    });
    // Once for each success event, including the first, which named no account.
    expect(notify.success).toHaveBeenCalledTimes(2);
  });

  it('stays signed in when signing out fails', async () => {
    const { identity, notify } = await open({
      // Rejecting here skips the second status read, so the account from the first one has to
      // remain.
      logoutGoogleIdentity: () => Promise.reject(new Error('busy')),
    });
    await identity.signOut();
    expect(identity.state.get()).toMatchObject({
      busy: 'idle',
      accountId: 'me@example.com',
      errorText: 'busy',
    });
    expect(notify.error).toHaveBeenCalledWith('busy', '退出登录失败');
  });

  // Without a bridge the state stays as it began, a missing feature only sets isMissing, and any
  // other code shows the failure's message.
  it.each([
    [hostFailures.noBridge, { errorText: null, isMissing: false }],
    [hostFailures.missingFeature, { errorText: null, isMissing: true }],
    ['busy', { errorText: 'not now', isMissing: false }],
  ])('that refuses with %s', async (code, state) => {
    const failure = new Failure('not now', { code });
    const { identity } = await open({ getGoogleIdentityStatus: () => Promise.reject(failure) });
    await vi.waitFor(() => expect(identity.state.get()).toMatchObject(state));
  });
});

describe('compaction strategy', () => {
  // One test below uses fake timers; restoring them here also covers the case that it fails
  // halfway.
  afterEach(() => vi.useRealTimers());

  // The editor starts while the store is still null and gets the stored settings afterwards, so
  // each test also relies on its subscription.
  function open(stored: SpaceSettings) {
    const spaceSettings = atom<SpaceSettings | null>(null);
    const notify = { success: vi.fn(), error: vi.fn() };
    // Merges at the top level as a patch does: keys the updater doesn't return, such as experts,
    // are kept.
    const patchSpaceSettings = vi.fn(async (updater: (current: SpaceSettings) => SpaceSettings) => {
      const current = spaceSettings.get() ?? {};
      spaceSettings.set({ ...current, ...updater(current) });
      return spaceSettings.get() ?? {};
    });
    const editor = createStrategyEditor({ spaceSettings, patchSpaceSettings, notify, formatMessage });
    editor.start();
    spaceSettings.set(stored);
    return { editor, spaceSettings, patchSpaceSettings, notify };
  }
  // Joins priority and id, so one comparison covers both the order and the numbering.
  const orderOf = ({ state }: ReturnType<typeof createStrategyEditor>) =>
    state.get().strategy.pipeline.map(({ schemeId, priority }) => `${priority} ${schemeId}`);

  it('keeps what is being edited, and follows the store otherwise', () => {
    const { editor, spaceSettings } = open({ contextStrategy: { hardWatermarkPercent: 70 } });
    editor.setTyping(true);
    spaceSettings.set({ contextStrategy: { hardWatermarkPercent: 71 } });
    expect(editor.state.get().strategy.hardWatermarkPercent).toBe(70);
    editor.setTyping(false);
    // The 71 that was held back during typing shows as soon as typing ends, because nothing had
    // been changed.
    expect(editor.state.get().strategy.hardWatermarkPercent).toBe(71);
    editor.change({ hardWatermarkPercent: -5 });
    spaceSettings.set({ contextStrategy: { hardWatermarkPercent: 72 } });
    expect(editor.state.get().strategy.hardWatermarkPercent).toBe(-5);
    // The store now equals the edit, so nothing is unsaved any more and the editor follows again.
    // Without this step the next value, 73, would be held off as 72 was.
    spaceSettings.set({ contextStrategy: { hardWatermarkPercent: -5 } });
    spaceSettings.set({ contextStrategy: { hardWatermarkPercent: 73 } });
    expect(editor.state.get().strategy.hardWatermarkPercent).toBe(73);
  });

  it('is reordered within its ends', () => {
    const { editor } = open({});
    editor.moveBy('shake', -1);
    editor.moveBy('snap-compact', 1);
    editor.moveTo('shake', 'semantic-compact');
    editor.moveBy('handoff', -1);
    // Priorities are numbered anew from 1 in the resulting order, whatever was moved.
    expect(orderOf(editor)).toEqual([
      '1 soft-compact',
      '2 semantic-compact',
      '3 handoff',
      '4 shake',
      '5 snap-compact',
    ]);
  });

  it('leaves what another window has saved meanwhile', async () => {
    const { editor, spaceSettings } = open({ contextStrategy: { hardWatermarkPercent: 70 } });
    editor.changeScheme('handoff', { handoffMaxTokens: 512 });
    // Differs from the editor in the watermark, the order of the first two schemes and two fields
    // of handoff. Only handoffMaxTokens clashes with the edit.
    const elsewhere = normalizeContextStrategy({
      hardWatermarkPercent: 60,
      pipeline: reorderPipeline(editor.state.get().strategy.pipeline, 0, 1).map((scheme) =>
        scheme.schemeId === 'handoff' ? { ...scheme, handoffMaxTokens: 4096, enabled: false } : scheme,
      ),
    });
    spaceSettings.set({ contextStrategy: elsewhere });
    await editor.save();
    // The edited 512 wins over 4096, while enabled: false in the same scheme survives: edits are
    // merged field by field, not scheme by scheme.
    expect(spaceSettings.get()?.contextStrategy).toEqual({
      ...elsewhere,
      pipeline: elsewhere.pipeline.map((scheme) =>
        scheme.schemeId === 'handoff' ? { ...scheme, handoffMaxTokens: 512 } : scheme,
      ),
    });
  });

  it('is saved whole; what changes meanwhile waits, and a failure keeps it', async () => {
    vi.useFakeTimers();
    const { editor, spaceSettings, patchSpaceSettings, notify } = open({ experts: {} });
    editor.changeScheme('handoff', { handoffMaxTokens: 512 });
    const sent = editor.state.get().strategy;
    // Not awaited yet, so that the next change falls into the middle of saving.
    const save = editor.save();
    editor.change({ enabled: false });
    await save;
    // Compared with the strategy as it was when save was called: enabled: false came too late for
    // this save and stays in the editor.
    expect(spaceSettings.get()).toEqual({ experts: {}, contextStrategy: normalizeContextStrategy(sent) });
    expect(editor.state.get()).toMatchObject({ strategy: { enabled: false }, isSaving: false });

    patchSpaceSettings.mockImplementation(
      () => new Promise((_, reject) => setTimeout(() => reject(new Error('refused')), 500)),
    );
    // Awaiting this would hang, as the refusal comes only when the fake clock reaches 500 ms.
    editor.save();
    await vi.advanceTimersByTimeAsync(200);
    expect(editor.state.get()).toMatchObject({ isSaving: true, isSlow: true });
    // 200 + 300 = 500 ms, the moment of the refusal. The unsaved edit must outlast it, so the user
    // can try again.
    await vi.advanceTimersByTimeAsync(300);
    expect(editor.state.get()).toMatchObject({
      strategy: { enabled: false },
      isSaving: false,
      isSlow: false,
      errorText: 'refused',
    });
    expect(notify.error).toHaveBeenCalledWith('保存策略失败');
  });
});

it('saves of a proxy only what was edited', async () => {
  const preset = { id: 'p', name: 'Old', scheme: 'http', host: 'a', port: 1, hasPassword: true } as const;
  const browser = createInAppBrowser();
  const sent: BrowserProxyPresetInput[] = [];
  // The store's preset is newer than the one being opened: its host is 'b' instead of 'a', and it
  // has a username.
  const state = atom({ ...browser.state.get(), proxyPresets: [{ ...preset, host: 'b', username: 'ann' }] });
  const presets = createProxyPresets({
    ...browser,
    state,
    refreshProxies: async () => {},
    async saveProxyPreset(input) {
      sent.push(input);
      return { presets: [], defaultPresetId: null };
    },
  });
  presets.edit(preset);
  presets.change({ name: 'New' });
  await presets.save();
  // Only the name was edited, so host and username come from the store. Sending the opened copy
  // whole would have put 'a' back.
  expect(sent).toEqual([{ id: 'p', name: 'New', scheme: 'http', host: 'b', port: 1, username: 'ann' }]);

  // Another window has deleted it: that is said before it is created anew.
  presets.edit(preset);
  state.set({ ...state.get(), proxyPresets: [] });
  await presets.save();
  // The first save after the deletion sends nothing, so the count is still 1, and it sets an error
  // that mentions deleting.
  expect([sent.length, presets.state.get().error]).toEqual([1, expect.stringContaining('删除')]);
  await presets.save();
  // The second save creates the preset without an id, from the copy that was opened, hence host
  // 'a' and no username.
  expect(sent[1]).toEqual({ name: 'Old', scheme: 'http', host: 'a', port: 1 });
});

it('clears caches and drafts, but nothing that the user has arranged', () => {
  // Keys that must survive. Some end in a changing part such as ':s1' or '.p1', so they can't all
  // be recognised by comparing whole names.
  const arranged = {
    'kyt.theme': 'dark',
    'tessarin.user.preferences': '{}',
    'tessarin.space.agent-groups.v1:s1': '[]',
    'tessarin.space.agent-ungrouped-order.v1:s1': '[]',
    'tessarin.work.team_board_layout.v1:local': '{}',
    'tessarin.last_used_model_choice': '{}',
    'tessarin.project.model_choice.p1': '{}',
    'tessarin.assistant_model_choice': '{}',
  };
  // removeItem sits on the prototype, so Object.keys lists just the stored entries, as it does for
  // a real Storage. As an own property it would be taken for a key and removed.
  const storage: Storage = Object.assign(
    Object.create({ removeItem: (key: string) => delete storage[key] }),
    {
      ...arranged,
      'tessarin:composer_drafts:v1:chat@window': '{}',
    },
  );
  clearStorage(storage);
  // Spreading copies own properties only, which leaves removeItem out of the comparison.
  expect({ ...storage }).toEqual(arranged);
});
