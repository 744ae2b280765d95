import type { PagePort } from './page_port';

/** Who sent a request; the values are the driver's own findings, never the page's word. */
export interface BridgeEvent {
  page: PagePort;
  /** Absent when the frame is gone by now. */
  frame: { url: string; isTopFrame: boolean } | undefined;
}

/**
 * The host's end of the bridge. Values travel by copy: byte arrays stay byte arrays, an absent member stays
 * absent and null stays null. A failed handler rejects the page's request with exactly its message, and with
 * the failure's details.
 */
export interface BridgePort {
  /** One handler a channel; a second one is an error. */
  handle(channel: string, handler: (event: BridgeEvent, payload: unknown) => unknown): void;
  on(channel: string, handler: (event: BridgeEvent, payload: unknown) => void): void;
}
