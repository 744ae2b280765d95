/** One announcement with any number of listeners. Listeners run in the order in which they were added. */
export interface Signal<Values extends unknown[]> {
  /** Adds a listener; the answer removes exactly this registration. */
  subscribe(listener: (...values: Values) => void): () => void;
}

/** An announcement whose default reaction a listener can prevent. */
export interface CancellableEvent {
  readonly isPrevented: boolean;
  preventDefault(): void;
}

export class Emitter<Values extends unknown[]> implements Signal<Values> {
  private readonly registrations = new Set<{ listener: (...values: Values) => void }>();

  subscribe(listener: (...values: Values) => void): () => void {
    const registration = { listener };
    this.registrations.add(registration);
    return () => {
      this.registrations.delete(registration);
    };
  }

  emit(...values: Values): void {
    for (const registration of [...this.registrations]) {
      if (this.registrations.has(registration)) registration.listener(...values);
    }
  }
}

export class PreventableEvent implements CancellableEvent {
  private prevented = false;

  get isPrevented(): boolean {
    return this.prevented;
  }

  preventDefault(): void {
    this.prevented = true;
  }
}
