import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { type JsonRecord, listOf, parseRecord, recordOf } from '../../shared/api/json_record';
import type { ConnectorEvent } from '../../shared/api/team_records';
import { hasErrorCode } from '../common/process_state';
import { replaceFile } from '../state/replace_file';

const KEPT_EVENTS = 100;

/** What happened on each connector: a file for each event, since one may carry as much as all others together. */
export class ConnectorEvents {
  constructor(
    private readonly folder: string,
    private readonly earlierPath: string,
  ) {}

  /** The newest first. */
  list(connectorId: string, most = KEPT_EVENTS): ConnectorEvent[] {
    const names = this.namesOf(connectorId).slice(-most).reverse();
    return names.flatMap((name) => {
      const event = parseRecord(readFileSync(join(this.folder, connectorId, name), 'utf8'));
      return event && typeof event.id === 'string' ? { ...event, id: event.id } : [];
    });
  }

  count(connectorId: string): number {
    return this.namesOf(connectorId).length;
  }

  add(connectorId: string, event: ConnectorEvent): void {
    const names = this.namesOf(connectorId);
    const number = Number.parseInt(names.at(-1) ?? '0', 10) + 1;
    const pathOf = (name: string) => join(this.folder, connectorId, name);
    replaceFile(pathOf(`${String(number).padStart(12, '0')}.json`), JSON.stringify(event));
    for (const name of names.slice(0, -(KEPT_EVENTS - 1))) rmSync(pathOf(name), { force: true });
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
      const known = latest.get(connectorId) ?? this.list(connectorId, 1)[0]?.createdAtMs ?? 0;
      latest.set(connectorId, known);
      if (Number(rest.createdAtMs) > known) this.add(connectorId, { ...rest, id });
    }
    this.markAsTaken();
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
