/*
 * Takes log lines from a page, brings their unchecked fields into shape and passes them to the
 * host's logger under a renderer scope.
 */
import { mainBridge } from '../../../shared/api/bridge/main.bridge';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import { type LogLevel, logEvent } from '../../common/logger';
import type { IpcGate } from './gate';

/**
 * A level outside this list, info included, is logged as info.
 */
const keptLevels: readonly unknown[] = ['error', 'warn', 'debug'] satisfies LogLevel[];

const isKeptLevel = (value: unknown): value is LogLevel => keptLevels.includes(value);

/** The interface's own lines, written to the host's log. */
export function registerLogIpc(ipcGate: IpcGate): void {
  ipcGate.handle(mainBridge.log, (_binding, payload) => {
    const entry = recordOf(payload);
    const { meta } = entry;
    // A meta that is no record is wrapped to give the logger a record: 5 becomes { meta: 5 }. Null
    // and undefined give no details.
    const details = meta === undefined || meta === null ? undefined : isRecord(meta) ? meta : { meta };
    logEvent(
      isKeptLevel(entry.level) ? entry.level : 'info',
      `renderer:${entry.scope || 'app'}`,
      entry.message === undefined || entry.message === null ? '' : String(entry.message),
      details,
    );
  });
}
