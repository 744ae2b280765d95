import { join } from 'node:path';
import { type JsonRecord, recordsOf } from '../../shared/api/json_record';
import { JsonList } from '../state/json_list';
import { type ExtensionManifest, settingsOf } from './extension_manifest';

interface RowList {
  extensionId: string;
  rows: JsonRecord[];
}

const SECRET = /token|secret|password|api_?key/i;

/** The member's name with "has" before it, by which clients know that there is a secret. */
const flagOf = (name: string) => `has${name.charAt(0).toUpperCase()}${name.slice(1)}`;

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

  /** What the tool answers when it reads or writes the rows of one of the extensions; nothing for other tools. */
  run(manifests: readonly ExtensionManifest[], tool: string, input: JsonRecord): JsonRecord | undefined {
    for (const manifest of manifests) {
      const { id } = manifest;
      const { loadTool, saveTool, statePath } = settingsOf(manifest) ?? {};
      const listName = String(statePath ?? '').split('/')[1] || 'items';
      if (tool === saveTool) this.save(id, input[listName]);
      else if (tool !== loadTool) continue;
      return { [listName]: this.lists.find(id)?.rows ?? [] };
    }
    return undefined;
  }

  forget(extensionId: string): void {
    this.lists.removeWhere((list) => list.extensionId === extensionId);
  }

  private save(extensionId: string, rows: unknown): void {
    const stored = this.lists.find(extensionId)?.rows ?? [];
    const saved = recordsOf(rows).map((row) => {
      const id = row.id || row.appId;
      const earlier = stored.find((other) => other.id === id) ?? {};
      const members = Object.entries(row).map(([name, value]) =>
        SECRET.test(name) && !/^has[A-Z]/.test(name)
          ? [flagOf(name), Boolean(value) || earlier[flagOf(name)] === true]
          : [name, value],
      );
      return { ...Object.fromEntries(members), id };
    });
    this.lists.put({ extensionId, rows: saved });
  }
}
