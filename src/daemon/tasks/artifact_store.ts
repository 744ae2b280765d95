import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { notFound } from '../common/refusal';
import { replaceFile } from '../state/replace_file';

/** Files that background executions have produced, numbered within each execution. */
export class ArtifactStore {
  constructor(private readonly folder: string) {}

  /** Keeps a file; answers the address by which messages name it. */
  add(execId: string, index: number, name: string, bytes: Uint8Array): string {
    replaceFile(join(this.folder, execId, `${index}_${name}`), bytes);
    return `task://${execId}/artifacts/${index}/${name}`;
  }

  read(execId: string, index: string): { name: string; bytes: Buffer } {
    const folder = join(this.folder, execId);
    // The id becomes a folder's name, so nothing but the form of our own ids may pass.
    const names = /^exec_[0-9a-f]{32}$/.test(execId) ? this.list(folder) : [];
    const file = names.find((name) => name.startsWith(`${index}_`));
    if (!file) throw notFound({ zh: '产出文件', en: 'Artifact' }, `${execId}/${index}`);
    return { name: file.slice(index.length + 1), bytes: readFileSync(join(folder, file)) };
  }

  private list(folder: string): string[] {
    try {
      return readdirSync(folder);
    } catch {
      return [];
    }
  }
}
