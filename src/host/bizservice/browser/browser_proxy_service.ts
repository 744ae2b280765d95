import { createHash, randomUUID } from 'node:crypto';
import { isIPv6 } from 'node:net';
import type { LoginChallenge, LoginCredentials, ProxyRules } from '../../../platform/view_port';
import type {
  BrowserProxyPresetDto,
  BrowserProxyPresetInput,
  BrowserProxySettings,
} from '../../../shared/api/browser_records';
import type { BrowserProxyInfo } from '../../../shared/api/browser_tabs';
import { messageOf } from '../../../shared/api/failure';
import {
  type BrowserProxyStorage,
  findProxyScheme,
  isProxyPort,
  type ProxyPresetsDocument,
  type StoredProxyPreset,
} from '../../call/storage/browser_proxy_storage';
import type { KeychainCipher } from '../../call/storage/keychain_cipher';
import { redactProxyAddress } from '../../common/proxy_credentials';
import { proxyTexts } from '../../common/texts/proxy_texts';
import { DIRECT_TAB_PROXY } from '../../domainservice/browser/browser_tab';
import {
  buildProxyRules,
  computeProxyPartition,
  formatRedactedProxyEndpoint,
  type ParsedProxyUrl,
  type ProxyEndpoint,
  parseProxyUrl,
} from '../../domainservice/browser/proxy_endpoint';

/** A tab's way to the network, with all that the browser needs for it. */
export interface ResolvedBrowserProxy {
  info: BrowserProxyInfo;
  /** Without rules the session follows the system. */
  rules: ProxyRules | undefined;
}

/** A preset as somebody has entered it. */
export type ProxyPresetRequest = Omit<BrowserProxyPresetInput, 'scheme' | 'port'> & {
  scheme: string;
  port: unknown;
};

interface BrowserProxyServiceOptions {
  storage: BrowserProxyStorage;
  cipher: KeychainCipher;
  now?(): number;
}

/** A proxy that refuses a login asks again at once; the same answer would go round in circles. */
const AUTH_RETRY_COOLDOWN_MS = 3000;
/** Sends even the own computer's addresses through the proxy. */
const EVERYTHING_THROUGH_PROXY = '<-loopback>';

function createDirectProxy(): ResolvedBrowserProxy {
  return { info: { ...DIRECT_TAB_PROXY }, rules: undefined };
}

/** The proxies that tabs can go through: the user's presets, the one for new tabs, and any address. */
export class BrowserProxyService {
  private readonly credentials = new Map<string, LoginCredentials & { fingerprint: string }>();
  private readonly lastAnswers = new Map<string, { atMs: number; fingerprint: string }>();
  private readonly now: () => number;

  constructor(private readonly options: BrowserProxyServiceOptions) {
    this.now = options.now ?? Date.now;
  }

  listSettings(): BrowserProxySettings {
    return toSettings(this.options.storage.readDocument());
  }

  upsertPreset(input: ProxyPresetRequest): BrowserProxySettings {
    const { username, bypassRules, password, ...checked } = checkInput(input);
    const id = input.id?.trim() || randomUUID();
    const written = this.options.storage.updateDocument((document) => {
      const { presets } = document;
      const name = checked.name.toLowerCase();
      if (presets.some((other) => other.id !== id && other.name.toLowerCase() === name))
        throw new Error(`[PROXY_DUPLICATE_NAME] ${proxyTexts().takenName(checked.name)}`);
      const known = presets.find((other) => other.id === id);
      const preset: StoredProxyPreset = {
        id,
        ...checked,
        username,
        passwordCiphertext: password === undefined ? known?.passwordCiphertext : this.seal(password),
        bypassRules,
      };
      return {
        ...document,
        presets: known ? presets.map((other) => (other === known ? preset : other)) : [...presets, preset],
      };
    });
    this.clearPartitionAuthState(computeProxyPartition({ ...checked, username, bypassRules }).partition);
    return toSettings(written);
  }

  deletePreset(id: string): BrowserProxySettings {
    let removed: StoredProxyPreset | undefined;
    const written = this.options.storage.updateDocument((document) => {
      removed = document.presets.find((preset) => preset.id === id.trim());
      return { ...document, presets: document.presets.filter((preset) => preset !== removed) };
    });
    if (removed) {
      const { partition } = computeProxyPartition(removed);
      this.credentials.delete(partition);
      this.clearPartitionAuthState(partition);
    }
    return toSettings(written);
  }

  setDefaultPreset(presetId: string | null): BrowserProxySettings {
    const defaultPresetId = presetId?.trim() || null;
    const written = this.options.storage.updateDocument((document) => {
      if (defaultPresetId !== null && !document.presets.some(({ id }) => id === defaultPresetId))
        throw new Error(`[PROXY_NOT_FOUND] ${proxyTexts().noDefault(defaultPresetId)}`);
      return { ...document, defaultPresetId };
    });
    return toSettings(written);
  }

  /** Takes nothing for the default preset, `direct`, a preset's id or name, or a proxy's address. */
  resolveProxy(spec?: string | null): ResolvedBrowserProxy {
    const wanted = spec?.trim() ?? '';
    if (wanted.toLowerCase() === 'direct') return createDirectProxy();
    const { presets, defaultPresetId } = this.options.storage.readDocument();
    if (!wanted) {
      const preset = presets.find(({ id }) => id === defaultPresetId);
      return preset ? this.resolveFromPreset(preset) : createDirectProxy();
    }
    const preset =
      presets.find(({ id }) => id === wanted) ??
      presets.find(({ name }) => name.toLowerCase() === wanted.toLowerCase());
    if (preset) return this.resolveFromPreset(preset);
    if (wanted.includes('://')) return this.resolveFromCustomUrl(parseProxyUrl(wanted));
    throw new Error(`[PROXY_NOT_FOUND] ${proxyTexts().notFound(redactProxyAddress(wanted))}`);
  }

  /** Whoever got through may be asked again. */
  clearPartitionAuthState(partition: string): void {
    for (const key of this.lastAnswers.keys())
      if (key.startsWith(`${partition}::`)) this.lastAnswers.delete(key);
  }

  /** Answers a proxy that wants a login; nothing when it can't or has just refused the same one. */
  handleProxyLogin({ partition, isProxy, host, port }: LoginChallenge): LoginCredentials | undefined {
    const known = this.credentials.get(partition);
    if (!isProxy || !known) return undefined;
    const { username, password, fingerprint } = known;
    const key = `${partition}::${host.toLowerCase()}:${port}`;
    const last = this.lastAnswers.get(key);
    const atMs = this.now();
    if (last?.fingerprint === fingerprint && atMs - last.atMs < AUTH_RETRY_COOLDOWN_MS) return undefined;
    this.lastAnswers.set(key, { atMs, fingerprint });
    return { username, password };
  }

  private resolveFromPreset(preset: StoredProxyPreset): ResolvedBrowserProxy {
    const { id, name, passwordCiphertext, bypassRules } = preset;
    if (passwordCiphertext && !this.options.cipher.isAvailable())
      throw new Error(`[PROXY_CRYPTO_UNAVAILABLE] ${proxyTexts().cannotUnseal}`);
    const password = passwordCiphertext && this.unseal(passwordCiphertext);
    const label = `${name} (${formatRedactedProxyEndpoint(preset)})`;
    const identity = { mode: 'preset', label, presetId: id, presetName: name } as const;
    return this.resolveEndpoint(preset, password, identity, bypassRules);
  }

  private resolveFromCustomUrl(parsed: ParsedProxyUrl): ResolvedBrowserProxy {
    const label = formatRedactedProxyEndpoint(parsed);
    const identity = { mode: 'custom', label, presetId: null, presetName: null } as const;
    return this.resolveEndpoint(parsed, parsed.password, identity);
  }

  private resolveEndpoint(
    endpoint: ProxyEndpoint,
    password: string | undefined,
    identity: Omit<BrowserProxyInfo, 'proxyKey' | 'partition'>,
    bypass = EVERYTHING_THROUGH_PROXY,
  ): ResolvedBrowserProxy {
    const key = computeProxyPartition(endpoint);
    const { username } = endpoint;
    if (username || password) this.rememberPartitionCredentials(key.partition, { username, password });
    else this.credentials.delete(key.partition);
    return { info: { ...identity, ...key }, rules: { server: buildProxyRules(endpoint), bypass } };
  }

  private rememberPartitionCredentials(
    partition: string,
    { username = '', password = '' }: Partial<LoginCredentials>,
  ): void {
    const fingerprint = createHash('sha256').update(`${username}\0${password}`).digest('hex').slice(0, 12);
    const isNew = this.credentials.get(partition)?.fingerprint !== fingerprint;
    this.credentials.set(partition, { username, password, fingerprint });
    if (isNew) this.clearPartitionAuthState(partition);
  }

  private seal(password: string): string | undefined {
    if (!password) return undefined;
    if (!this.options.cipher.isAvailable())
      throw new Error(`[PROXY_CRYPTO_UNAVAILABLE] ${proxyTexts().cannotSeal}`);
    return this.options.cipher.encrypt(password);
  }

  private unseal(passwordCiphertext: string): string {
    try {
      return this.options.cipher.decrypt(passwordCiphertext);
    } catch (error) {
      if (messageOf(error).startsWith('[PROXY_')) throw error;
      // Another key has sealed it: the presets were copied from another computer, or the keychain is a new one.
      throw new Error(`[PROXY_CRYPTO_INVALID] ${proxyTexts().foreignPassword}`);
    }
  }
}

function checkInput(input: ProxyPresetRequest) {
  const texts = proxyTexts();
  const name = input.name.trim();
  if (!name) throw new Error(`[PROXY_INVALID] ${texts.noName}`);
  const scheme = findProxyScheme(input.scheme);
  if (!scheme) throw new Error(`[PROXY_INVALID] ${texts.unknownPresetScheme(input.scheme)}`);
  const host = input.host
    .trim()
    .replace(/^\[|\]$/g, '')
    .toLowerCase();
  // Else a port or a login that was entered with the host would be stored and shown as a part of it.
  if (!host || /[\s/@]/.test(host) || (host.includes(':') && !isIPv6(host)))
    throw new Error(`[PROXY_INVALID] ${texts.invalidHost(redactProxyAddress(input.host))}`);
  const { port } = input;
  if (!isProxyPort(port)) throw new Error(`[PROXY_INVALID] ${texts.invalidPort(port)}`);
  return {
    name,
    scheme,
    host,
    port,
    username: input.username?.trim() || undefined,
    bypassRules: input.bypassRules?.trim() || undefined,
    password: input.password,
  };
}

function toSettings({ presets, defaultPresetId }: ProxyPresetsDocument): BrowserProxySettings {
  return { presets: presets.map(toPresetDto), defaultPresetId };
}

/** The preset without its password, which never leaves the host. */
function toPresetDto(stored: StoredProxyPreset): BrowserProxyPresetDto {
  const { id, name, scheme, host, port, passwordCiphertext, username, bypassRules } = stored;
  return {
    id,
    name,
    scheme,
    host,
    port,
    hasPassword: Boolean(passwordCiphertext),
    ...(username && { username }),
    ...(bypassRules && { bypassRules }),
  };
}
