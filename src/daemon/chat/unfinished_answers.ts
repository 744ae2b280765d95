import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { type NewMessage, type OrderedPart, textOfParts } from '../sessions/session_records';
import { followUp } from '../state/follow_up';
import { GrowingFile, removeGrowingFile } from '../state/growing_file';
import type { ServiceCall, Steer } from './turn';

export interface Unfinished {
  sessionId: string;
  /** As they go into the history when nobody ends the turn: the answer, then what its tasks have said. */
  messages: readonly NewMessage[];
  /** The user's words into the turn that the agent has not come to. */
  steers?: readonly Steer[];
  /** The questions to models' services that the answer has taken. */
  calls?: readonly ServiceCall[];
}

/** An answer grows at its end: there may be a hundred long results before that. */
interface Growth {
  /** The same without the parts of the answer, their text and the calls. */
  rest: Unfinished;
  partCount: number;
  /** Those that are new or have changed, with their places. */
  parts: readonly (readonly [number, OrderedPart])[];
  newCalls: readonly ServiceCall[];
}

/** The answer as it was written last: the turn goes on with the same records. */
interface Written {
  parts: readonly string[];
  callCount: number;
}

const isUnfinished = (value: unknown): value is Unfinished =>
  isRecord(value) && typeof value.sessionId === 'string' && Array.isArray(value.messages);
const isGrowth = (value: unknown): value is Growth =>
  isRecord(value) && isUnfinished(value.rest) && Array.isArray(value.parts) && Array.isArray(value.newCalls);

function grow(before: Unfinished, { rest, partCount, parts, newCalls }: Growth): Unfinished {
  const [answer, ...others] = rest.messages;
  const orderedParts = (before.messages[0]?.orderedParts ?? []).slice(0, partCount);
  for (const [place, part] of parts) orderedParts[place] = part;
  return {
    ...rest,
    messages: answer ? [{ ...answer, content: textOfParts(orderedParts), orderedParts }, ...others] : [],
    calls: [...(before.calls ?? []), ...newCalls],
  };
}

/** The output of the running turns so far, so that a crash loses little of it: a document for each session. */
export class UnfinishedAnswers {
  private readonly files = new Map<string, GrowingFile<Unfinished, Growth>>();
  private readonly written = new Map<string, Written>();

  constructor(private readonly folder: string) {}

  keep(unfinished: Unfinished): void {
    const { sessionId, messages, calls = [] } = unfinished;
    const [answer, ...others] = messages;
    const orderedParts = answer?.orderedParts ?? [];
    const parts = orderedParts.map((part) => JSON.stringify(part));
    const file = this.files.get(sessionId) ?? this.begin(sessionId);
    const known = this.written.get(sessionId);
    if (known && answer) {
      file.change({
        rest: {
          ...unfinished,
          messages: [{ ...answer, content: '', orderedParts: [] }, ...others],
          calls: [],
        },
        partCount: parts.length,
        parts: orderedParts.flatMap((part, place) =>
          parts[place] === known.parts[place] ? [] : [[place, part] as const],
        ),
        newCalls: calls.slice(known.callCount),
      });
    } else file.replace({ ...unfinished, calls: [...calls] });
    this.written.set(sessionId, { parts, callCount: calls.length });
  }

  /** Never fails: what stays is in the history by then, and is known there by its ids. */
  forget(sessionId: string): void {
    const file = this.files.get(sessionId);
    followUp(() => (file ? file.remove() : removeGrowingFile(this.pathOf(sessionId))));
    this.files.delete(sessionId);
    this.written.delete(sessionId);
  }

  /** Those that an earlier daemon has left behind. */
  list(): Unfinished[] {
    return this.sessionIds().flatMap((sessionId) => {
      try {
        return [this.openFile(sessionId).value];
      } catch (error) {
        console.error(error);
        return [];
      }
    });
  }

  private sessionIds(): string[] {
    try {
      return readdirSync(this.folder).flatMap((name) => /^([^.]+)\.json$/.exec(name)?.[1] ?? []);
    } catch {
      return [];
    }
  }

  /** Whatever was left there is of no use any more. */
  private begin(sessionId: string): GrowingFile<Unfinished, Growth> {
    removeGrowingFile(this.pathOf(sessionId));
    return this.openFile(sessionId);
  }

  private openFile(sessionId: string): GrowingFile<Unfinished, Growth> {
    const file = new GrowingFile<Unfinished, Growth>(this.pathOf(sessionId), {
      isValue: isUnfinished,
      createFirst: () => ({ sessionId, messages: [] }),
      isChange: isGrowth,
      apply: (value, changes) => changes.reduce(grow, value),
    });
    this.files.set(sessionId, file);
    return file;
  }

  private pathOf(sessionId: string): string {
    return join(this.folder, `${sessionId}.json`);
  }
}
