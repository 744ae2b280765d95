import type { Wording } from '../common/language';
import { notFound } from '../common/refusal';
import { GrowingFile } from './growing_file';
import type { OnDamaged } from './json_file';
import { type ItemChange, KeyedItems } from './keyed_items';

interface ListOptions<Item> {
  /** The word for an item in refusals. */
  noun: Wording;
  idOf(item: Item): string;
  createFirst?: () => Item[];
  /** For records that the daemon can do without. */
  onDamaged?: OnDamaged;
}

/** Records of one kind in one document, in the order in which they came. */
export class JsonList<Item extends object> {
  private readonly keyed: KeyedItems<Item>;
  private readonly file: GrowingFile<readonly Item[], ItemChange<Item>>;

  constructor(
    path: string,
    private readonly options: ListOptions<Item>,
  ) {
    const { idOf, createFirst, onDamaged } = options;
    this.keyed = new KeyedItems(idOf);
    this.file = new GrowingFile<readonly Item[], ItemChange<Item>>(path, {
      isValue: (value): value is Item[] => Array.isArray(value),
      createFirst: createFirst ?? (() => []),
      isChange: this.keyed.isChange,
      apply: this.keyed.apply,
      applyFound: this.keyed.applyFound,
      isRemoval: this.keyed.isRemoval,
      onDamaged,
    });
    if (this.file.isNew && createFirst) this.file.replace(this.items);
  }

  get items(): readonly Item[] {
    return this.file.value;
  }

  find(id: string): Item | undefined {
    return this.keyed.find(this.items, id);
  }

  /** The record with the id; refuses when there is none that is wanted. */
  require(id: string, isWanted: (item: Item) => boolean = () => true): Item {
    const item = this.find(id);
    if (!item || !isWanted(item)) throw notFound(this.options.noun, id);
    return item;
  }

  /** Puts a record in the place of the one with its id, else at the end. */
  put(item: Item): Item {
    this.putAll([item]);
    return item;
  }

  putAll(items: readonly Item[]): void {
    if (items.length > 0) this.file.change(this.keyed.putInto(this.items, items));
  }

  removeWhere(isGone: (item: Item) => boolean): void {
    const gone = this.items.filter(isGone);
    if (gone.length > 0) this.file.change({ remove: gone.map(this.options.idOf) });
  }
}
