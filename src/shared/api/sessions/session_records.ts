import type { JsonRecord } from '../json_record';

export interface SessionScope {
  sessionId: string;
  projectId: string;
}

/** A session as the daemon lists it. */
export interface SessionRecord {
  sessionId?: string;
  projectId?: string;
  title?: string | null;
  updatedAtUnixMs?: number;
  archived?: boolean;
}

export interface SessionHistoryInput extends SessionScope {
  limit?: number;
  /** The `nextCursor` of the page before; without it the newest messages are read. */
  beforeCursor?: string;
}

export interface SessionHistoryPage {
  /** The stored messages, the oldest first. */
  messages?: JsonRecord[];
  hasMore?: boolean;
  nextCursor?: string | null;
  revision?: number;
}

export interface ClearedSessionContext {
  success?: boolean;
  sessionId?: string;
  revision?: number;
}
