const RETRY_MS = 10_000;

/** Answers that could not go into the history when their turn ended, as on a full disk: tried again until they can. */
export class UnsavedAnswers {
  private readonly waiting = new Map<string, () => void>();
  private timer: NodeJS.Timeout | undefined;

  add(sessionId: string, save: () => void): void {
    this.waiting.set(sessionId, save);
    this.timer ??= setInterval(() => this.saveAll(), RETRY_MS).unref();
  }

  /** Comes before anything else goes into the session's history. Fails as long as nothing can. */
  save(sessionId: string): void {
    this.waiting.get(sessionId)?.();
    this.waiting.delete(sessionId);
  }

  saveAll(): void {
    for (const sessionId of this.waiting.keys()) {
      try {
        this.save(sessionId);
      } catch {
        // The user has been told; the next try may do better.
      }
    }
    if (this.waiting.size > 0) return;
    clearInterval(this.timer);
    this.timer = undefined;
  }
}
