import { isRecord } from '../../../shared/api/json_record';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import type { MenuSpace, WindowAdapter } from '../../call/window/window_adapter';
import { logEvent, logHttpExchange, newRequestId } from '../../common/logger';

const UNNAMED_SPACE = '未命名';

/** One bad entry fails the whole list: a menu with half the spaces would look complete. */
function readSpaces(body: unknown): MenuSpace[] {
  if (!isRecord(body) || !Array.isArray(body.spaces))
    throw new Error('Space list response is missing spaces');
  return body.spaces.map((space: unknown) => {
    if (
      !isRecord(space) ||
      typeof space.id !== 'string' ||
      space.id.trim() === '' ||
      typeof space.name !== 'string'
    )
      throw new Error('Space list response contains an invalid space');
    return { id: space.id, name: space.name.trim() || UNNAMED_SPACE };
  });
}

/** Keeps the menu's list of spaces in step with the owned daemon. */
export class SpaceMenuService {
  private latestRefresh = 0;

  constructor(
    private readonly menu: Pick<WindowAdapter, 'buildApplicationMenu'>,
    private readonly getOwnedDaemon: () => DaemonEndpoint | undefined,
  ) {}

  async listOwnedDaemonSpaces(): Promise<MenuSpace[]> {
    const endpoint = this.getOwnedDaemon();
    if (!endpoint?.daemonUrl || !endpoint.token) return [];
    const requestId = newRequestId('space');
    const url = `${endpoint.daemonUrl.replace(/\/$/, '')}/api/v1/space/list`;
    const exchange = { requestId, method: 'ListSpaces', url };
    const startedAt = Date.now();
    const durationMs = () => Date.now() - startedAt;
    try {
      const response = await fetch(url, {
        headers: { Authorization: `Bearer ${endpoint.token}`, 'x-request-id': requestId },
      });
      if (!response.ok) {
        const body = await response.text().catch(() => '');
        logHttpExchange('space', {
          ...exchange,
          status: response.status,
          durationMs: durationMs(),
          error: body.slice(0, 300),
        });
        throw new Error(body.trim() || `Failed to list spaces (${response.status})`);
      }
      logHttpExchange('space', { ...exchange, status: response.status, durationMs: durationMs() });
      return readSpaces(await response.json());
    } catch (error) {
      logHttpExchange('space', { ...exchange, durationMs: durationMs(), error: String(error) });
      throw error;
    }
  }

  /** Never fails. Of overlapping refreshes only the latest changes the menu. */
  async refreshApplicationMenuSpaces(locale: string): Promise<void> {
    this.latestRefresh += 1;
    const refresh = this.latestRefresh;
    try {
      const spaces = await this.listOwnedDaemonSpaces();
      if (refresh === this.latestRefresh) this.menu.buildApplicationMenu(locale, { spaces });
    } catch (error) {
      logEvent('warn', 'space', 'space menu refresh failed; keeping current menu', { error: String(error) });
    }
  }
}
