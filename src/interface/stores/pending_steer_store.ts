import { map } from 'nanostores';
import { parseRecord, recordOf, recordsOf, textOf } from '../../shared/api/json_record';
import { finiteOrNull, trimmed } from '../../shared/api/json_value';
import type { AgUiStreamEvent, QueueState } from '../../shared/api/sessions/types';
import { type PageStorage, pageStorage } from './page_storage';

/** A message for the running turn that the agent hasn't taken in yet. */
interface PendingSteer {
  /** The daemon's id; until that is known, the same as `clientPendingId`. */
  steerId: string;
  clientPendingId?: string;
  sessionId: string;
  turnId?: string;
  content: string;
  fileNames?: readonly string[];
  source?: string;
  createdAtUnixMs: number;
  /** The daemon has yet to answer what became of it; the end of a turn doesn't tell. */
  isSending?: boolean;
}

type Text = string | null | undefined;

interface PendingSteerInput {
  sessionId: Text;
  content: Text;
  steerId?: Text;
  clientPendingId?: Text;
  turnId?: Text;
  fileNames?: readonly string[];
  source?: Text;
  createdAtUnixMs?: number | null;
  isSending?: boolean;
}

type SteerEvent = Partial<
  Pick<
    AgUiStreamEvent,
    | 'sessionId'
    | 'threadId'
    | 'turnId'
    | 'steerId'
    | 'steerContent'
    | 'textDelta'
    | 'source'
    | 'createdAtUnixMs'
    | 'timestampUnixMs'
  >
> & { content?: unknown };

const MAX_CONSUMED_IDS = 512;

const storedKeyOf = (sessionId: string) => `tessarin.session.pending_steers.${sessionId}` as const;

const positive = (value: unknown) => {
  const number = finiteOrNull(value);
  return number !== null && number > 0 ? number : null;
};
const isLocal = ({ steerId, clientPendingId }: PendingSteer) => steerId === clientPendingId;
const isOfTurn = (steer: PendingSteer, turnId: string) => !steer.turnId || steer.turnId === turnId;

const steerFileNames = ({ content }: SteerEvent): string[] =>
  recordsOf(content).flatMap((part) => (part.type === 'text' ? [] : textOf(part, 'name') || []));

export function steerEventText({ steerContent, textDelta, content }: SteerEvent): string {
  const parts = Array.isArray(content) ? content.map(recordOf) : [];
  const partTexts = parts.filter(({ type }) => type === 'text').map(({ text }) => text ?? '');
  return [steerContent, textDelta, content, partTexts.join('')].map(trimmed).find(Boolean) ?? '';
}

/**
 * The steers of every session, oldest first. The composer, the daemon's answer and the stream's events tell of
 * the same steer under different ids and in any order; here they become one.
 */
export function createPendingSteerStore(storage: PageStorage = pageStorage) {
  /** By session id; components subscribe to the key that they show. */
  const steers = map<Record<string, readonly PendingSteer[] | undefined>>({});
  /** Ids of steers that are over, the latest last: a late event must not bring them back. */
  const consumed = new Set<string>();
  let localCount = 0;

  function markConsumed(...ids: (string | undefined)[]): void {
    for (const id of ids) {
      if (!id) continue;
      consumed.delete(id);
      consumed.add(id);
    }
    for (const oldest of consumed) {
      if (consumed.size <= MAX_CONSUMED_IDS) break;
      consumed.delete(oldest);
    }
  }

  const getPendingSteers = (sessionId: string): readonly PendingSteer[] => steers.get()[sessionId] ?? [];

  const readStored = (sessionId: string) =>
    recordsOf(parseRecord(storage.read(storedKeyOf(sessionId)) ?? '')?.steers);

  function setList(sessionId: string, list: readonly PendingSteer[]): void {
    const known = [...getPendingSteers(sessionId), ...list];
    // An earlier page may have stored more of the same turn, which this one has still to resume.
    const unread = readStored(sessionId).filter(
      ({ steerId, turnId }) =>
        !consumed.has(String(steerId)) &&
        !known.some((steer) => steer.steerId === steerId) &&
        known.some((steer) => isOfTurn(steer, String(turnId))),
    );
    const sorted = [...list].sort((left, right) => left.createdAtUnixMs - right.createdAtUnixMs);
    steers.setKey(sessionId, sorted.length > 0 ? sorted : undefined);
    const told = [...unread, ...sorted.filter((steer) => !isLocal(steer))];
    if (told.length > 0) storage.write(storedKeyOf(sessionId), JSON.stringify({ steers: told }));
    else storage.remove(storedKeyOf(sessionId));
  }

  /** Those that the session's turn has still to take in, in a page that was loaded meanwhile: the stream has told them. */
  function resumePendingSteers(sessionId: string, turnId: string): void {
    for (const steer of readStored(sessionId)) {
      if (steer.turnId !== turnId) continue;
      const [steerId, content, source] = [
        textOf(steer, 'steerId'),
        textOf(steer, 'content'),
        textOf(steer, 'source'),
      ];
      const createdAtUnixMs = positive(steer.createdAtUnixMs);
      const fileNames = Array.isArray(steer.fileNames) ? steer.fileNames.map(String) : [];
      // The same steer may already show as one on its way.
      const local = getPendingSteers(sessionId).find((other) => isLocal(other) && other.content === content);
      upsertPendingSteer({
        sessionId,
        turnId,
        steerId,
        clientPendingId: local?.clientPendingId,
        content,
        fileNames,
        source,
        createdAtUnixMs,
      });
    }
  }

  /** Puts a steer in the place of those that turned out to be the same. */
  function replace(same: readonly (PendingSteer | undefined)[], steer: PendingSteer): PendingSteer {
    const others = getPendingSteers(steer.sessionId).filter((other) => !same.includes(other));
    setList(steer.sessionId, [...others, steer]);
    return steer;
  }

  /** Takes steers out of a session's list for good. */
  function consume(sessionId: string, isOver: (steer: PendingSteer) => boolean): PendingSteer[] {
    const list = getPendingSteers(sessionId);
    const over = list.filter(isOver);
    if (over.length === 0) return over;
    for (const { steerId, clientPendingId } of over) markConsumed(steerId, clientPendingId);
    setList(
      sessionId,
      list.filter((steer) => !over.includes(steer)),
    );
    return over;
  }

  function upsertPendingSteer(input: PendingSteerInput): PendingSteer | null {
    const sessionId = trimmed(input.sessionId);
    const content = trimmed(input.content);
    const steerId = trimmed(input.steerId);
    let clientPendingId = trimmed(input.clientPendingId);
    if (!sessionId || !content || consumed.has(steerId) || consumed.has(clientPendingId)) return null;
    if (!steerId && !clientPendingId) {
      localCount += 1;
      clientPendingId = `pending-steer-local-${Date.now()}-${localCount}`;
    }

    const list = getPendingSteers(sessionId);
    const sameSteer = list.find((steer) => steer.steerId === steerId);
    const sameClient = list.find((steer) => clientPendingId && steer.clientPendingId === clientPendingId);
    const known = sameSteer ?? sameClient;
    const createdAtUnixMs = positive(input.createdAtUnixMs) ?? Date.now();
    clientPendingId ||= known?.clientPendingId ?? '';
    const turnId = trimmed(input.turnId) || known?.turnId;
    const source = trimmed(input.source) || known?.source;
    const fileNames = input.fileNames?.length ? input.fileNames : known?.fileNames;
    return replace([sameSteer, sameClient], {
      steerId: steerId || clientPendingId,
      ...(clientPendingId && { clientPendingId }),
      sessionId,
      ...(turnId && { turnId }),
      content,
      ...(fileNames && { fileNames }),
      ...(source && { source }),
      createdAtUnixMs: Math.min(known?.createdAtUnixMs ?? createdAtUnixMs, createdAtUnixMs),
      ...(input.isSending && { isSending: true }),
    });
  }

  function applySteerEvent(event: SteerEvent): PendingSteer | null {
    const sessionId = trimmed(event.sessionId) || trimmed(event.threadId);
    const content = steerEventText(event);
    const steerId = trimmed(event.steerId);
    const turnId = trimmed(event.turnId);
    const source = trimmed(event.source);
    const createdAtUnixMs = positive(event.createdAtUnixMs) ?? positive(event.timestampUnixMs) ?? Date.now();
    if (!sessionId || !content || consumed.has(steerId)) return null;

    const list = getPendingSteers(sessionId);
    const known =
      list.find((steer) => steer.steerId === steerId) ??
      list.find((steer) => steerId && isLocal(steer) && steer.content === content);
    if (!known) {
      const fileNames = steerFileNames(event);
      return upsertPendingSteer({ sessionId, content, steerId, turnId, fileNames, source, createdAtUnixMs });
    }
    const { isSending: _, ...told } = known;
    return replace([known], {
      ...told,
      steerId,
      content,
      ...(turnId && { turnId }),
      ...(source && { source }),
      createdAtUnixMs,
    });
  }

  /** Moves a session's steers, or only the one with the id, to the session that the daemon named instead. */
  function rekeyPendingSteers(fromSessionId: Text, toSessionId: Text, steerOrClientId?: Text): void {
    const [from, to, id] = [fromSessionId, toSessionId, steerOrClientId].map(trimmed);
    if (!from || !to || from === to) return;
    const list = getPendingSteers(from);
    const moved = list.filter((steer) => !id || steer.clientPendingId === id || steer.steerId === id);
    if (moved.length === 0) return;
    setList(
      from,
      list.filter((steer) => !moved.includes(steer)),
    );
    for (const steer of moved) {
      const { steerId, clientPendingId, content } = steer;
      const same = getPendingSteers(to).find(
        (other) =>
          other.steerId === steerId ||
          (clientPendingId && other.clientPendingId === clientPendingId) ||
          (isLocal(steer) && !isLocal(other) && other.content === content),
      );
      if (!same) {
        upsertPendingSteer({ ...steer, sessionId: to, steerId: isLocal(steer) ? null : steerId });
      } else if (clientPendingId && !same.clientPendingId) {
        replace([same], { ...same, clientPendingId });
      }
    }
  }

  /** Removes the one steer that is meant and answers it. */
  function consumePendingSteer(
    input: Partial<
      Pick<PendingSteerInput, 'sessionId' | 'steerId' | 'clientPendingId' | 'content' | 'turnId'>
    >,
  ): PendingSteer | null {
    const steerId = trimmed(input.steerId);
    const clientPendingId = trimmed(input.clientPendingId);
    const turnId = trimmed(input.turnId);
    // The end of one steer is told again and again; only the first time can it mean a steer without its id.
    const content = consumed.has(steerId) ? '' : trimmed(input.content);
    markConsumed(steerId, clientPendingId);

    const sessionId = trimmed(input.sessionId);
    const sessionIds = steers.get()[sessionId] ? [sessionId] : Object.keys(steers.get());
    for (const id of sessionIds) {
      const list = getPendingSteers(id);
      const sameContent = list.filter(
        (steer) => content && steer.content === content && (!steerId || isLocal(steer)),
      );
      const found =
        list.find((steer) => steer.steerId === steerId) ??
        list.find(
          (steer) => clientPendingId && [steer.clientPendingId, steer.steerId].includes(clientPendingId),
        ) ??
        sameContent.find((steer) => !turnId || isOfTurn(steer, turnId)) ??
        sameContent[0];
      if (found) return consume(id, (steer) => steer === found)[0] ?? null;
    }
    return null;
  }

  /** Removes what a turn has taken in: the steers with the ids, or else all of the turn. */
  function consumeTurnSteers(input: {
    sessionId?: Text;
    turnId?: Text;
    steerIds?: readonly string[] | null;
  }): PendingSteer[] {
    const sessionId = trimmed(input.sessionId);
    const turnId = trimmed(input.turnId);
    const steerIds = (input.steerIds ?? []).map(trimmed).filter(Boolean);
    markConsumed(...steerIds);
    return (sessionId ? [sessionId] : Object.keys(steers.get())).flatMap((id) =>
      consume(id, (steer) => {
        if (steer.isSending) return false;
        const isInTurn = turnId !== '' && isOfTurn(steer, turnId);
        if (steerIds.length > 0) return steerIds.includes(steer.steerId) || (isInTurn && isLocal(steer));
        return turnId ? isInTurn : sessionId !== '';
      }),
    );
  }

  function clearPendingSteers(sessionId: Text, turnId?: Text): void {
    const turn = trimmed(turnId);
    consume(trimmed(sessionId), (steer) => !steer.isSending && (!turn || isOfTurn(steer, turn)));
  }

  /** The daemon made queued messages of steers that their turn no longer took in. */
  function dropSteersRecycledToQueue({ sessionId, items }: QueueState): void {
    for (const { sourceSteerId: steerId, content } of items ?? []) {
      if (steerId) consumePendingSteer({ sessionId, steerId, content });
    }
  }

  return {
    steers,
    getPendingSteers,
    resumePendingSteers,
    upsertPendingSteer,
    applySteerEvent,
    rekeyPendingSteers,
    consumePendingSteer,
    consumeTurnSteers,
    clearPendingSteers,
    dropSteersRecycledToQueue,
  };
}

export const pendingSteerStore = createPendingSteerStore();
export const {
  getPendingSteers,
  resumePendingSteers,
  upsertPendingSteer,
  applySteerEvent,
  rekeyPendingSteers,
  consumePendingSteer,
  consumeTurnSteers,
  clearPendingSteers,
  dropSteersRecycledToQueue,
} = pendingSteerStore;
