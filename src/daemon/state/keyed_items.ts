import { isRecord } from '../../shared/api/json_record';

export type ItemChange<Item> = { put: readonly Item[] } | { remove: readonly string[] };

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

  /** Puts each record in the place of the one with its id, else at the end. */
  readonly apply = (items: readonly Item[], changes: readonly ItemChange<Item>[]): readonly Item[] => {
    const byId = new Map(this.mapOf(items));
    for (const change of changes) {
      if ('put' in change) for (const item of change.put) byId.set(this.idOf(item), item);
      else for (const id of change.remove) byId.delete(id);
    }
    const changed = [...byId.values()];
    this.latest = { items: changed, byId };
    return changed;
  };

  private mapOf(items: readonly Item[]): ReadonlyMap<string, Item> {
    if (this.latest?.items !== items) {
      this.latest = { items, byId: new Map(items.map((item) => [this.idOf(item), item])) };
    }
    return this.latest.byId;
  }
}
