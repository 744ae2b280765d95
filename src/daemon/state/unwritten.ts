const RETRY_MS = 10_000;

/** Changes that have come about and could not be written down, as on a full disk: tried again until they can. */
export class Unwritten {
  private readonly waiting = new Map<string, () => void>();
  private timer: NodeJS.Timeout | undefined;

  /** Writes at once, in place of what waits under the key. Where that fails, the caller learns it, and it is made up for. */
  write(key: string, write: () => void): void {
    this.waiting.set(key, write);
    try {
      this.save(key);
    } catch (error) {
      this.timer ??= setInterval(() => this.saveAll(), RETRY_MS).unref();
      throw error;
    }
  }

  /** For what must come after it. Fails as long as it can't be written. */
  save(key: string): void {
    const write = this.waiting.get(key);
    write?.();
    // The write may have left something for later itself.
    if (this.waiting.get(key) === write) this.waiting.delete(key);
  }

  saveAll(): void {
    for (const key of [...this.waiting.keys()]) {
      try {
        this.save(key);
      } catch {
        // The user has been told; the next try may do better.
      }
    }
    if (this.waiting.size > 0) return;
    clearInterval(this.timer);
    this.timer = undefined;
  }
}
