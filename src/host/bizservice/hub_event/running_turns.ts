import { parseRecord, recordOf } from '../../../shared/api/json_record';
import { endsTurn, kindOfEvent } from '../../../shared/api/sessions/event_kind';
import type { DaemonEndpoint } from '../../call/connect_rpc/daemon_channel';
import { askDaemon, hostServiceCall } from '../../call/daemon_http/daemon_request';
import { firstText, type HubEvent } from './hub_event';
import { findSession } from './session_event_relay';

/** A daemon that doesn't say in time what it does is taken for one at work. */
const ACTIVITY_LIMIT_MS = 1_000;

async function isAtWork(endpoint: DaemonEndpoint, sessionId: string): Promise<boolean> {
  const signal = AbortSignal.timeout(ACTIVITY_LIMIT_MS);
  const request = { ...hostServiceCall('GetTeamActivity', { sessionId }), signal };
  const { status, text } = await askDaemon(endpoint, request);
  const answer = parseRecord(text);
  // There is no work in a session that was deleted since.
  return status !== 404 && recordOf(answer?.data ?? answer).running !== false;
}

/** The sessions in which the daemon is at work, whoever has asked for it. */
export class RunningTurns {
  private readonly sessionIds = new Set<string>();

  notice({ name, payload, content }: HubEvent): void {
    const fields = recordOf(content);
    const { sessionId } = findSession(fields, payload);
    const event = {
      eventType: firstText(payload.type, payload.eventType) ?? name,
      memberId: firstText(fields.memberId, payload.memberId),
    };
    if (!sessionId) return;
    if (kindOfEvent(event) === 'turn_started') this.sessionIds.add(sessionId);
    else if (endsTurn(event)) this.sessionIds.delete(sessionId);
  }

  /** Events get lost, so the daemon has the last word. */
  async isAny(endpoint: DaemonEndpoint | undefined): Promise<boolean> {
    if (!endpoint) return false;
    const running = await Promise.all(
      [...this.sessionIds].map(async (sessionId) => {
        const isRunning = await isAtWork(endpoint, sessionId).catch(() => true);
        if (!isRunning) this.sessionIds.delete(sessionId);
        return isRunning;
      }),
    );
    return running.includes(true);
  }
}
