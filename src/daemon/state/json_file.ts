import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { hasErrorCode } from '../process_state';

/** Replaces a file as a whole: a reader, or a crash, sees the old content or the new. */
export function replaceFile(path: string, content: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = `${path}.${process.pid}.tmp`;
  writeFileSync(temporary, content, { mode: 0o600 });
  renameSync(temporary, path);
}

/** One document of the daemon's state, held in memory and written with every `save`. */
export class JsonFile<Value> {
  value: Value;

  constructor(
    private readonly path: string,
    isValue: (candidate: unknown) => candidate is Value,
    createFirst: () => Value,
  ) {
    const stored = this.read();
    if (stored === undefined) {
      this.value = createFirst();
      this.save();
    } else if (isValue(stored)) {
      this.value = stored;
    } else {
      throw new Error(`${path} is damaged; move it away to start afresh.`);
    }
  }

  save(): void {
    replaceFile(this.path, `${JSON.stringify(this.value)}\n`);
  }

  private read(): unknown {
    try {
      return JSON.parse(readFileSync(this.path, 'utf8'));
    } catch (error) {
      if (hasErrorCode(error, 'ENOENT')) return undefined;
      if (error instanceof SyntaxError) return null;
      throw error;
    }
  }
}
