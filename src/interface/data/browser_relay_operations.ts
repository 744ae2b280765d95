/*
 * Offers the relay's operations over whichever transport is current: the one set here, else the
 * bridge's. The choice is made anew at each call. Where the needed member is missing, reads answer
 * with an empty status or null, exports and tab actions describe the failure in their result, and
 * changes of token or port throw. Copying text at the end stands apart and needs no transport.
 */
import type { ReraviziVesktop } from '../../shared/api/bridge/bridge_table';
import { createEmptyRelayStatus, validateRelayPort } from '../../shared/api/browser_relay_address';
import type {
  BrowserRelayConfig,
  BrowserRelayDetachInput,
  BrowserRelayExportInput,
  BrowserRelayExportResult,
  BrowserRelayPairingInfo,
  BrowserRelayStatus,
  BrowserRelayTabInput,
  RelayActionResult,
} from '../../shared/api/browser_relay_records';
import { inLocale } from '../texts/bilingual_text';
import { getBridge } from './bridge_access';
import { writeClipboardText } from './clipboard_operations';
import { getPage } from './page';
import { revealInFinder } from './resource_operations';

/** The connection to the relay between the agents and the user's own browser. */
export type BrowserRelayTransport = Partial<ReraviziVesktop['browserRelay']>;

const UNAVAILABLE = { zh: '当前桌面桥接尚未就绪', en: 'The desktop application isn’t ready yet.' };

let transportOverride: BrowserRelayTransport | null = null;

/**
 * Null gives the bridge its place back. Listeners registered earlier stay with the transport they
 * were registered on, so set this before subscribing.
 */
export function setBrowserRelayTransport(transport: BrowserRelayTransport | null): void {
  transportOverride = transport;
}

export function getBrowserRelayTransport(): BrowserRelayTransport | null {
  // The two are not merged: an override that lacks a member hides the bridge's member of that
  // name.
  return transportOverride ?? getBridge()?.browserRelay ?? null;
}

export function isBrowserRelayAvailable(): boolean {
  // Says only that there is a transport. An override without a single member counts too, so an
  // operation may still find its own member missing.
  return getBrowserRelayTransport() !== null;
}

export async function getBrowserRelayStatus(): Promise<BrowserRelayStatus> {
  return getBrowserRelayTransport()?.getStatus?.() ?? createEmptyRelayStatus();
}

export function onBrowserRelayStatusChanged(callback: (status: BrowserRelayStatus) => void): () => void {
  return getBrowserRelayTransport()?.onStatusChanged?.(callback) ?? (() => {});
}

export async function getBrowserRelayConfig(): Promise<BrowserRelayConfig | null> {
  return getBrowserRelayTransport()?.getConfig?.() ?? null;
}

export async function revealBrowserRelayToken(): Promise<BrowserRelayPairingInfo | null> {
  return getBrowserRelayTransport()?.revealToken?.() ?? null;
}

export async function getBrowserRelayPairingInfo(): Promise<BrowserRelayPairingInfo | null> {
  // A transport that lacks this member may still reveal the token, which answers with the same
  // kind of record; with neither, the result is null.
  return getBrowserRelayTransport()?.getPairingInfo?.() ?? revealBrowserRelayToken();
}

/** The browsers that are paired have to learn the new token. */
export async function rotateBrowserRelayToken(): Promise<BrowserRelayConfig> {
  // The member is taken off its object and called alone, as in the port change and the folder
  // reveal below, so a transport's functions must not depend on `this`.
  const rotate = getBrowserRelayTransport()?.rotateToken;
  if (!rotate) throw new Error(inLocale(UNAVAILABLE));
  return rotate();
}

export async function updateBrowserRelayPort(port: number): Promise<BrowserRelayConfig> {
  // Comes before the search for a transport, so a bad number gets its own message even without the
  // desktop: 80 stops here, 2000 goes on.
  if (!validateRelayPort(port))
    throw new Error(
      inLocale({ zh: '请输入 1024 到 65535 之间的有效端口号', en: 'Enter a port between 1024 and 65535.' }),
    );
  const update = getBrowserRelayTransport()?.updatePort;
  if (!update) throw new Error(inLocale(UNAVAILABLE));
  return update(port);
}

/** Puts the extension's folder where the user can load it into the browser. */
export async function exportBrowserRelayExtension(
  input: BrowserRelayExportInput = {},
): Promise<BrowserRelayExportResult> {
  return (
    getBrowserRelayTransport()?.exportExtension?.(input) ?? {
      ok: false,
      sourceDir: '',
      targetDir: input.targetDir ?? '',
      copiedFiles: [],
      exportedAt: new Date().toISOString(),
      error: inLocale(UNAVAILABLE),
    }
  );
}

export async function revealBrowserRelayExtension(folder?: string): Promise<boolean> {
  const reveal = getBrowserRelayTransport()?.revealExportDir;
  if (reveal) return reveal(folder);
  // With the transport's member, even a missing folder is passed on for it to settle. Here a
  // missing or blank one gives false; trimming serves only this test, and the folder goes on as it
  // was given.
  return folder?.trim() ? revealInFinder(folder) : false;
}

export async function activateBrowserRelayTab(input: BrowserRelayTabInput): Promise<RelayActionResult> {
  return getBrowserRelayTransport()?.activateTab?.(input) ?? { ok: false, error: inLocale(UNAVAILABLE) };
}

export async function detachBrowserRelayTab(input: BrowserRelayDetachInput): Promise<RelayActionResult> {
  return getBrowserRelayTransport()?.detachTab?.(input) ?? { ok: false, error: inLocale(UNAVAILABLE) };
}

/** Copies through the host; the page's own clipboard helps where that fails or is missing. */
export async function copyRelayText(text: string): Promise<void> {
  try {
    await writeClipboardText(text);
  } catch (error) {
    const clipboard = getPage()?.navigator.clipboard;
    // With no second way to copy, the first error is the one that explains the failure, so it is
    // thrown on. If the page's clipboard fails as well, its error takes over.
    if (!clipboard?.writeText) throw error;
    await clipboard.writeText(text);
  }
}
