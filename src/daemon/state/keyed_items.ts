import { createHash } from 'node:crypto';
import { isRecord } from '../../shared/api/json_record';

export type ItemChange<Item> =
  /** `over` tells each record as it was before by its digest; null where there was none. */
  { put: readonly Item[]; over?: readonly (string | null)[] } | { remove: readonly string[] };

const digestOf = (item: object | undefined): string | null =>
  item ? createHash('sha256').update(JSON.stringify(item)).digest('base64').slice(0, 16) : null;

/** Changes and finds the records of a list by their ids. There may be thousands. */
export class KeyedItems<Item extends object> {
  private latest: { items: readonly Item[]; byId: ReadonlyMap<string, Item> } | undefined;

  constructor(private readonly idOf: (item: Item) => string) {}

  readonly isChange = (candidate: unknown): candidate is ItemChange<Item> =>
    isRecord(candidate) && (Array.isArray(candidate.put) || Array.isArray(candidate.remove));

  readonly isRemoval = (change: ItemChange<Item>): boolean => 'remove' in change;

  find(items: readonly Item[], id: string): Item | undefined {
    return this.mapOf(items).get(id);
  }

  /** The change that puts each record in the place of the one with its id, else at the end. */
  putInto(items: readonly Item[], put: readonly Item[]): ItemChange<Item> {
    return { put, over: put.map((item) => digestOf(this.find(items, this.idOf(item)))) };
  }

  readonly apply = (items: readonly Item[], changes: readonly ItemChange<Item>[]): readonly Item[] =>
    this.applyWhere(items, changes, () => true);

  /**
   * Applies changes that were found beside a document. An earlier version, which doesn't know them, may have gone on with
   * it meanwhile: what was changed or deleted there stays so.
   */
  readonly applyFound = (items: readonly Item[], changes: readonly ItemChange<Item>[]): readonly Item[] =>
    this.applyWhere(items, changes, (before, over) => over === undefined || over === digestOf(before));

  private applyWhere(
    items: readonly Item[],
    changes: readonly ItemChange<Item>[],
    isWanted: (before: Item | undefined, over: string | null | undefined) => boolean,
  ): readonly Item[] {
    const byId = new Map(this.mapOf(items));
    for (const change of changes) {
      if ('put' in change) {
        const wanted = change.put.filter((item, index) =>
          isWanted(byId.get(this.idOf(item)), change.over?.[index]),
        );
        for (const item of wanted) byId.set(this.idOf(item), item);
      } else for (const id of change.remove) byId.delete(id);
    }
    const changed = [...byId.values()];
    this.latest = { items: changed, byId };
    return changed;
  }

  private mapOf(items: readonly Item[]): ReadonlyMap<string, Item> {
    if (this.latest?.items !== items) {
      this.latest = { items, byId: new Map(items.map((item) => [this.idOf(item), item])) };
    }
    return this.latest.byId;
  }
}
