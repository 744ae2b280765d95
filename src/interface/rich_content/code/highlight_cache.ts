interface Highlighted {
  html: string;
  /** Counted as the text's length. */
  size: number;
}

/** Highlighted code, the least recently used first. The same code drawn again is highlighted once. */
export class HighlightCache {
  readonly #entries = new Map<string, Highlighted>();
  readonly #pending = new Map<string, Promise<string>>();
  #totalSize = 0;

  constructor(
    private readonly limit = 64,
    private readonly sizeLimit = 256 * 1024,
  ) {}

  get(key: string): string | undefined {
    const entry = this.#entries.get(key);
    if (!entry) return undefined;
    this.#entries.delete(key);
    this.#entries.set(key, entry);
    return entry.html;
  }

  /** Calls `produce` only when the code is neither here nor on its way. */
  async resolve(key: string, produce: () => Promise<string>): Promise<string> {
    const known = this.get(key) ?? this.#pending.get(key);
    if (known !== undefined) return known;
    const result = produce();
    this.#pending.set(key, result);
    try {
      const html = await result;
      this.#store(key, html);
      return html;
    } finally {
      this.#pending.delete(key);
    }
  }

  #store(key: string, html: string): void {
    this.#entries.set(key, { html, size: html.length });
    this.#totalSize += html.length;
    for (const [oldKey, { size }] of this.#entries) {
      const isFull = this.#entries.size > this.limit || this.#totalSize > this.sizeLimit;
      if (!isFull || this.#entries.size === 1) return;
      this.#entries.delete(oldKey);
      this.#totalSize -= size;
    }
  }
}
