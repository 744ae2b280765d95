import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type JsonRecord, listOf, parseRecord, recordOf } from '../../shared/api/json_record';
import type { ConnectorEvent } from '../../shared/api/team_records';
import { hasErrorCode } from '../common/process_state';
import { replaceFile } from '../state/replace_file';

const KEPT_EVENTS = 100;

/** Marks entries that nobody was to read. Earlier versions take them for entries like any other. */
const ASIDE_ENDING = '.aside.json';
const isAside = (name: string): boolean => name.endsWith(ASIDE_ENDING);

/** Entries are numbered from 1 on. */
const numberOf = (name = '0'): number => Number.parseInt(name, 10);

/** The latest entries: of those that nobody was to read a tenth, or as many as the others leave room for. */
function newest(names: readonly string[], most: number): readonly string[] {
  if (names.length <= most) return names;
  const others = names.filter((name) => !isAside(name));
  const aside = names.filter(isAside).slice(-Math.max(Math.ceil(most / 10), most - others.length));
  const kept = new Set([...aside, ...others.slice(Math.max(0, others.length + aside.length - most))]);
  return names.filter((name) => kept.has(name));
}

/** The events of each connector: a file for each event, since one may carry as much as all others together. */
export class ConnectorEvents {
  constructor(
    private readonly folder: string,
    private readonly earlierPath: string,
  ) {}

  /** The newest first. */
  list(connectorId: string, most = KEPT_EVENTS): ConnectorEvent[] {
    const names = newest(this.namesOf(connectorId), most).toReversed();
    return names.flatMap((name) => {
      const event = parseRecord(readFileSync(this.pathOf(connectorId, name), 'utf8'));
      return event && typeof event.id === 'string' ? { ...event, id: event.id } : [];
    });
  }

  /** Also of those that are no longer kept. */
  count(connectorId: string): number {
    return numberOf(this.namesOf(connectorId).at(-1));
  }

  /** Answers how the entry is told anew. */
  add(connectorId: string, event: ConnectorEvent, isForNobody = false): (event: ConnectorEvent) => void {
    const names = this.namesOf(connectorId);
    const number = numberOf(names.at(-1)) + 1;
    const name = `${String(number).padStart(12, '0')}${isForNobody ? ASIDE_ENDING : '.json'}`;
    const path = this.pathOf(connectorId, name);
    replaceFile(path, JSON.stringify(event));
    const kept = new Set(newest([...names, name], KEPT_EVENTS));
    for (const old of names) if (!kept.has(old)) rmSync(this.pathOf(connectorId, old), { force: true });
    // An entry may change a thousand times in a row, and isn't worth waiting for the disk.
    return (changed) => {
      if (existsSync(path)) writeFileSync(path, JSON.stringify(changed));
    };
  }

  remove(connectorId: string): void {
    rmSync(join(this.folder, connectorId), { recursive: true, force: true });
    if (!existsSync(this.earlierPath)) return;
    const kept = this.readEarlier().filter((event) => event.connectorId !== connectorId);
    replaceFile(this.earlierPath, JSON.stringify(kept));
    this.markAsTaken();
  }

  /**
   * Earlier versions have one document for all of them. It stays for those, in case one of them is started again, and
   * then there is more in it.
   */
  takeOver(): void {
    if (!statSync(this.earlierPath, { throwIfNoEntry: false })?.mtimeMs) return;
    const latest = new Map<string, number>();
    for (const { connectorId, id, ...rest } of this.readEarlier()) {
      if (typeof connectorId !== 'string' || typeof id !== 'string') continue;
      const known = latest.get(connectorId) ?? this.list(connectorId)[0]?.createdAtMs ?? 0;
      latest.set(connectorId, known);
      if (Number(rest.createdAtMs) > known) this.add(connectorId, { ...rest, id });
    }
    this.markAsTaken();
  }

  private pathOf(connectorId: string, name: string): string {
    return join(this.folder, connectorId, name);
  }

  private readEarlier(): JsonRecord[] {
    return listOf(JSON.parse(readFileSync(this.earlierPath, 'utf8'))).map(recordOf);
  }

  /** By its time, which is new as soon as somebody writes it. */
  private markAsTaken(): void {
    utimesSync(this.earlierPath, 0, 0);
  }

  /** The oldest first. */
  private namesOf(connectorId: string): string[] {
    try {
      const names = readdirSync(join(this.folder, connectorId));
      return names.filter((name) => name.endsWith('.json')).sort();
    } catch (error) {
      if (hasErrorCode(error, 'ENOENT')) return [];
      throw error;
    }
  }
}
