import type { Wording } from '../common/language';
import { notFound } from '../common/refusal';
import { JsonFile, type OnDamaged } from './json_file';

interface ListOptions<Item> {
  /** What a refusal calls an item. */
  noun: Wording;
  idOf(item: Item): string;
  createFirst?: () => Item[];
  /** For records that the daemon can do without. */
  onDamaged?: OnDamaged;
}

/** Records of one kind in one document, in the order in which they came. */
export class JsonList<Item extends object> {
  private readonly file: JsonFile<readonly Item[]>;

  constructor(
    path: string,
    private readonly options: ListOptions<Item>,
  ) {
    const isList = (value: unknown): value is Item[] => Array.isArray(value);
    this.file = new JsonFile(path, isList, options.createFirst ?? (() => []), options.onDamaged);
    if (this.file.isNew && options.createFirst) this.file.replace(this.items);
  }

  get items(): readonly Item[] {
    return this.file.value;
  }

  find(id: string): Item | undefined {
    return this.items.find((item) => this.options.idOf(item) === id);
  }

  /** The record with the id; refuses when there is none that is wanted. */
  require(id: string, isWanted: (item: Item) => boolean = () => true): Item {
    const item = this.find(id);
    if (!item || !isWanted(item)) throw notFound(this.options.noun, id);
    return item;
  }

  /** Puts a record in the place of the one with its id, else at the end. */
  put(item: Item): Item {
    const id = this.options.idOf(item);
    const index = this.items.findIndex((other) => this.options.idOf(other) === id);
    this.file.replace(index < 0 ? [...this.items, item] : this.items.with(index, item));
    return item;
  }

  removeWhere(isGone: (item: Item) => boolean): void {
    const kept = this.items.filter((item) => !isGone(item));
    if (kept.length < this.items.length) this.file.replace(kept);
  }
}
