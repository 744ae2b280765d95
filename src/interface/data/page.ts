import type { ReraviziVesktop } from '../../shared/api/bridge/bridge_table';

/** Members under the names that they had first. */
interface EarlierMembers {
  listProviders: ReraviziVesktop['getProviderDetails'];
  upsertProvider: ReraviziVesktop['upsertCustomProvider'];
}

/** The bridge object as a page may find it: one of another version can lack members. */
export type DesktopBridge = Partial<ReraviziVesktop & EarlierMembers>;

/** The part of the window that the data layer uses. */
export interface Page
  extends Pick<EventTarget, 'addEventListener' | 'removeEventListener' | 'dispatchEvent'> {
  reraviziVesktop?: DesktopBridge;
  /** Stands in for the bridge while performance tracing runs. */
  __desktopBridgeOverride?: DesktopBridge;
  readonly location: { hash: string };
  readonly navigator: {
    readonly language?: string;
    readonly clipboard?: Partial<Pick<Clipboard, 'write' | 'writeText'>>;
    readonly locks?: { request<Answer>(name: string, task: () => Promise<Answer>): Promise<Answer> };
  };
  readonly localStorage: Pick<Storage, 'getItem' | 'setItem'>;
  open(address: string, target: string, features: string): unknown;
  fetch(address: string, options?: RequestInit): Promise<Response>;
}

let current: Page | null = typeof window === 'undefined' ? null : window;

export function getPage(): Page | null {
  return current;
}

/** Lets a test give the page where no window exists. */
export function setPage(page: Page | null): void {
  current = page;
}
