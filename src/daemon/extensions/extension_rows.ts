import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { type JsonRecord, recordOf, recordsOf } from '../../shared/api/json_record';
import { trimmed } from '../../shared/api/json_value';
import { JsonList } from '../state/json_list';
import { type ExtensionManifest, settingsOf } from './extension_manifest';

interface RowList {
  extensionId: string;
  rows: JsonRecord[];
}

const SECRET = /token|secret|password|api_?key/i;

/** The fields that the form hides while one types; their names needn't tell. */
const hiddenFieldsOf = (manifest: ExtensionManifest): ReadonlySet<unknown> =>
  new Set(
    Object.entries(recordOf(recordOf(settingsOf(manifest)?.spec).elements)).flatMap(([key, element]) => {
      const { type, name } = recordOf(recordOf(element).props);
      return type === 'password' ? [trimmed(name) || key] : [];
    }),
  );

/** The member's name with "has" before it, by which clients know that there is a secret. */
const flagOf = (name: string) => `has${name.charAt(0).toUpperCase()}${name.slice(1)}`;

function withoutSecrets(
  rows: readonly JsonRecord[],
  stored: readonly JsonRecord[],
  manifest: ExtensionManifest,
): JsonRecord[] {
  const hidden = hiddenFieldsOf(manifest);
  const isSecret = (name: string) => hidden.has(name) || (SECRET.test(name) && !/^has[A-Z]/.test(name));
  return rows.map((row) => {
    const id = row.id || row.appId;
    const earlier = stored.find((other) => other.id === id) ?? {};
    const members = Object.entries(row).map(([name, value]) =>
      isSecret(name) ? [flagOf(name), Boolean(value) || earlier[flagOf(name)] === true] : [name, value],
    );
    return { ...Object.fromEntries(members), id };
  });
}

/**
 * The rows of the extensions' settings forms. No extension runs here, so nobody ever needs the secrets among
 * them: only that there is one is kept.
 */
export class ExtensionRows {
  private readonly lists: JsonList<RowList>;

  constructor(folder: string) {
    this.lists = new JsonList(join(folder, 'extension_rows.json'), {
      noun: { zh: '表单', en: 'Form' },
      idOf: ({ extensionId }) => extensionId,
    });
  }

  /** The answer of a tool that reads or writes the rows of one of the extensions; nothing for other tools. */
  run(manifests: readonly ExtensionManifest[], tool: string, input: JsonRecord): JsonRecord | undefined {
    for (const manifest of manifests) {
      const { id } = manifest;
      const { loadTool, saveTool, statePath } = settingsOf(manifest) ?? {};
      const listName = String(statePath ?? '').split('/')[1] || 'items';
      if (tool !== saveTool && tool !== loadTool) continue;
      // Entries from before their field was known to be secret go as soon as they are read.
      const stored = this.lists.find(id)?.rows ?? [];
      const rows = withoutSecrets(tool === saveTool ? recordsOf(input[listName]) : stored, stored, manifest);
      if (!isDeepStrictEqual(rows, stored)) this.lists.put({ extensionId: id, rows });
      return { [listName]: rows };
    }
    return undefined;
  }

  forget(extensionId: string): void {
    this.lists.removeWhere((list) => list.extensionId === extensionId);
  }
}
