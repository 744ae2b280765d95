import type { PageTransport } from '../../shared/api/page_transport';
import { type Base64, createValueCodec, type ValueCodec } from './value_codec';

/** Byte arrays up to this size travel inside the text; larger ones take the byte road. */
export const INLINE_BYTES_LIMIT = 64 * 1024;

/** What the page sends through its binding: one line of JSON with these members, then the packed value. */
export type PageMessage =
  ['invoke' | 'send', id: number, channel: string, partCount: number] | ['failed', id: number];

/** What the host hands to the page's receiver. */
export type HostMessage =
  /** The addresses of the value's parts, in their order. */
  | ['push', channel: string, parts: string[]]
  | ['answer', id: number, parts: string[]]
  | ['refusal', id: number]
  /** Where the parts of the page's message may go. */
  | ['upload', id: number, parts: string[]];

/** The members of a page's global object that the script uses; host code compiles without the browser's types. */
interface PageGlobals {
  window: unknown;
  top: unknown;
  location: { href: string };
  btoa(text: string): string;
  atob(text: string): string;
  fetch(
    address: string,
    options?: { method: string; body: Uint8Array },
  ): Promise<{ ok: boolean; arrayBuffer(): Promise<ArrayBuffer> }>;
}

interface TransportSetup {
  /** The name of the function that the browser gives the page for its way to the host. */
  bindingName: string;
  /** The name under which the host finds the way back; it takes it away at once. */
  receiverName: string;
  operatingSystem: string;
  /** The documents that the host itself has loaded; no other page gets a bridge. */
  ownAddresses: string[];
  inlineLimit: number;
}

/**
 * The page's end of the bridge. The page runs this function from its source text, before any script of its own and
 * in every frame, so it may use nothing from outside itself.
 */
function openPageTransport(
  page: PageGlobals & Record<string, unknown>,
  setup: TransportSetup,
  createCodec: (base64: Base64, inlineLimit: number) => ValueCodec,
  runBridgeScript: (platformTransport: PageTransport) => void,
): void {
  const post = page[setup.bindingName] as ((text: string) => void) | undefined;
  delete page[setup.bindingName];
  if (!post || page.window !== page.top) return;
  const address = page.location.href.split(/[?#]/, 1)[0] ?? '';
  if (!setup.ownAddresses.some((own) => address === own || (own.endsWith('/') && address.startsWith(own))))
    return;

  // Taken now, because the page may replace them later.
  const fetch = page.fetch.bind(page);
  const { parse, stringify } = JSON;
  const chunkLength = 0x8000;
  const codec = createCodec(
    {
      encode(bytes) {
        let binary = '';
        for (let start = 0; start < bytes.length; start += chunkLength)
          binary += String.fromCharCode(...bytes.subarray(start, start + chunkLength));
        return page.btoa(binary);
      },
      decode(text) {
        const binary = page.atob(text);
        const bytes = new Uint8Array(binary.length);
        for (let index = 0; index < binary.length; index += 1) bytes[index] = binary.charCodeAt(index);
        return bytes;
      },
    },
    setup.inlineLimit,
  );

  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const waitingParts = new Map<number, Uint8Array[]>();
  const listeners = new Map<string, Set<{ listener: (value: unknown) => void }>>();
  let lastId = 0;
  /** Set while a push waits for its bytes: whatever comes after it waits too. */
  let earlierPushes: Promise<void> | undefined;

  function post_(kind: 'invoke' | 'send', channel: string, payload: unknown): number {
    const { text, parts } = codec.pack(payload);
    lastId += 1;
    if (parts.length > 0) waitingParts.set(lastId, parts);
    post?.(`${stringify([kind, lastId, channel, parts.length])}\n${text}`);
    return lastId;
  }

  async function fetchParts(addresses: string[]): Promise<Uint8Array[]> {
    return Promise.all(
      addresses.map(async (part) => {
        const response = await fetch(part);
        if (!response.ok) throw new Error('The bytes of a value did not arrive.');
        return new Uint8Array(await response.arrayBuffer());
      }),
    );
  }

  async function upload(id: number, addresses: string[]): Promise<void> {
    const parts = waitingParts.get(id) ?? [];
    waitingParts.delete(id);
    try {
      await Promise.all(
        addresses.map((part, index) => fetch(part, { method: 'POST', body: parts[index] as Uint8Array })),
      );
    } catch {
      post?.(`${stringify(['failed', id])}\n`);
    }
  }

  function deliver(channel: string, value: unknown): void {
    for (const registration of [...(listeners.get(channel) ?? [])]) {
      if (!listeners.get(channel)?.has(registration)) continue;
      try {
        registration.listener(value);
      } catch (error) {
        // One listener's fault must not take the value from the others.
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  function inOrder(step: () => Promise<void> | void, isAwaited: boolean): void {
    if (!earlierPushes && !isAwaited) {
      void step();
      return;
    }
    const mine = (earlierPushes ?? Promise.resolve()).then(step).catch((error) => console.error(error));
    earlierPushes = mine;
    void mine.then(() => {
      if (earlierPushes === mine) earlierPushes = undefined;
    });
  }

  function receive(text: string): void {
    const end = text.indexOf('\n');
    const message = parse(text.slice(0, end)) as HostMessage;
    const body = text.slice(end + 1);
    switch (message[0]) {
      case 'push': {
        const [, channel, addresses] = message;
        if (addresses.length === 0) {
          inOrder(() => deliver(channel, codec.unpack(body, [])), false);
          return;
        }
        const arriving = fetchParts(addresses);
        arriving.catch(() => undefined);
        inOrder(async () => deliver(channel, codec.unpack(body, await arriving)), true);
        return;
      }
      case 'answer': {
        const [, id, addresses] = message;
        const request = requests.get(id);
        requests.delete(id);
        if (addresses.length === 0) {
          inOrder(() => request?.resolve(codec.unpack(body, [])), false);
          return;
        }
        fetchParts(addresses).then(
          (parts) => inOrder(() => request?.resolve(codec.unpack(body, parts)), false),
          (error) => request?.reject(error),
        );
        return;
      }
      case 'refusal': {
        const request = requests.get(message[1]);
        requests.delete(message[1]);
        waitingParts.delete(message[1]);
        inOrder(() => request?.reject(new Error(parse(body))), false);
        return;
      }
      case 'upload':
        void upload(message[1], message[2]);
    }
  }

  Object.defineProperty(page, setup.receiverName, { value: receive, configurable: true });
  runBridgeScript({
    operatingSystem: setup.operatingSystem,
    invoke: (channel, payload) =>
      new Promise((resolve, reject) => {
        requests.set(post_('invoke', channel, payload), { resolve, reject });
      }),
    send(channel, payload) {
      post_('send', channel, payload);
    },
    subscribe(channel, listener) {
      const registration = { listener };
      const registrations = listeners.get(channel) ?? new Set();
      listeners.set(channel, registrations.add(registration));
      return () => {
        registrations.delete(registration);
      };
    },
    getPathForFile() {
      throw new Error('This file has no path.');
    },
  });
}

/** The script that a page runs before its own: the transport, then the bridge script that takes it. */
export function buildPageScript(setup: Omit<TransportSetup, 'inlineLimit'>, bridgeScript: string): string {
  const settings = JSON.stringify({ ...setup, inlineLimit: INLINE_BYTES_LIMIT } satisfies TransportSetup);
  return `(${openPageTransport})(globalThis, ${settings}, ${createValueCodec}, (platformTransport) => {\n${bridgeScript}\n});`;
}
