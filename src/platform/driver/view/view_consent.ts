/** For so long an input explains what the page does next. */
const INPUT_MS = 5_000;

interface Input {
  atMs: number;
  isSpent: boolean;
}

/**
 * Keeps a page from doing by itself what only its user may start: handing an address to another program, and
 * saving a file. Every input allows one of the two; for further files the user is asked.
 */
export class ViewConsent {
  private last: Input = { atMs: Number.NEGATIVE_INFINITY, isSpent: true };
  /** The inputs behind the frames' last requests, because a server may take its time for a file. */
  private readonly requests = new Map<string, Input>();
  private furtherFiles: Promise<boolean> | undefined;

  constructor(private readonly ask: (fileName: string) => Promise<boolean>) {}

  /** Somebody uses the page. */
  noteInput(): void {
    this.last = { atMs: performance.now(), isSpent: false };
  }

  /** An order for another document is an input to that one, but not to the page that is still there. */
  noteRequest(frameId: string, isOrdered: boolean): void {
    const input = isOrdered ? { atMs: performance.now(), isSpent: false } : this.current();
    if (input.isSpent) this.requests.delete(frameId);
    else this.requests.set(frameId, input);
  }

  /** The page shows another document. */
  arrive(mainFrameId: string): void {
    this.furtherFiles = undefined;
    const input = this.requests.get(mainFrameId);
    if (!input) return;
    // The input that led to a document may explain what the document does at once, such as to begin a promised
    // download.
    input.atMs = performance.now();
    this.last = input;
  }

  /** Answers yes once for each input. */
  spendInput(): boolean {
    return this.spend(this.current());
  }

  async allowFile(frameId: string, url: string, fileName: string): Promise<boolean> {
    const requested = /^https?:/i.test(url) ? this.requests.get(frameId) : undefined;
    this.requests.delete(frameId);
    if (this.spend(requested ?? this.current())) return true;
    this.furtherFiles ??= this.ask(fileName);
    return this.furtherFiles;
  }

  private current(): Input {
    const isRecent = performance.now() - this.last.atMs < INPUT_MS;
    return isRecent ? this.last : { ...this.last, isSpent: true };
  }

  private spend(input: Input): boolean {
    const isAllowed = !input.isSpent;
    input.isSpent = true;
    return isAllowed;
  }
}
