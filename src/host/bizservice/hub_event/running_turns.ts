import { recordOf } from '../../../shared/api/json_record';
import { endsTurn, kindOfEvent } from '../../../shared/api/sessions/event_kind';
import { firstText, type HubEvent } from './hub_event';
import { findSession } from './session_event_relay';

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

  /** Events get lost, so the daemon has the last word: `readActivity` asks it for a session. */
  async isAny(readActivity: (sessionId: string) => Promise<unknown>): Promise<boolean> {
    const running = await Promise.all(
      [...this.sessionIds].map(async (sessionId) => {
        const activity = await readActivity(sessionId).catch(() => undefined);
        const isRunning = recordOf(activity).running !== false;
        if (!isRunning) this.sessionIds.delete(sessionId);
        return isRunning;
      }),
    );
    return running.includes(true);
  }
}
