import { readFileSync } from 'node:fs';
import { crc32 } from 'node:zlib';
import { inSystemLanguage } from '../common/language';
import { hasErrorCode } from '../common/process_state';
import { KnownFile, keepReplacement } from './known_file';
import { move, replaceFile } from './replace_file';

/** Hears under which path a damaged document is kept from now on. */
export type OnDamaged = (keptAs: string) => void;

let replacementListener: (keptAs: string) => void = () => {};

/** Names who hears where documents are kept that somebody else had put into the place of the daemon's own. */
export function onReplacement(listener: (keptAs: string) => void): void {
  replacementListener = listener;
}

/** To be called last: the listener may write into the same document. */
export function tellOfReplacement(keptAs: string | undefined): void {
  if (keptAs) replacementListener(keptAs);
}

/** One document of the daemon's state, held in memory: always what the file says, also after a failed write. */
export class JsonFile<Value> {
  protected current: Value;
  /** About the size of the document on the disk. */
  protected storedLength = 0;
  /** Nothing has been written yet: what `createFirst` can't make again has to be saved. */
  readonly isNew: boolean;
  protected readonly known: KnownFile;

  constructor(
    protected readonly path: string,
    isValue: (candidate: unknown) => candidate is Value,
    createFirst: () => Value,
    /** For what the daemon can do without. Any other document that is damaged keeps it from starting. */
    onDamaged?: OnDamaged,
  ) {
    this.known = new KnownFile(path, () => crc32(readFileSync(path)));
    const stored = this.read();
    if (isValue(stored)) {
      this.isNew = false;
      this.current = stored;
      return;
    }
    if (stored !== undefined) setAside(path, onDamaged);
    this.isNew = true;
    this.current = createFirst();
  }

  /** To be read only: a change in place would stand although it can't be written. */
  get value(): Value {
    return this.current;
  }

  replace(value: Value): void {
    tellOfReplacement(this.write(value, `${JSON.stringify(value)}\n`));
  }

  /** Answers where the document is kept that somebody else had put there meanwhile. */
  protected write(value: Value, text: string): string | undefined {
    const keptAs = this.known.isReplaced() ? keepReplacement(this.path) : undefined;
    const content = Buffer.from(text);
    replaceFile(this.path, content);
    this.storedLength = text.length;
    this.current = value;
    this.known.note(crc32(content));
    return keptAs;
  }

  private read(): unknown {
    try {
      const content = readFileSync(this.path);
      this.known.note(crc32(content));
      const text = content.toString();
      this.storedLength = text.length;
      return JSON.parse(text);
    } catch (error) {
      if (hasErrorCode(error, 'ENOENT')) return undefined;
      if (error instanceof SyntaxError) return null;
      throw error;
    }
  }
}

/** Keeps a damaged file under another name; refuses to go on without one that is needed. */
export function setAside(path: string, onDamaged: OnDamaged | undefined): void {
  if (!onDamaged)
    throw new Error(
      inSystemLanguage({
        zh: `${path} 已损坏；将它移走即可重新开始。`,
        en: `${path} is damaged; move it away to start afresh.`,
      }),
    );
  const keptAs = `${path}.damaged-${Date.now()}`;
  move(path, keptAs);
  onDamaged(keptAs);
}
