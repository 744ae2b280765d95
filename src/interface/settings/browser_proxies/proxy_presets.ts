import { atom, readonlyType } from 'nanostores';
import type {
  BrowserProxyPresetDto,
  BrowserProxyPresetInput,
  BrowserProxyScheme,
} from '../../../shared/api/browser_records';
import type { InAppBrowser } from '../../browser/in_app_browser';
import { withOwnChanges } from '../../data/own_changes';
import { stableStringify } from '../../data/shared_reads';
import { notify } from '../../design/notify';
import { formatMessage as t } from '../../texts/message_formatter';
import { createScreenTexts } from '../../texts/screen_texts';

const LAST_PORT = 65_535;

const { getTexts } = createScreenTexts({
  'zh-CN': {
    wrongPort: '端口必须为 1–65535 整数',
    gone: '此代理已在别处删除。再次保存会将其重新创建。',
  },
  'en-US': {
    wrongPort: 'The port must be a whole number from 1 to 65535',
    gone: 'This proxy was deleted elsewhere. Save again to create it anew.',
  },
});

/** A preset as the user writes it. */
export interface ProxyDraft {
  /** Absent in a new preset. */
  readonly id?: string;
  readonly name: string;
  readonly scheme: BrowserProxyScheme;
  readonly host: string;
  readonly port: string;
  readonly username: string;
  /** Only a new one: the stored one never leaves the host. */
  readonly password: string;
  readonly hasPassword: boolean;
  readonly clearsPassword: boolean;
  readonly bypassRules: string;
}

const NEW_PRESET: ProxyDraft = {
  name: '',
  scheme: 'socks5',
  host: '127.0.0.1',
  port: '1080',
  username: '',
  password: '',
  hasPassword: false,
  clearsPassword: false,
  bypassRules: '',
};

const openPreset = ({
  port,
  username = '',
  bypassRules = '',
  ...preset
}: BrowserProxyPresetDto): ProxyDraft => ({
  ...NEW_PRESET,
  ...preset,
  port: String(port),
  username,
  bypassRules,
});

/** Nothing while the port is none. */
function toPresetInput(draft: ProxyDraft): BrowserProxyPresetInput | null {
  const port = Number.parseInt(draft.port, 10);
  if (!(port >= 1 && port <= LAST_PORT)) return null;
  const username = draft.username.trim();
  const bypassRules = draft.bypassRules.trim();
  return {
    ...(draft.id && { id: draft.id }),
    name: draft.name.trim(),
    scheme: draft.scheme,
    host: draft.host.trim(),
    port,
    ...(username && { username }),
    // Without one the stored password stays; blanks at its ends may belong to it.
    ...(draft.clearsPassword ? { password: '' } : draft.password && { password: draft.password }),
    ...(bypassRules && { bypassRules }),
  };
}

interface ProxyPresetsState {
  /** The preset in the editor, while that is open. */
  readonly draft: ProxyDraft | null;
  readonly error: string | null;
}

type Browser = Pick<
  InAppBrowser,
  'state' | 'refreshProxies' | 'clearProxyError' | 'saveProxyPreset' | 'deleteProxyPreset' | 'setDefaultProxy'
>;

const isSame = (left: ProxyDraft, right: ProxyDraft) => stableStringify(left) === stableStringify(right);

/** Keeps the proxies that tabs can take. Failures of the host stand in the browser's `proxyError`. */
export function createProxyPresets(browser: Browser) {
  const state = atom<ProxyPresetsState>({ draft: null, error: null });
  const isDefaultSaved = atom(false);
  /** The preset in the editor as it was when that opened. */
  let opened = NEW_PRESET;

  function edit(draft: ProxyDraft | null): void {
    browser.clearProxyError();
    state.set({ draft, error: null });
  }

  /** The host stores presets whole, and another window may have changed this one; nothing when it has deleted it. */
  async function withLatest(draft: ProxyDraft): Promise<ProxyDraft | null> {
    if (!draft.id) return draft;
    await browser.refreshProxies();
    const latest = browser.state.get().proxyPresets.find(({ id }) => id === draft.id);
    return latest ? withOwnChanges(openPreset(latest), opened, draft) : null;
  }

  async function changeHost(change: Promise<unknown>, onDone: () => void): Promise<void> {
    const isDone = await change.then(
      () => true,
      () => false,
    );
    if (isDone) onDone();
  }

  return {
    state: readonlyType(state),
    hasChanges: () => !isSame(state.get().draft ?? opened, opened),
    /** Whether the user has chosen another default here. */
    isDefaultSaved: readonlyType(isDefaultSaved),

    /** The card has come into view. What is being written is still there. */
    open(): void {
      isDefaultSaved.set(false);
      void browser.refreshProxies();
    },

    create(): void {
      opened = NEW_PRESET;
      edit(opened);
    },
    edit(preset: BrowserProxyPresetDto): void {
      opened = openPreset(preset);
      edit(opened);
    },
    close: () => edit(null),

    change(changes: Partial<ProxyDraft>): void {
      const { draft, error } = state.get();
      if (draft) state.set({ draft: { ...draft, ...changes }, error });
    },

    async save(): Promise<void> {
      const { draft } = state.get();
      if (!draft) return;
      const input = toPresetInput(draft);
      state.set({ draft, error: input ? null : getTexts().wrongPort });
      if (!input) return;
      const latest = await withLatest(draft);
      if (!latest) {
        const { id: _gone, ...anew } = draft;
        state.set({ draft: { ...anew, hasPassword: false }, error: getTexts().gone });
        return;
      }
      const merged = toPresetInput(latest) ?? input;
      await changeHost(browser.saveProxyPreset(merged), () => {
        edit(null);
        notify.success(t('settings.space.browserProxySavedToast'));
      });
    },

    remove: (presetId: string) =>
      changeHost(browser.deleteProxyPreset(presetId), () => {
        if (state.get().draft?.id === presetId) edit(null);
        notify.success(t('settings.space.browserProxyDeletedToast'));
      }),

    /** `null` stands for the direct way. */
    async setDefault(presetId: string | null): Promise<void> {
      if (presetId === browser.state.get().defaultProxyPresetId) return;
      isDefaultSaved.set(false);
      await changeHost(browser.setDefaultProxy(presetId), () => isDefaultSaved.set(true));
    },
  };
}

export type ProxyPresets = ReturnType<typeof createProxyPresets>;
