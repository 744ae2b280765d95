/*
 * Asks the owned daemon for its spaces over HTTP, checks the answer and hands the list to the
 * application menu. Listing throws on any failure after logging it; refreshing catches that and
 * leaves the menu as it stands. A counter shared by all refreshes decides whose list may still be
 * used.
 */
import { isRecord } from '../../../shared/api/json_record';
import type { AppLocale } from '../../../shared/api/locale';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import { askDaemon, daemonAddress } from '../../call/daemon_http/daemon_request';
import type { MenuSpace, WindowAdapter } from '../../call/window/window_adapter';
import { type HttpExchange, logEvent, logHttpExchange, newRequestId } from '../../common/logger';

const SPACE_LIST_PATH = '/api/v1/space/list';
const LOGGED_FAILURE_LENGTH = 300;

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
    // The id passes on untrimmed, since trimming only tests it for being blank: `' a '` stays `' a
    // '`. A name of spaces is accepted and becomes empty.
    return { id: space.id, name: space.name.trim() };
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
    // Having no daemon is no failure: the empty list goes on to the menu and clears the spaces
    // shown there.
    if (!endpoint?.daemonUrl || !endpoint.token) return [];
    const requestId = newRequestId('space');
    const startedAt = performance.now();
    const log = (outcome: HttpExchange) => {
      const durationMs = Math.round(performance.now() - startedAt);
      const url = daemonAddress(endpoint, SPACE_LIST_PATH);
      logHttpExchange('space', { requestId, method: 'ListSpaces', url, durationMs, ...outcome });
    };
    try {
      const headers = { 'x-request-id': requestId };
      const { isSuccess, status, text } = await askDaemon(endpoint, { path: SPACE_LIST_PATH, headers });
      if (!isSuccess) throw new Error(text.trim() || `Failed to list spaces (${status})`);
      // Logged before the body is read, so a successful status with a bad body leaves two entries
      // under the same request id, this one and the error.
      log({ status });
      return readSpaces(JSON.parse(text));
    } catch (error) {
      log({ error: String(error).slice(0, LOGGED_FAILURE_LENGTH) });
      throw error;
    }
  }

  /** Never fails. Of overlapping refreshes only the latest changes the menu. */
  async refreshApplicationMenuSpaces(locale?: AppLocale): Promise<void> {
    this.latestRefresh += 1;
    const refresh = this.latestRefresh;
    try {
      const spaces = await this.listOwnedDaemonSpaces();
      // Compared after the wait, as a newer refresh may have begun meanwhile: number 1 returning
      // when the counter is at 2 builds nothing.
      if (refresh === this.latestRefresh) this.menu.buildApplicationMenu(locale, { spaces });
    } catch (error) {
      logEvent('warn', 'space', 'space menu refresh failed; keeping current menu', { error: String(error) });
    }
  }
}
