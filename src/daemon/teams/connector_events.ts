import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { listOf, parseRecord, recordOf } from '../../shared/api/json_record';
import type { ConnectorEvent } from '../../shared/api/team_records';
import { hasErrorCode } from '../common/process_state';
import { replaceFile } from '../state/replace_file';

const KEPT_EVENTS = 100;

/** What happened on each connector: a file for each event, since one may carry as much as all others together. */
export class ConnectorEvents {
  constructor(private readonly folder: string) {}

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
  }

  /** Earlier versions had one document for all of them. */
  takeOver(path: string): void {
    if (!existsSync(path)) return;
    for (const event of listOf(JSON.parse(readFileSync(path, 'utf8')))) {
      const { connectorId, id, ...rest } = recordOf(event);
      if (typeof connectorId === 'string' && typeof id === 'string') this.add(connectorId, { ...rest, id });
    }
    rmSync(path);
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
