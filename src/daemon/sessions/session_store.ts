import { rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { notFound } from '../common/refusal';
import { JsonFile } from '../state/json_file';
import { newId } from '../state/new_id';
import { RecentMap } from '../state/recent_map';
import type { Compaction, NewMessage, SessionHistory, SessionRecord } from './session_records';

interface SessionIndex {
  readonly sessions: readonly SessionRecord[];
}

const isIndex = (value: unknown): value is SessionIndex => isRecord(value) && Array.isArray(value.sessions);
const isHistory = (value: unknown): value is SessionHistory =>
  isRecord(value) && Array.isArray(value.messages) && Array.isArray(value.compactions);

/** So many are held in memory. */
const MOST_HISTORIES = 100;

/** Every session in one index; each history in a file of its own, read when it is first needed. */
export class SessionStore {
  private readonly index: JsonFile<SessionIndex>;
  private readonly histories = new RecentMap<JsonFile<SessionHistory>>(MOST_HISTORIES);
  /** Of the index as it was when a session was last looked for: jobs leave thousands of them behind. */
  private byId: { sessions: readonly SessionRecord[]; map: ReadonlyMap<string, SessionRecord> } | undefined;

  constructor(private readonly folder: string) {
    this.index = new JsonFile(join(folder, 'sessions.json'), isIndex, () => ({ sessions: [] }));
  }

  all(): readonly SessionRecord[] {
    return this.index.value.sessions;
  }

  /** The sessions of a project that are in use, the oldest first. */
  list(projectId: string): SessionRecord[] {
    return this.all().filter((session) => session.projectId === projectId && !session.archived);
  }

  create(projectId: string, title: string): SessionRecord {
    const now = Date.now();
    const session: SessionRecord = {
      sessionId: newId('ses'),
      projectId,
      title,
      createdAtUnixMs: now,
      updatedAtUnixMs: now,
      archived: false,
    };
    this.index.replace({ sessions: [...this.all(), session] });
    return session;
  }

  find(sessionId: string): SessionRecord | undefined {
    const sessions = this.all();
    if (this.byId?.sessions !== sessions) {
      this.byId = { sessions, map: new Map(sessions.map((session) => [session.sessionId, session])) };
    }
    return this.byId.map.get(sessionId);
  }

  /** The session; refuses an unknown id, and one of another project when a project is named. */
  require(sessionId: string, projectId: string | null = null): SessionRecord {
    const session = this.find(sessionId);
    if (!session || (projectId !== null && session.projectId !== projectId)) {
      throw notFound({ zh: '会话', en: 'Session' }, sessionId);
    }
    return session;
  }

  remove(session: SessionRecord): void {
    this.index.replace({ sessions: this.all().filter(({ sessionId }) => sessionId !== session.sessionId) });
    this.histories.delete(session.sessionId);
    rmSync(this.historyPath(session), { force: true });
  }

  history(session: SessionRecord): SessionHistory {
    return this.historyFile(session).value;
  }

  /** For overviews, from which one damaged conversation must not take all others: that one has no history. */
  findHistory(session: SessionRecord): SessionHistory | undefined {
    try {
      return this.history(session);
    } catch {
      return undefined;
    }
  }

  /** Nothing is written before the first message. */
  historyBytes(session: SessionRecord): number {
    return statSync(this.historyPath(session), { throwIfNoEntry: false })?.size ?? 0;
  }

  /** All of them, or none. */
  append(session: SessionRecord, ...added: readonly NewMessage[]): void {
    const { messages, nextSeq } = this.history(session);
    const numbered = added.map((message, index) => ({ ...message, seq: nextSeq + index }));
    this.change(session, { messages: [...messages, ...numbered], nextSeq: nextSeq + added.length });
  }

  /**
   * Empties the session for its next turns, and keeps what was said in an archived one. The numbering goes on, so no
   * cursor or id comes up twice.
   */
  clear(session: SessionRecord): void {
    const { messages, compactions, nextSeq } = this.history(session);
    if (messages.length > 0) {
      const archived = { ...session, sessionId: newId('ses'), archived: true };
      this.historyFile(archived).replace({ messages, compactions, nextSeq, revision: 1 });
      this.index.replace({ sessions: [...this.all(), archived] });
    }
    this.change(session, { messages: [], compactions: [] });
  }

  addCompaction(session: SessionRecord, compaction: Compaction): void {
    this.change(session, { compactions: [...this.history(session).compactions, compaction] });
  }

  private change(session: SessionRecord, changes: Partial<SessionHistory>): void {
    const file = this.historyFile(session);
    // The time comes first: without the change it does no harm, but a change without it would count as refused.
    const touch = (other: SessionRecord) =>
      other.sessionId === session.sessionId ? { ...other, updatedAtUnixMs: Date.now() } : other;
    this.index.replace({ sessions: this.all().map(touch) });
    file.replace({ ...file.value, ...changes, revision: file.value.revision + 1 });
  }

  private historyFile(session: SessionRecord): JsonFile<SessionHistory> {
    let file = this.histories.get(session.sessionId);
    if (!file) {
      const createFirst = () => ({ messages: [], nextSeq: 0, compactions: [], revision: 0 });
      file = new JsonFile(this.historyPath(session), isHistory, createFirst);
      this.histories.set(session.sessionId, file);
    }
    return file;
  }

  private historyPath(session: SessionRecord): string {
    return join(this.folder, 'histories', `${session.sessionId}.json`);
  }
}
