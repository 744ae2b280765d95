import { bridgeTable } from '../../../shared/api/bridge/bridge_table';
import type { PushedValueOf } from '../../../shared/api/bridge/table_entry';
import { type DesktopBridge, type Page, setPage } from '../page';
import { forgetSharedReads } from '../shared_reads';

type BridgeTable = typeof bridgeTable;

export interface ScriptedBridge {
  /** Every request since the start: the member's name and its arguments. */
  readonly calls: readonly (readonly [member: string, ...values: unknown[]])[];
  /** Pushes a value to the listeners of a member such as `onQueueUpdated`. */
  push<Name extends keyof BridgeTable>(member: Name, value: PushedValueOf<BridgeTable[Name]>): void;
}

/** A page for tests that run without a window. */
export function createTestPage(members: Partial<Page> = {}): Page {
  const stored = new Map<string, string>();
  const refuse = (what: string) => (): never => {
    throw new Error(`This test page has no ${what}.`);
  };
  return Object.assign(new EventTarget(), {
    location: { hash: '' },
    navigator: {},
    localStorage: {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, value: string) => {
        stored.set(key, value);
      },
    },
    open: refuse('browsing contexts'),
    fetch: refuse('network'),
    ...members,
  });
}

/**
 * Gives the data layer a bridge with exactly the given request members and every listener member, in place of
 * the one before. Without a window it also gets a fresh page, with the given members of its own.
 */
export function scriptBridge(members: DesktopBridge = {}, page: Partial<Page> = {}): ScriptedBridge {
  forgetSharedReads();
  const calls: [member: string, ...values: unknown[]][] = [];
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  const bridge: DesktopBridge = { isDesktop: true };

  for (const [name, entry] of Object.entries(bridgeTable)) {
    if (entry.kind !== 'listener') continue;
    const callbacks = new Set<(value: unknown) => void>();
    listeners.set(name, callbacks);
    const listen = (callback: (value: unknown) => void) => {
      callbacks.add(callback);
      return () => callbacks.delete(callback);
    };
    Object.assign(bridge, { [name]: listen });
  }
  for (const [name, member] of Object.entries(members)) {
    const record = (...values: unknown[]) => {
      calls.push([name, ...values]);
      return typeof member === 'function' ? Reflect.apply(member, bridge, values) : undefined;
    };
    Object.assign(bridge, { [name]: typeof member === 'function' ? record : member });
  }

  if (typeof window === 'undefined') setPage(createTestPage({ reraviziVesktop: bridge, ...page }));
  else Object.assign(window, { __desktopBridgeOverride: bridge });

  return {
    calls,
    push(member, value) {
      for (const callback of listeners.get(member) ?? []) callback(value);
    },
  };
}

/** Takes the bridge away again, as in a page that no desktop has opened. */
export function removeBridge(page: Partial<Page> = {}): void {
  forgetSharedReads();
  if (typeof window === 'undefined') setPage(createTestPage(page));
  else Object.assign(window, { __desktopBridgeOverride: undefined, reraviziVesktop: undefined });
}
