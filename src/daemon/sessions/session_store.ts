import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from '../server/refusal';
import { isRecord } from '../server/request_fields';
import { JsonFile } from '../state/json_file';
import { newId } from '../state/new_id';
import type { SessionHistory, SessionRecord, StoredMessage } from './session_records';

interface SessionIndex {
  sessions: SessionRecord[];
}

const isIndex = (value: unknown): value is SessionIndex => isRecord(value) && Array.isArray(value.sessions);
const isHistory = (value: unknown): value is SessionHistory =>
  isRecord(value) && Array.isArray(value.messages) && typeof value.revision === 'number';

/** Every session in one index; each history in a file of its own, read when it is first needed. */
export class SessionStore {
  private readonly index: JsonFile<SessionIndex>;
  private readonly histories = new Map<string, JsonFile<SessionHistory>>();

  constructor(private readonly folder: string) {
    this.index = new JsonFile(join(folder, 'sessions.json'), isIndex, () => ({ sessions: [] }));
  }

  /** The sessions of a project, the one used last first. */
  list(projectId: string): SessionRecord[] {
    return this.index.value.sessions
      .filter((session) => session.projectId === projectId)
      .sort((left, right) => right.updatedAtUnixMs - left.updatedAtUnixMs);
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
    this.index.value.sessions.push(session);
    this.index.save();
    return session;
  }

  /** The session; refuses an unknown id, and one of another project when a project is named. */
  require(sessionId: string, projectId: string | null = null): SessionRecord {
    const session = this.index.value.sessions.find((candidate) => candidate.sessionId === sessionId);
    if (!session || (projectId !== null && session.projectId !== projectId)) {
      throw new Refusal('not_found', `Session not found: ${sessionId}`);
    }
    return session;
  }

  rename(session: SessionRecord, title: string): void {
    session.title = title;
    this.index.save();
  }

  remove(session: SessionRecord): void {
    this.index.value.sessions = this.index.value.sessions.filter((other) => other !== session);
    this.index.save();
    this.histories.delete(session.sessionId);
    rmSync(this.historyPath(session.sessionId), { force: true });
  }

  removeOfProject(projectId: string): void {
    for (const session of this.list(projectId)) this.remove(session);
  }

  history(session: SessionRecord): SessionHistory {
    return this.historyFile(session).value;
  }

  append(session: SessionRecord, message: Omit<StoredMessage, 'seq'>): StoredMessage {
    const file = this.historyFile(session);
    const seq = (file.value.messages.at(-1)?.seq ?? -1) + 1;
    const stored: StoredMessage = { ...message, seq };
    file.value.messages.push(stored);
    file.value.revision += 1;
    file.save();
    session.updatedAtUnixMs = Date.now();
    this.index.save();
    return stored;
  }

  private historyFile(session: SessionRecord): JsonFile<SessionHistory> {
    let file = this.histories.get(session.sessionId);
    if (!file) {
      file = new JsonFile(this.historyPath(session.sessionId), isHistory, () => ({
        messages: [],
        revision: 0,
      }));
      this.histories.set(session.sessionId, file);
    }
    return file;
  }

  private historyPath(sessionId: string): string {
    return join(this.folder, 'histories', `${sessionId}.json`);
  }
}
