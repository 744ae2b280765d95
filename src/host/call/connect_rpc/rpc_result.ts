/*
 * Evens out the differing shapes of the daemon's answers. `mapRpcResult` unwraps an answer, looks
 * up a mapper by the daemon's name of the call and gives it both the unwrapped record and the raw
 * answer, since some answers are bare lists or booleans. Missing or mistyped fields mostly become
 * defaults, whereas unreadable space settings throw.
 */
import type { DaemonInfo } from '../../../shared/api/daemon_status';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { normalizeCategorySettings } from './category_settings';
import { rpcNameOf } from './rpc_method';

/** Answers may come wrapped in a `data` record. */
function unwrap(answer: unknown): JsonRecord {
  // Lists, booleans and null become an empty record, so that mappers can read fields without
  // checking first.
  if (!isRecord(answer)) return {};
  return isRecord(answer.data) ? answer.data : answer;
}

/**
 * Takes the first name that holds a string, even an empty one; a value of another type is passed
 * over.
 */
function textField(record: JsonRecord, ...names: string[]): string {
  for (const name of names) {
    const value = record[name];
    if (typeof value === 'string') return value;
  }
  return '';
}

/**
 * Like `textField`, for finite numbers: the text '7' doesn't count and gives 0.
 */
function numberField(record: JsonRecord, ...names: string[]): number {
  for (const name of names) {
    const value = record[name];
    if (typeof value === 'number' && Number.isFinite(value)) return value;
  }
  return 0;
}

/**
 * Order decides, and an empty list counts as found: `sessionIds: []` wins over a filled
 * `sessions`.
 */
const firstList = (...values: unknown[]): unknown[] | undefined => values.find(Array.isArray);

/**
 * Unwraps for itself, so it has to be given the raw answer.
 */
export function mapDaemonInfo(answer: unknown): DaemonInfo {
  const data = unwrap(answer);
  return {
    daemonVersion: textField(data, 'daemonVersion', 'daemon_version'),
    platform: textField(data, 'platform'),
    processArchitecture: textField(data, 'processArchitecture', 'process_architecture'),
    startedAtUnixMs: numberField(data, 'startedAtUnixMs', 'started_at_unix_ms'),
  };
}

function readSpaceSettings({ settingsJson }: JsonRecord): unknown {
  try {
    // Thrown inside the `try`, so that every reason ends in the one message below, with the detail
    // as its cause.
    if (typeof settingsJson !== 'string') throw new Error('settingsJson must be a string');
    const settings: unknown = JSON.parse(settingsJson);
    if (!isRecord(settings)) throw new Error('settingsJson must contain a settings object');
    return normalizeCategorySettings(settings);
  } catch (cause) {
    throw new Error('GetSpaceSettings returned invalid settingsJson.', { cause });
  }
}

/**
 * Fills both fields from whichever list is there: `{ approvals: [1] }` gives `[1]` twice, while
 * `items` and `approvals` that are both present stay different.
 */
function readPendingApprovals(data: JsonRecord, answer: unknown): JsonRecord {
  const items = firstList(answer, data.items, data.approvals) ?? [];
  return { items, approvals: firstList(answer, data.approvals) ?? items };
}

type ResultMapper = (data: JsonRecord, answer: unknown) => unknown;

/**
 * A null or missing `project` means that the record itself is the project.
 */
const projectOf: ResultMapper = (data) => data.project ?? data;
/**
 * Passes on just these two fields; the mappers for space settings hand over the whole record.
 */
const categorySettingsOf: ResultMapper = ({ categories, updatedAtUnixMs }) =>
  normalizeCategorySettings({ categories, updatedAtUnixMs });

/**
 * Keys are the daemon's names, as `rpcNameOf` returns them: 'GetProjects', not 'ListProjects'.
 */
const resultMappers: ReadonlyMap<string, ResultMapper> = new Map<string, ResultMapper>([
  ['GetDaemonInfo', (_data, answer) => mapDaemonInfo(answer)],
  ['GetProjects', (data, answer) => firstList(data.projects, answer) ?? []],
  ['RegisterProject', projectOf],
  ['RenameProject', projectOf],
  ['GetSessions', (data, answer) => firstList(data.sessionIds, data.sessions, answer) ?? []],
  ['GetCategorySettings', categorySettingsOf],
  ['SaveCategorySettings', categorySettingsOf],
  ['GetSpaceSettings', readSpaceSettings],
  ['SaveSpaceSettings', normalizeCategorySettings],
  ['UpdateSpaceSettings', normalizeCategorySettings],
  [
    'GetCurrentTurnContext',
    (data, answer) => (data.snapshot === null || Object.keys(data).length === 0 ? null : answer),
  ],
  [
    'ClearSessionContext',
    (data) => ({
      success: typeof data.success === 'boolean' ? data.success : true,
      sessionId: textField(data, 'sessionId', 'session_id'),
      revision: numberField(data, 'revision') || 1,
    }),
  ],
  ['ListProjectFiles', (data, answer) => firstList(data.files, answer) ?? []],
  ['ListBrowserTargets', (data, answer) => firstList(data.targets, data.items, answer) ?? []],
  ['GetPendingApprovals', (data, answer) => firstList(answer, data.items, data.approvals) ?? []],
  ['ListPendingApprovals', readPendingApprovals],
  [
    'DeleteAttachment',
    (data, answer) => {
      // Has to look at the raw answer: a bare `false` unwraps to an empty record, which would
      // count as success below.
      if (typeof answer === 'boolean') return answer;
      return typeof data.success === 'boolean' ? data.success : true;
    },
  ],
]);

/** Brings the daemon's answer into the one form that handlers read. Fails only for unreadable settings. */
export function mapRpcResult(methodName: string, answer: unknown): unknown {
  const data = unwrap(answer);
  const mapResult = resultMappers.get(rpcNameOf(methodName));
  // Calls without a mapper get the unwrapped record, so a bare list or number becomes `{}`.
  return mapResult ? mapResult(data, answer) : data;
}
