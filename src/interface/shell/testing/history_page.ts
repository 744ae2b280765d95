/**
 * Plays a browser's history for tests with a list of hashes and an index into it. Steps through
 * the navigation object, through `history` or by setting the hash all end in `move`, which sets
 * the index first and then raises 'currententrychange' and 'hashchange' before it returns.
 * Listeners therefore read the new hash already. `replaceState` rewrites the entry in place and
 * raises nothing.
 */
class TestNavigation extends EventTarget {
  readonly entries: string[];
  index = 0;

  constructor(
    startHash: string,
    private readonly move: (to: number) => void,
  ) {
    super();
    this.entries = [startHash];
  }

  /** Steps that took another one's place would have its name, too. */
  get currentEntry(): { key: string } {
    return { key: String(this.index) };
  }

  traverseTo(key: string): { finished: Promise<void> } {
    this.move(Number(key));
    return { finished: Promise.resolve() };
  }

  back(): { finished: Promise<void> } {
    return this.traverseTo(String(Math.max(0, this.index - 1)));
  }

  forward(): { finished: Promise<void> } {
    return this.traverseTo(String(Math.min(this.entries.length - 1, this.index + 1)));
  }

  get canGoBack(): boolean {
    return this.index > 0;
  }

  get canGoForward(): boolean {
    return this.index < this.entries.length - 1;
  }
}

/** A window that keeps a history of hashes, as a browser does; `hasNavigation` false hides how far it reaches. */
export function createHistoryPage(startHash: string, { hasNavigation = true } = {}) {
  const events = new EventTarget();
  // `move` is hoisted and reads `navigation` only when it is called, so the two can refer to each
  // other.
  const navigation = new TestNavigation(startHash, move);

  function move(to: number): void {
    navigation.index = to;
    navigation.dispatchEvent(new Event('currententrychange'));
    events.dispatchEvent(new Event('hashchange'));
  }

  return {
    addEventListener: events.addEventListener.bind(events),
    dispatchEvent: events.dispatchEvent.bind(events),
    navigation: hasNavigation ? navigation : undefined,
    location: {
      search: '',
      get hash() {
        return navigation.entries[navigation.index] ?? '';
      },
      set hash(hash: string) {
        // Setting the present hash again adds no entry and raises no event, as in a browser.
        if (hash === this.hash) return;
        // A new step drops those ahead: at index 0 of '#a', '#b', '#c', setting '#d' leaves '#a',
        // '#d'.
        navigation.entries.splice(navigation.index + 1, navigation.entries.length, hash);
        move(navigation.index + 1);
      },
    },
    history: {
      state: null,
      back() {
        if (navigation.canGoBack) move(navigation.index - 1);
      },
      forward() {
        if (navigation.canGoForward) move(navigation.index + 1);
      },
      replaceState(_state: unknown, _title: string, hash: string) {
        navigation.entries[navigation.index] = hash;
      },
    },
  };
}
