import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { notFound } from '../common/refusal';
import { bytesOfGrowingFile, CHANGES_ENDING, GrowingFile, removeGrowingFile } from '../state/growing_file';
import { type ItemChange, KeyedItems } from '../state/keyed_items';
import { newId } from '../state/new_id';
import { RecentMap } from '../state/recent_map';
import type {
  Compaction,
  CompactionNote,
  NewMessage,
  SessionHistory,
  SessionRecord,
} from './session_records';

interface SessionIndex {
  readonly sessions: readonly SessionRecord[];
}

type HistoryChange = { messages: readonly NewMessage[] } | { compaction: Compaction };

const isIndex = (value: unknown): value is SessionIndex => isRecord(value) && Array.isArray(value.sessions);
const isHistory = (value: unknown): value is SessionHistory =>
  isRecord(value) && Array.isArray(value.messages) && Array.isArray(value.compactions);
const isHistoryChange = (value: unknown): value is HistoryChange =>
  isRecord(value) && (Array.isArray(value.messages) || isRecord(value.compaction));

/** So many are held in memory. */
const MOST_HISTORIES = 100;

/** Of earlier sessions, so that the work goes on where the last daemon has ended. */
const NOTED_TOGETHER = 50;

/** Every session in one index; each history in a file of its own, read when it is first needed. */
export class SessionStore {
  private readonly index: GrowingFile<SessionIndex, ItemChange<SessionRecord>>;
  private readonly keyed = new KeyedItems<SessionRecord>(({ sessionId }) => sessionId);
  private readonly histories = new RecentMap<GrowingFile<SessionHistory, HistoryChange>>(
    MOST_HISTORIES,
    undefined,
    (file) => file.close(),
  );

  /** Sessions that are known to have a history: to look for the files of thousands takes long. */
  private readonly idsWithHistory = new Set<string>();

  constructor(private readonly folder: string) {
    this.index = new GrowingFile<SessionIndex, ItemChange<SessionRecord>>(join(folder, 'sessions.json'), {
      isValue: isIndex,
      createFirst: () => ({ sessions: [] }),
      isChange: this.keyed.isChange,
      apply: ({ sessions }, changes) => ({ sessions: this.keyed.apply(sessions, changes) }),
      applyFound: ({ sessions }, changes) => ({ sessions: this.keyed.applyFound(sessions, changes) }),
      isRemoval: this.keyed.isRemoval,
    });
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
      compactions: [],
    };
    this.put(session);
    return session;
  }

  find(sessionId: string): SessionRecord | undefined {
    return this.keyed.find(this.all(), sessionId);
  }

  /** The session; refuses an unknown id, and one of another project when a project is named. */
  require(sessionId: string, projectId: string | null = null): SessionRecord {
    const session = this.find(sessionId);
    if (!session || (projectId !== null && session.projectId !== projectId)) {
      throw notFound({ zh: '会话', en: 'Session' }, sessionId);
    }
    return session;
  }

  remove(...sessions: readonly SessionRecord[]): void {
    for (const session of sessions) this.removeWords(session);
    this.index.change({ remove: sessions.map(({ sessionId }) => sessionId) });
  }

  /** Its record stays, with the figures. */
  removeWords(session: SessionRecord): void {
    const file = this.histories.get(session.sessionId);
    this.histories.delete(session.sessionId);
    this.idsWithHistory.delete(session.sessionId);
    if (file) file.remove();
    else removeGrowingFile(this.historyPath(session));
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
    return bytesOfGrowingFile(this.historyPath(session));
  }

  hasHistory(session: SessionRecord): boolean {
    const { sessionId } = session;
    if (!this.idsWithHistory.has(sessionId) && this.historyBytes(session) > 0)
      this.idsWithHistory.add(sessionId);
    return this.idsWithHistory.has(sessionId);
  }

  /** All of them, or none. */
  append(session: SessionRecord, ...messages: readonly NewMessage[]): void {
    this.change(session, { messages });
  }

  /**
   * Empties the session for its next turns, and keeps what was said in an archived one. The numbering goes on, so no
   * cursor or id comes up twice.
   */
  clear(session: SessionRecord): void {
    const history = this.history(session);
    if (history.messages.length > 0) {
      const archived = { ...session, sessionId: newId('ses'), archived: true };
      this.historyFile(archived).replace({ ...history, revision: 1 });
      try {
        this.put(archived);
      } catch (error) {
        // Nobody would find these words again to delete them.
        this.removeWords(archived);
        throw error;
      }
    }
    this.touch(session, { compactions: [], answeredAtUnixMs: undefined });
    this.historyFile(session).replace({
      ...history,
      messages: [],
      compactions: [],
      revision: history.revision + 1,
    });
  }

  /** With what was said in them before they were cleared. */
  withEarlier(sessions: readonly SessionRecord[]): SessionRecord[] {
    const keyOf = ({ projectId, title, createdAtUnixMs }: SessionRecord) =>
      JSON.stringify([projectId, title, createdAtUnixMs]);
    const keys = new Set(sessions.map(keyOf));
    return [...sessions, ...this.all().filter((other) => other.archived && keys.has(keyOf(other)))];
  }

  addCompaction(session: SessionRecord, compaction: Compaction): void {
    this.change(session, { compaction });
  }

  /** Notes the compactions of sessions that an earlier version has left without. */
  async noteEarlierCompactions(): Promise<void> {
    const left = this.all().filter(({ compactions }) => !compactions);
    for (let start = 0; start < left.length; start += NOTED_TOGETHER) {
      const found = new Map<string, CompactionNote[]>();
      for (const session of left.slice(start, start + NOTED_TOGETHER)) {
        const text = await readFile(this.historyPath(session), 'utf8').catch(() => '');
        // To parse a long one takes long, and few have any.
        const hasNone = text === '' || text.includes('"compactions":[]');
        const compactions = hasNone ? [] : (this.findHistory(session)?.compactions ?? []);
        found.set(session.sessionId, compactions.map(noteOf));
      }
      const noted = this.all().flatMap((session) => {
        const compactions = found.get(session.sessionId);
        return compactions && !session.compactions ? { ...session, compactions } : [];
      });
      if (noted.length > 0) this.put(...noted);
    }
  }

  /** Deletes what an earlier version has left of conversations: it knows their documents alone. */
  async removeForgottenChanges(): Promise<void> {
    const names = new Set(await readdir(this.historiesFolder).catch(() => []));
    for (const name of names) {
      if (!name.endsWith(CHANGES_ENDING)) continue;
      const sessionId = name.slice(0, -CHANGES_ENDING.length);
      // Beside its document it is a conversation's latest part: the user may have moved a damaged index away.
      if (this.find(sessionId) || names.has(`${sessionId}.json`)) continue;
      await rm(join(this.historiesFolder, name), { force: true });
    }
  }

  private change(session: SessionRecord, change: HistoryChange): void {
    const file = this.historyFile(session);
    const { compactions } = file.value;
    // The index comes first: without the change it does no harm, but a change without it would count as refused.
    const isAnswer = 'messages' in change && change.messages.some(({ role }) => role === 'assistant');
    this.touch(session, {
      compactions: ('compaction' in change ? [...compactions, change.compaction] : compactions).map(noteOf),
      ...(isAnswer && { answeredAtUnixMs: Date.now() }),
    });
    file.change(change);
  }

  private touch(session: SessionRecord, changes: Partial<SessionRecord>): void {
    const known = this.find(session.sessionId);
    if (known) this.put({ ...known, updatedAtUnixMs: Date.now(), ...changes });
  }

  private put(...sessions: readonly SessionRecord[]): void {
    this.index.change(this.keyed.putInto(this.all(), sessions));
  }

  private historyFile(session: SessionRecord): GrowingFile<SessionHistory, HistoryChange> {
    let file = this.histories.get(session.sessionId);
    if (!file) {
      file = new GrowingFile<SessionHistory, HistoryChange>(this.historyPath(session), {
        isValue: isHistory,
        createFirst: () => ({ messages: [], nextSeq: 0, compactions: [], revision: 0 }),
        isChange: isHistoryChange,
        apply: (history, changes) => changes.reduce(applyChange, history),
        applyFound: (history, changes) => withoutKnown(history, changes).reduce(applyChange, history),
      });
      this.histories.set(session.sessionId, file);
    }
    return file;
  }

  private get historiesFolder(): string {
    return join(this.folder, 'histories');
  }

  private historyPath(session: SessionRecord): string {
    return join(this.historiesFolder, `${session.sessionId}.json`);
  }
}

function applyChange(history: SessionHistory, change: HistoryChange): SessionHistory {
  const revision = history.revision + 1;
  if ('compaction' in change) {
    return { ...history, compactions: [...history.compactions, change.compaction], revision };
  }
  const { messages, nextSeq } = history;
  const numbered = change.messages.map((message, index) => ({ ...message, seq: nextSeq + index }));
  return {
    ...history,
    messages: [...messages, ...numbered],
    nextSeq: nextSeq + numbered.length,
    revision,
  };
}

/** A backup that was laid over an earlier one has changes of that one beside it, which its document holds by now. */
function withoutKnown(history: SessionHistory, changes: readonly HistoryChange[]): HistoryChange[] {
  const known = new Set([...history.messages, ...history.compactions].map(({ id }) => id));
  return changes.flatMap((change): HistoryChange[] => {
    if ('compaction' in change) return known.has(change.compaction.id) ? [] : [change];
    const messages = change.messages.filter(({ id }) => !known.has(id));
    return messages.length > 0 ? [{ messages }] : [];
  });
}

const noteOf = ({
  id,
  createdAtUnixMs,
  strategy,
  tokensBefore,
  tokensAfter,
}: Compaction): CompactionNote => ({ id, createdAtUnixMs, strategy, tokensBefore, tokensAfter });
