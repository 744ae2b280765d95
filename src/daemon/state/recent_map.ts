/**
 * Keeps the values that were used of late. Jobs open sessions by the thousand while the daemon runs for weeks, and
 * hardly anybody comes back to one of them.
 */
export class RecentMap<Value> {
  private readonly entries = new Map<string, Value>();

  constructor(
    private readonly most: number,
    /** Those stay, however long ago they were used. */
    private readonly isNeeded: (key: string) => boolean = () => false,
    private readonly onForgotten: (value: Value) => void = () => {},
  ) {}

  get(key: string): Value | undefined {
    const value = this.entries.get(key);
    if (value !== undefined) this.set(key, value);
    return value;
  }

  set(key: string, value: Value): void {
    // The key becomes the last one.
    this.entries.delete(key);
    this.entries.set(key, value);
    for (const [old, forgotten] of this.entries) {
      if (this.entries.size <= this.most) return;
      if (old === key || this.isNeeded(old)) continue;
      this.entries.delete(old);
      this.onForgotten(forgotten);
    }
  }

  delete(key: string): void {
    this.entries.delete(key);
  }
}
