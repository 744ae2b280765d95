import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import type { NewMessage } from '../sessions/session_records';
import { replaceFile } from '../state/replace_file';
import type { ServiceCall, Steer } from './turn';

interface Unfinished {
  sessionId: string;
  /** As they go into the history when nobody ends the turn. */
  messages: NewMessage[];
  /** What the user has said into the turn and the agent has not come to. */
  steers?: Steer[];
  /** What has been asked of models for it. */
  calls?: readonly ServiceCall[];
}

const isUnfinished = (value: unknown): value is Unfinished =>
  isRecord(value) && typeof value.sessionId === 'string' && Array.isArray(value.messages);

/** What the running turns have put out so far, so that a crash loses little of it: a file for each session. */
export class UnfinishedAnswers {
  constructor(private readonly folder: string) {}

  keep(unfinished: Unfinished): void {
    replaceFile(this.pathOf(unfinished.sessionId), JSON.stringify(unfinished));
  }

  /** Never fails: what stays is in the history by then, and is known there by its ids. */
  forget(sessionId: string): void {
    try {
      rmSync(this.pathOf(sessionId), { force: true });
    } catch (error) {
      console.error(error);
    }
  }

  /** Those that an earlier daemon has left behind. */
  list(): Unfinished[] {
    return this.files().flatMap((name) => {
      try {
        const stored: unknown = JSON.parse(readFileSync(join(this.folder, name), 'utf8'));
        return isUnfinished(stored) ? [stored] : [];
      } catch (error) {
        console.error(error);
        return [];
      }
    });
  }

  private files(): string[] {
    try {
      return readdirSync(this.folder).filter((name) => name.endsWith('.json'));
    } catch {
      return [];
    }
  }

  private pathOf(sessionId: string): string {
    return join(this.folder, `${sessionId}.json`);
  }
}
