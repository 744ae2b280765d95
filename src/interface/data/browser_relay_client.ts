/*
 * Builds a relay transport that prefers the window's own relay and decides so for each member at
 * each call. Where a member is missing, status and tab actions go over HTTP to the server of the
 * page, and their failures become ordinary answers. The remaining members have no route there, so
 * they reject or give a harmless answer.
 */
import { createEmptyRelayStatus } from '../../shared/api/browser_relay_address';
import type { BrowserRelayStatus, RelayActionResult } from '../../shared/api/browser_relay_records';
import { messageOf } from '../../shared/api/failure';
import type { BrowserRelayTransport } from './browser_relay_operations';
import { getPage } from './page';

const RELAY_ADDRESS = '/api/v1/browser/relay/';

/**
 * The address names no host, so it resolves against the page's own. A missing page rejects, which
 * both callers catch.
 */
async function fetchRelay(path: string, options?: RequestInit): Promise<Response> {
  const page = getPage();
  if (!page) throw new Error('There is no page to ask from.');
  return page.fetch(RELAY_ADDRESS + path, options);
}

async function fetchStatus(): Promise<BrowserRelayStatus> {
  try {
    const response = await fetchRelay('status');
    // The await has to stand inside the try: a body that is not JSON would otherwise reject past
    // the catch instead of ending in the empty status.
    if (response.ok) return await response.json();
  } catch {
    // Nobody there: the relay is off.
  }
  return createEmptyRelayStatus();
}

async function changeTab(action: 'activate' | 'detach', input: object): Promise<RelayActionResult> {
  try {
    const response = await fetchRelay(`tabs/${action}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(input),
    });
    // A refusal by the server is told by its status, such as 'HTTP 404', while a request that
    // never got through carries the message of its error.
    return response.ok ? { ok: true } : { ok: false, error: `HTTP ${response.status}` };
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  }
}

/**
 * Its result type is never, so it fits behind any member below, whatever that member answers.
 */
async function unavailable(): Promise<never> {
  throw new Error('Browser relay bridge unavailable');
}

/** The transport of the running interface: the window's bridge, else the server that the page came from. */
export function createBrowserRelayClient(): Required<BrowserRelayTransport> {
  // Read again at each call, so a relay that appears after the client was made is still used.
  const relay = (): BrowserRelayTransport => getPage()?.reraviziVesktop?.browserRelay ?? {};
  return {
    // The fallback is for a missing member: a promise that the relay returns is passed on even if
    // it rejects, and no request follows.
    getStatus: async () => relay().getStatus?.() ?? fetchStatus(),
    onStatusChanged: (callback) => relay().onStatusChanged?.(callback) ?? (() => {}),
    getConfig: async () => relay().getConfig?.() ?? unavailable(),
    revealToken: async () => relay().revealToken?.() ?? unavailable(),
    getPairingInfo: async () => relay().getPairingInfo?.() ?? unavailable(),
    rotateToken: async () => relay().rotateToken?.() ?? unavailable(),
    updatePort: async (port) => relay().updatePort?.(port) ?? unavailable(),
    exportExtension: async (input) => relay().exportExtension?.(input) ?? unavailable(),
    revealExportDir: async (folder) => relay().revealExportDir?.(folder) ?? false,
    activateTab: async (input) => relay().activateTab?.(input) ?? changeTab('activate', input),
    detachTab: async (input) => relay().detachTab?.(input) ?? changeTab('detach', input),
  };
}
