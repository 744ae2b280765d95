import { readFileSync } from 'node:fs';
import { hasErrorCode } from '../common/process_state';
import { replaceFile } from './replace_file';

/** One document of the daemon's state, held in memory and written with every `save`. */
export class JsonFile<Value> {
  value: Value;
  /** Nothing has been written yet: what `createFirst` can't make again has to be saved. */
  readonly isNew: boolean;

  constructor(
    private readonly path: string,
    isValue: (candidate: unknown) => candidate is Value,
    createFirst: () => Value,
  ) {
    const stored = this.read();
    this.isNew = stored === undefined;
    if (stored === undefined) {
      this.value = createFirst();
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
