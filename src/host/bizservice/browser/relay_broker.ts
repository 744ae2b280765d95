/*
 * Carries the relay's settings and tab actions to the daemon over HTTP and turns its answers into
 * values the window can use. The exporter supplies the port and the token's digest. Status queries
 * and tab actions first try to bring the window's connection up, while a reload after a settings
 * change uses the link as it stands. A refused reload throws, and the other calls turn a refusal
 * into a log line, an error status or a failed result.
 */
import { randomUUID } from 'node:crypto';
import { createEmptyRelayStatus } from '../../../shared/api/browser_relay_address';
import type {
  BrowserRelayDetachInput,
  BrowserRelayStatus,
  RelayActionResult,
} from '../../../shared/api/browser_relay_records';
import { messageOf } from '../../../shared/api/failure';
import { parseRecord } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import { askDaemon, type DaemonAnswer } from '../../call/daemon_http/daemon_request';
import { normalizeRelayConnectionStatus } from '../../domainservice/browser/relay_status';
import type { WindowConnection } from '../window/window_binding';
import type { RelayExtensionExporter } from './relay_extension_exporter';

const ROUTE = '/api/v1/browser/relay';
const ANSWER_LIMIT_MS = 10_000;

/**
 * Takes the first text that isn't blank, in the order error, message, raw body. A body of
 * {"message":"busy"} gives "busy", and an empty body with status 503 gives "HTTP 503".
 */
function explainRefusal({ status, text }: DaemonAnswer): string {
  const { error, message } = parseRecord(text) ?? {};
  return [error, message, text.trim()].find(isNonBlankText) ?? `HTTP ${status}`;
}

/** The daemon's relay, through which agents use tabs of the user's own browser. */
export class RelayBroker {
  constructor(private readonly exporter: RelayExtensionExporter) {}

  /**
   * Makes the broker listen on the port and take the token that are set now. Answers its new status, and nothing as long
   * as there is no token with which anybody could pair.
   */
  async reload(endpoint: DaemonEndpoint): Promise<BrowserRelayStatus | undefined> {
    const tokenSha256 = this.exporter.getTokenSha256();
    if (!tokenSha256) return undefined;
    const body = { port: this.exporter.getPort(), tokenSha256 };
    const answer = await this.ask(endpoint, 'reload', body);
    if (!answer.isSuccess) throw new Error(explainRefusal(answer));
    return normalizeRelayConnectionStatus(parseRecord(answer.text));
  }

  /** Never fails: without a link the broker learns of the change when there is one again. */
  async reloadIfConnected({ isFullyConnected, daemonUrl, token }: WindowConnection): Promise<void> {
    // Doesn't try to connect, unlike the calls that go through connect.
    if (!isFullyConnected || !daemonUrl) return;
    await this.reload({ daemonUrl, token }).catch((error) =>
      console.warn('[browser-relay] daemon hot reload skipped:', messageOf(error)),
    );
  }

  /** Never fails. */
  async getStatus(connection: WindowConnection): Promise<BrowserRelayStatus> {
    // Made before the connection attempt, so updatedAt tells when the question was asked, not when
    // it failed.
    const offline = { ...createEmptyRelayStatus(this.exporter.getPort()), updatedAt: Date.now() };
    const endpoint = await this.connect(connection);
    if (!endpoint) return offline;
    try {
      const answer = await this.ask(endpoint, 'status');
      // A daemon that answers with a refusal is reported as an error with its reason, whereas one
      // that can't be asked at all counts as offline.
      if (!answer.isSuccess) return { ...offline, state: 'error', lastError: explainRefusal(answer) };
      return normalizeRelayConnectionStatus(parseRecord(answer.text)) ?? offline;
    } catch {
      return offline;
    }
  }

  /** Never fails: the answer says what went wrong. */
  async changeTabs(
    connection: WindowConnection,
    action: 'activate' | 'detach',
    { tabId, connectionId, browserId, all }: BrowserRelayDetachInput,
  ): Promise<RelayActionResult> {
    const endpoint = await this.connect(connection);
    if (!endpoint) return { ok: false, error: 'Daemon connection unavailable' };
    // The connection's id goes first, and a blank one gives way: ' ' with browserId 'b1' sends
    // 'b1' under both names.
    const browser = connectionId?.trim() || browserId?.trim();
    // Tab id 0 is kept because the check is against undefined. The object is there even when
    // empty, so ask sends a POST.
    const body = {
      ...(tabId !== undefined && { tabId }),
      ...(browser && { connectionId: browser, browserId: browser }),
      ...(all && { all, detachAll: all }),
    };
    try {
      const answer = await this.ask(endpoint, `tabs/${action}`, body);
      const { ok, success } = parseRecord(answer.text) ?? {};
      // A successful HTTP answer can still say no in its body. Flags that are absent count as
      // consent, so an empty body is a success.
      if (answer.isSuccess && ok !== false && success !== false) return { ok: true };
      return { ok: false, error: explainRefusal(answer) };
    } catch (error) {
      return { ok: false, error: messageOf(error) };
    }
  }

  private async connect(connection: WindowConnection): Promise<DaemonEndpoint | undefined> {
    if (!connection.isFullyConnected) await connection.ensureConnected().catch(() => undefined);
    // Read after the wait, since connecting may have changed them. These values decide, not the
    // outcome of ensureConnected.
    const { isFullyConnected, daemonUrl, token } = connection;
    return isFullyConnected && daemonUrl ? { daemonUrl, token } : undefined;
  }

  private ask(endpoint: DaemonEndpoint, path: string, body?: object): Promise<DaemonAnswer> {
    return askDaemon(endpoint, {
      method: body ? 'POST' : 'GET',
      path: `${ROUTE}/${path}`,
      body,
      headers: { 'x-request-id': `relay_${randomUUID().slice(0, 8)}` },
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    });
  }
}
