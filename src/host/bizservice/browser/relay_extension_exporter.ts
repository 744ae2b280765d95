import { createHash, randomBytes } from 'node:crypto';
import { join, resolve } from 'node:path';
import {
  buildRelayWsUrl,
  formatRelayPairingText,
  validateRelayPort,
} from '../../../shared/api/browser_relay_address';
import {
  type BrowserRelayConfig,
  type BrowserRelayExportInput,
  type BrowserRelayExportResult,
  type BrowserRelayPairingInfo,
  DEFAULT_RELAY_HOST,
  DEFAULT_RELAY_PORT,
  MAX_RELAY_PORT,
  MIN_RELAY_PORT,
} from '../../../shared/api/browser_relay_records';
import type { JsonRecord } from '../../../shared/api/json_record';
import { isNonBlankText, textOrNull } from '../../../shared/api/json_value';
import {
  exportRelayExtensionDirectory,
  RELAY_EXTENSION_DIR_NAME,
  type RelayExtensionValidation,
  resolveRelayExtensionSourceDir,
} from '../../call/browser/relay_extension_files';
import type { KeychainCipher } from '../../call/storage/keychain_cipher';
import { atomicWriteJson, readJsonForChange, readJsonRecord } from '../../common/json_file';
import { requestTexts } from '../../common/texts/request_texts';

interface RelayExtensionExporterOptions {
  dataDir: string;
  cipher: KeychainCipher;
  /** The folder with the application's own files, the extension among them. */
  resourcesPath: string;
  isPackaged: boolean;
  environment?: NodeJS.ProcessEnv;
}

/** The relay's settings as they lie on the disk. The token is there only when the keychain has sealed it. */
interface RelayConfigRecord {
  schemaVersion: 1;
  port: number;
  encryptedToken?: string;
  tokenSha256: string;
  tokenUpdatedAt: string;
  lastExportDir: string | null;
  lastExportedAt: string | null;
}

interface LoadedConfig {
  record: RelayConfigRecord;
  token: string;
}

const TOKEN_PREFIX = 'kyt_relay_';
const MASK = '••••';

const generateRelayPairToken = () => `${TOKEN_PREFIX}${randomBytes(24).toString('base64url')}`;
const hashRelayPairToken = (token: string) => createHash('sha256').update(token).digest('hex');

export function maskRelayPairToken(token: string): string {
  const text = token.trim();
  if (!text) return requestTexts().noRelayToken;
  if (text.length <= 14) return `${text.slice(0, 4)}${MASK}`;
  return `${text.startsWith(TOKEN_PREFIX) ? TOKEN_PREFIX : text.slice(0, 6)}${MASK}${text.slice(-4)}`;
}

/**
 * All that the user's own browser needs to serve agents: the relay's port, the token with which its extension pairs,
 * and the extension itself, copied to where that browser can load it.
 */
export class RelayExtensionExporter {
  private readonly configFile: string;
  private readonly defaultExportDir: string;
  /** Kept only here while the keychain is out of reach. */
  private unsealedToken = '';

  constructor(private readonly options: RelayExtensionExporterOptions) {
    const dataDir = resolve(options.dataDir);
    this.configFile = join(dataDir, 'core', 'browser_relay.json');
    this.defaultExportDir = join(dataDir, 'browser', 'relay-extension');
  }

  /** The port alone, which can be told whatever has become of the token. */
  getPort(): number {
    return readPort(readJsonRecord(this.configFile) ?? {});
  }

  /** The folder in which the extension lies, or would go. */
  getLastExportDir(): string {
    return describeKnown(readJsonRecord(this.configFile) ?? {}).lastExportDir ?? this.defaultExportDir;
  }

  getConfig(): BrowserRelayConfig {
    return this.toConfigDto(this.load());
  }

  /**
   * For the broker, which gets no more of the token than this; nothing until there is one. It is asked for at each start,
   * which can't wait for a keychain that the user has to open.
   */
  getTokenSha256(): string | undefined {
    const { tokenSha256, plainToken } = readJsonRecord(this.configFile) ?? {};
    if (isNonBlankText(plainToken)) return hashRelayPairToken(plainToken.trim());
    return isNonBlankText(tokenSha256) ? tokenSha256 : undefined;
  }

  getPairingInfo(): BrowserRelayPairingInfo {
    const { record, token } = this.load();
    const { port } = record;
    const info = { host: DEFAULT_RELAY_HOST, port, wsUrl: buildRelayWsUrl(port), pairToken: token };
    return { ...info, pairingText: formatRelayPairingText(info) };
  }

  /** Needs nothing of the old token, so it also helps when that can't be read any more. */
  rotateToken(): BrowserRelayConfig {
    const known = readJsonForChange(this.configFile) ?? {};
    return this.toConfigDto(
      this.store({ ...describeKnown(known), tokenUpdatedAt: now() }, generateRelayPairToken()),
    );
  }

  updatePort(port: unknown): BrowserRelayConfig {
    if (typeof port !== 'number' || !validateRelayPort(port))
      throw new Error(
        `[RELAY_INVALID_PORT] Port must be an integer between ${MIN_RELAY_PORT} and ${MAX_RELAY_PORT}`,
      );
    return this.change({ port });
  }

  exportExtension({ targetDir, overwrite }: BrowserRelayExportInput): BrowserRelayExportResult {
    const result = exportRelayExtensionDirectory({
      sourceDir: this.findSource().sourceDir,
      targetDir: this.resolveExportTarget(targetDir),
      managedDir: this.defaultExportDir,
      overwrite,
    });
    this.change({ lastExportDir: result.targetDir, lastExportedAt: result.exportedAt });
    return result;
  }

  /** An earlier version exported into another folder of the data directory. */
  private resolveExportTarget(folder: string | undefined): string {
    const target = folder?.trim() ? resolve(folder.trim()) : this.defaultExportDir;
    const earlierDefault = join(resolve(this.options.dataDir), 'browser-relay-extension');
    return target === earlierDefault ? this.defaultExportDir : target;
  }

  private findSource(): RelayExtensionValidation {
    const { environment = process.env, isPackaged, resourcesPath } = this.options;
    const named = environment.TESSARIN_RELAY_EXTENSION_DIR?.trim();
    return resolveRelayExtensionSourceDir([
      ...(named ? [named] : []),
      join(resourcesPath, 'extensions', RELAY_EXTENSION_DIR_NAME),
      // An installed application takes nothing from wherever it was started.
      ...(isPackaged ? [] : [join(process.cwd(), 'extensions', RELAY_EXTENSION_DIR_NAME)]),
    ]);
  }

  private change(changes: Partial<RelayConfigRecord>): BrowserRelayConfig {
    const { record, token } = this.load();
    const changed = { ...record, ...changes };
    atomicWriteJson(this.configFile, changed, { isPrivate: true });
    return this.toConfigDto({ record: changed, token });
  }

  /** Puts the file right where it is damaged, says something else than is true, or holds the token in the clear. */
  private load(): LoadedConfig {
    const file = readJsonForChange(this.configFile) ?? {};
    const known = describeKnown(file);
    const token = this.readToken(file);
    const isSound =
      file.port === known.port &&
      file.tokenSha256 === hashRelayPairToken(token) &&
      file.plainToken === undefined &&
      (typeof file.encryptedToken === 'string' || !this.options.cipher.isAvailable());
    if (!isSound) return this.store(known, token);
    const encryptedToken = textOrNull(file.encryptedToken) ?? undefined;
    return { record: { ...known, encryptedToken, tokenSha256: hashRelayPairToken(token) }, token };
  }

  private readToken({ encryptedToken, plainToken, tokenSha256 }: JsonRecord): string {
    if (isNonBlankText(encryptedToken)) {
      if (!this.options.cipher.isAvailable())
        throw new Error(
          '[RELAY_CRYPTO_UNAVAILABLE] An encrypted relay pair token exists but decryption is unavailable',
        );
      return this.options.cipher.decrypt(encryptedToken);
    }
    if (isNonBlankText(plainToken)) return plainToken.trim();
    if (this.unsealedToken && hashRelayPairToken(this.unsealedToken) === tokenSha256)
      return this.unsealedToken;
    return generateRelayPairToken();
  }

  private store(
    known: Omit<RelayConfigRecord, 'encryptedToken' | 'tokenSha256'>,
    token: string,
  ): LoadedConfig {
    const { cipher } = this.options;
    const { schemaVersion, port, ...rest } = known;
    const isSealed = cipher.isAvailable();
    const record: RelayConfigRecord = {
      schemaVersion,
      port,
      ...(isSealed && { encryptedToken: cipher.encrypt(token) }),
      tokenSha256: hashRelayPairToken(token),
      ...rest,
    };
    atomicWriteJson(this.configFile, record, { isPrivate: true });
    this.unsealedToken = isSealed ? '' : token;
    return { record, token };
  }

  private toConfigDto({ record, token }: LoadedConfig): BrowserRelayConfig {
    const { port, tokenUpdatedAt, encryptedToken, lastExportDir, lastExportedAt } = record;
    return {
      host: DEFAULT_RELAY_HOST,
      port,
      wsUrl: buildRelayWsUrl(port),
      tokenConfigured: token !== '',
      tokenMasked: maskRelayPairToken(token),
      tokenUpdatedAt,
      encrypted: Boolean(encryptedToken),
      defaultExportDir: this.defaultExportDir,
      lastExportDir,
      lastExportedAt,
      extensionVersion: this.findVersion(),
    };
  }

  private findVersion(): string | null {
    try {
      return this.findSource().extensionVersion ?? null;
    } catch {
      return null;
    }
  }
}

const now = () => new Date().toISOString();

function readPort({ port }: JsonRecord): number {
  return typeof port === 'number' && validateRelayPort(port) ? port : DEFAULT_RELAY_PORT;
}

/** The file's members beside the token. */
function describeKnown(file: JsonRecord): Omit<RelayConfigRecord, 'encryptedToken' | 'tokenSha256'> {
  const { tokenUpdatedAt, lastExportDir, lastExportedAt } = file;
  return {
    schemaVersion: 1,
    port: readPort(file),
    tokenUpdatedAt: isNonBlankText(tokenUpdatedAt) ? tokenUpdatedAt : now(),
    lastExportDir: isNonBlankText(lastExportDir) ? resolve(lastExportDir.trim()) : null,
    lastExportedAt: textOrNull(lastExportedAt),
  };
}
