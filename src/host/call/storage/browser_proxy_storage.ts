/*
 * Keeps the proxy presets in one JSON file that is read anew on each call, with no copy held in
 * memory. Every document passes through the same clean-up after reading, and once more after a
 * change and before writing, so a change starts from well-formed presets and can't store malformed
 * ones. Passwords are neither sealed nor unsealed here: `passwordCiphertext` is kept as it comes.
 */
import { join, resolve } from 'node:path';
import { type BrowserProxyScheme, PROXY_SCHEMES } from '../../../shared/api/browser_records';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { atomicWriteJson, readJsonForChange, readJsonRecord } from '../../common/json_file';

export interface StoredProxyPreset {
  id: string;
  name: string;
  scheme: BrowserProxyScheme;
  host: string;
  port: number;
  username?: string;
  passwordCiphertext?: string;
  bypassRules?: string;
}

export interface ProxyPresetsDocument {
  version: 1;
  defaultPresetId: string | null;
  presets: StoredProxyPreset[];
}

export function findProxyScheme(text: string): BrowserProxyScheme | undefined {
  // Answers the list's own entry, so the spelling stored is the list's, whatever the case or outer
  // spaces of the input.
  return PROXY_SCHEMES.find((scheme) => scheme === text.trim().toLowerCase());
}

export function isProxyPort(port: unknown): port is number {
  // Refuses numbers written as text, such as '8080', as well as 0 and 65,536.
  return Number.isInteger(port) && Number(port) >= 1 && Number(port) <= 65_535;
}

/** The file with the user's proxy presets. Their passwords stand in it only sealed. */
export class BrowserProxyStorage {
  private readonly dataDir: string;

  constructor(
    dataDir: string,
    private readonly environment: NodeJS.ProcessEnv = process.env,
  ) {
    this.dataDir = resolve(dataDir);
  }

  resolveFile(): string {
    // Looked up on each call. A blank value counts as unset, and a relative one is resolved
    // against the working directory.
    const named = this.environment.TESSARIN_BROWSER_PROXIES_FILE?.trim();
    return named ? resolve(named) : join(this.dataDir, 'core', 'browser_proxies.json');
  }

  /** Empty when there is no document that can be read; entries that mean nothing are left out. */
  readDocument(): ProxyPresetsDocument {
    return sanitizeDocument(readJsonRecord(this.resolveFile()));
  }

  /** Answers the document as it was written. */
  updateDocument(change: (document: ProxyPresetsDocument) => ProxyPresetsDocument): ProxyPresetsDocument {
    const file = this.resolveFile();
    // An entry that the change makes invalid is dropped without an error; callers can see that
    // only in the returned document.
    const document = sanitizeDocument({ ...change(sanitizeDocument(readJsonForChange(file))) });
    atomicWriteJson(file, document, { isPrivate: true });
    return document;
  }
}

function sanitizeDocument({ presets: raw, defaultPresetId }: JsonRecord = {}): ProxyPresetsDocument {
  const entries: unknown[] = Array.isArray(raw) ? raw : [];
  // Keeps the order and any repeated ids; the search for the default then takes the first match.
  const presets = entries.map(sanitizeStoredPreset).filter((preset) => preset !== null);
  // The default must name a preset that survived: if 'b' is the default but its port is 0, the
  // preset goes and the default becomes null.
  const defaultPreset =
    typeof defaultPresetId === 'string' ? presets.find(({ id }) => id === defaultPresetId.trim()) : undefined;
  return { version: 1, defaultPresetId: defaultPreset?.id ?? null, presets };
}

/** Nothing for an entry that no proxy can be made of. */
function sanitizeStoredPreset(raw: unknown): StoredProxyPreset | null {
  if (!isRecord(raw)) return null;
  const { id, name, host, port, username, passwordCiphertext, bypassRules } = raw;
  const scheme = typeof raw.scheme === 'string' ? findProxyScheme(raw.scheme) : undefined;
  if (!isNonBlankText(id) || !isNonBlankText(name) || !isNonBlankText(host)) return null;
  if (!scheme || !isProxyPort(port)) return null;
  // Optional fields are left out when empty. The user name and sealed password keep their outer
  // spaces, which may belong to them; the other texts are trimmed.
  return {
    id: id.trim(),
    name: name.trim(),
    scheme,
    host: host.trim(),
    port,
    ...(typeof username === 'string' && username && { username }),
    ...(typeof passwordCiphertext === 'string' && passwordCiphertext && { passwordCiphertext }),
    ...(isNonBlankText(bypassRules) && { bypassRules: bypassRules.trim() }),
  };
}
