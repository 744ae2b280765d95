import { posix } from 'node:path';
import { unzipSync } from 'fflate';
import { readXml, valueIn } from './read_xml';

const MOST_BYTES = 100 * 1024 * 1024;

/** Unpacked, the file would be too large to be read. */
export class TooLarge extends Error {}

export interface Relation {
  /** The last word of its address. */
  kind: string;
  path: string;
}

/** The parts of a Word, Excel or PowerPoint file that hold text. */
export class OfficePackage {
  private readonly parts = new Map<string, Uint8Array>();

  constructor(bytes: Uint8Array) {
    let total = 0;
    const files = unzipSync(bytes, {
      filter({ name, size, originalSize }) {
        // A part that isn't packed is read as it is, whatever it claims.
        total += Math.max(size, originalSize);
        if (total > MOST_BYTES) throw new TooLarge();
        return /\.(xml|rels)$/i.test(name);
      },
    });
    for (const [name, content] of Object.entries(files)) this.parts.set(name.toLowerCase(), content);
  }

  /** Programs don't agree on capitals. */
  find(path = ''): Uint8Array | undefined {
    const part = this.parts.get(path.toLowerCase());
    // No more was unpacked than the file has announced.
    if (part && !/>\s*$/.test(Buffer.from(part.subarray(-100)).toString('latin1')))
      throw new Error(`${path} has no end.`);
    return part;
  }

  /** What a part names, by the ids under which it does. */
  relationsOf(path: string): Map<string, Relation> {
    const relations = new Map<string, Relation>();
    const { dir, base } = posix.parse(path);
    readXml(this.find(posix.join(dir, '_rels', `${base}.rels`)), {
      open(name, attributes) {
        if (name !== 'Relationship') return;
        const [id, type, target] = ['Id', 'Type', 'Target'].map((key) => valueIn(attributes, key));
        const place = posix.resolve('/', dir, target ?? '').slice(1);
        relations.set(id ?? '', { kind: posix.basename(type ?? ''), path: place });
      },
    });
    return relations;
  }
}
