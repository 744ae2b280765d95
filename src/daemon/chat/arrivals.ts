import type { SessionRecord } from '../sessions/session_records';

/** Keeps the order in which a conversation is spoken to while a message waits for the folder of a file that it names. */
export class Arrivals {
  /** Of each conversation where something waits. */
  private readonly latest = new Map<string, Promise<unknown>>();

  /** Resolves once the folders have answered and everything before it was taken; undefined where nothing has to wait. */
  waitFor({ sessionId }: SessionRecord, folders?: Promise<void>): Promise<unknown> | undefined {
    const earlier = this.latest.get(sessionId);
    return folders ? this.note(sessionId, Promise.all([earlier, folders])) : earlier;
  }

  /** Acts after what waits now, and has what comes later wait for that; undefined where nothing waits. */
  follow<Result>(session: SessionRecord, act: () => Promise<Result>): Promise<Result> | undefined {
    const earlier = this.waitFor(session);
    return earlier && this.note(session.sessionId, earlier.then(act));
  }

  private note<Result>(sessionId: string, arrival: Promise<Result>): Promise<Result> {
    const settled = arrival.catch(() => {});
    this.latest.set(sessionId, settled);
    void settled.then(() => {
      if (this.latest.get(sessionId) === settled) this.latest.delete(sessionId);
    });
    return arrival;
  }
}
