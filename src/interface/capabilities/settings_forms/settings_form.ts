import { atom, readonlyType } from 'nanostores';
import { isRecord, type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { withOwnChanges } from '../../data/own_changes';
import { stableStringify } from '../../data/shared_reads';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import type { PluginSettingsFormSpec } from './settings_form_spec';
import { getSettingsFormTexts } from './settings_form_texts';

export interface SettingsFormRow {
  key: number;
  /** As the extension keeps them; what the form doesn't show goes back as it came. */
  values: Readonly<JsonRecord>;
  /** Secrets that the user has typed, by field. The stored ones never come here. */
  secrets: Readonly<Record<string, string>>;
  loadedAppId: string;
}

interface SettingsFormState {
  rows: readonly SettingsFormRow[];
  isLoading: boolean;
  isSaving: boolean;
  loadError: string | null;
  saveError: string | null;
  notice: string | null;
}

/** Extensions tell by a flag whether they keep a secret, or send it masked. */
export function hasStoredSecret({ values }: SettingsFormRow, field: string): boolean {
  const flag = values[`has${field.charAt(0).toUpperCase()}${field.slice(1)}`];
  if (typeof flag === 'boolean') return flag;
  return Boolean(values[field] ?? (field === 'userAccessToken' && values.hasRobotAccessToken));
}

const idOf = ({ values }: SettingsFormRow): string => textOf(values, 'id', 'appId');

const hasSameValues = (left: SettingsFormRow, right: SettingsFormRow): boolean =>
  stableStringify(left.values) === stableStringify(right.values);

/** By the entry as it was: what has become of it. Those without an id are known by what they hold, else by their place. */
function pairUp(before: readonly SettingsFormRow[], latest: readonly SettingsFormRow[]) {
  const pairs = new Map<SettingsFormRow, SettingsFormRow>();
  const unpaired = new Set(latest);
  const pair = (row: SettingsFormRow, now: SettingsFormRow | undefined) => {
    if (!now) return;
    pairs.set(row, now);
    unpaired.delete(now);
  };
  for (const row of before) {
    const isSame = idOf(row)
      ? (now: SettingsFormRow) => idOf(now) === idOf(row)
      : hasSameValues.bind(null, row);
    pair(row, [...unpaired].find(isSame));
  }
  const changed = before.filter((row) => !idOf(row) && !pairs.has(row));
  const unpairedWithoutId = [...unpaired].filter((row) => !idOf(row));
  if (changed.length === unpairedWithoutId.length)
    for (const [index, row] of changed.entries()) pair(row, unpairedWithoutId[index]);
  return { pairs, added: [...unpaired] };
}

type RunTool = (tool: string, input?: JsonRecord) => Promise<unknown>;

/** The entries that an extension keeps, as the user edits them. */
export function createSettingsForm(spec: PluginSettingsFormSpec, runTool: RunTool) {
  const state = atom<SettingsFormState>({
    rows: [],
    isLoading: true,
    isSaving: false,
    loadError: null,
    saveError: null,
    notice: null,
  });
  const change = changerOf(state);
  const isFeishu = spec.kind === 'feishu';
  let rowCount = 0;
  const startLoad = createRuns();
  /** As the extension has them. */
  let keptRows: readonly SettingsFormRow[] = state.get().rows;

  function toRow(values: JsonRecord, loadedAppId = textOf(values, 'appId')): SettingsFormRow {
    rowCount += 1;
    return { key: rowCount, values, secrets: {}, loadedAppId };
  }

  /** The rows in a tool's output; nothing when it holds no list. */
  function readRows(output: unknown): SettingsFormRow[] | null {
    const list = recordOf(output)[spec.listName];
    return Array.isArray(list) ? list.filter(isRecord).map((values) => toRow(values)) : null;
  }

  function toEntry({ values, secrets, loadedAppId }: SettingsFormRow): JsonRecord {
    const typed = Object.entries(secrets).filter(([, secret]) => isNonBlankText(secret));
    const entry: JsonRecord = {
      ...values,
      ...Object.fromEntries(typed.map(([field, secret]) => [field, secret.trim()])),
    };
    const id = textOf(entry, 'id').trim();
    const appId = textOf(entry, 'appId').trim();
    // The robot's id is its app's, unless the user gave it one.
    return isFeishu && appId !== '' && (id === '' || id === loadedAppId) ? { ...entry, id: appId } : entry;
  }

  const changeRow = (key: number, update: (row: SettingsFormRow) => Partial<SettingsFormRow>) =>
    change({ rows: state.get().rows.map((row) => (row.key === key ? { ...row, ...update(row) } : row)) });

  const hasChanges = () => state.get().rows !== keptRows;

  /**
   * Takes over what the extension has by now, from itself or from another window. What the user has changed and not
   * saved yet stays.
   */
  async function adoptLatest(): Promise<void> {
    // An answer without a list tells of no change; taken for an empty one, the next save would delete everything.
    const latest = readRows(await runTool(spec.loadTool)) ?? keptRows;
    const before = keptRows;
    const { pairs, added } = pairUp(before, latest);
    const rows = state.get().rows.flatMap((row) => {
      const known = before.find(({ key }) => key === row.key);
      if (!known) return row;
      const now = pairs.get(known);
      if (!now) return row === known ? [] : row;
      return { ...row, values: withOwnChanges(now.values, known.values, row.values) };
    });
    const keys = new Map([...pairs].map(([row, now]) => [now, row.key]));
    keptRows = latest.map((row) => ({ ...row, key: keys.get(row) ?? row.key }));
    const isNew = (row: SettingsFormRow) => !rows.some((own) => idOf(own) !== '' && idOf(own) === idOf(row));
    change({ rows: [...rows, ...added.filter(isNew)] });
  }

  async function load(): Promise<void> {
    const isLatest = startLoad();
    change({ isLoading: true, loadError: null, notice: null });
    const result = await runTool(spec.loadTool).then(
      (output) => ({ rows: readRows(output) ?? [] }),
      (error) => ({ loadError: formatErrorMessage(error, getSettingsFormTexts().noAnswer) }),
    );
    if (!isLatest()) return;
    change({ isLoading: false, ...result });
    keptRows = state.get().rows;
  }

  return {
    spec,
    state: readonlyType(state),
    hasChanges,
    load,

    /** The extension has added an entry itself. What the user has changed and not saved yet stays. */
    async takeAdded(): Promise<void> {
      if (!hasChanges()) return load();
      try {
        await adoptLatest();
      } catch (error) {
        // Without the new entry a save would delete it.
        change({ loadError: formatErrorMessage(error, getSettingsFormTexts().noAnswer) });
      }
    },

    addRow(): void {
      const values = spec.fields.flatMap(({ name, kind }): [string, unknown][] =>
        kind === 'password' ? [] : [[name, kind === 'switch' ? true : '']],
      );
      const row = toRow({ ...Object.fromEntries(values), ...(isFeishu && { domain: 'feishu' }) }, '');
      change({ rows: [...state.get().rows, row] });
    },

    removeRow: (key: number) => change({ rows: state.get().rows.filter((row) => row.key !== key) }),

    changeValue: (key: number, field: string, value: string | boolean) =>
      changeRow(key, ({ values }) => ({ values: { ...values, [field]: value } })),

    changeSecret: (key: number, field: string, secret: string) =>
      changeRow(key, ({ secrets }) => ({ secrets: { ...secrets, [field]: secret } })),

    tell: (notice: string) => change({ notice }),

    /** Answers whether the extension has taken the entries. */
    async save(): Promise<boolean> {
      const { isLoading, isSaving, loadError } = state.get();
      if (isSaving) return false;
      const texts = getSettingsFormTexts();
      if (isLoading || loadError !== null) {
        // The extension would take the missing entries for deleted ones.
        change({ saveError: texts.notLoaded });
        return false;
      }
      const incomplete = isFeishu
        ? state.get().rows.findIndex((row) => textOf(toEntry(row), 'appId') === '')
        : -1;
      if (incomplete >= 0) {
        change({ saveError: texts.appIdMissing(incomplete + 1), notice: null });
        return false;
      }
      change({ isSaving: true, saveError: null, notice: null });
      try {
        // The extension takes the whole list for its new one.
        await adoptLatest();
        const entries = state.get().rows.map(toEntry);
        const output = await runTool(spec.saveTool, { [spec.listName]: entries });
        const saved = readRows(output) ?? entries.map((entry) => toRow(entry));
        keptRows = saved;
        change({ rows: saved, notice: texts.saved });
        return true;
      } catch (error) {
        change({ saveError: formatErrorMessage(error, texts.notTaken) });
        return false;
      } finally {
        change({ isSaving: false });
      }
    },
  };
}

export type SettingsFormController = ReturnType<typeof createSettingsForm>;
