import type { FailureDetails } from '../../../shared/api/failure';
import type { PageTransport } from '../../../shared/api/page_transport';
import { type FileGlobals, type PageFile, watchFiles } from './page_files';
import { createValueCodec } from './value_codec';

/** Byte arrays up to this size travel inside the text; larger ones go over the byte server. */
export const INLINE_BYTES_LIMIT = 64 * 1024;
/** Longer texts go over the byte server too, which is many times faster than the debugging pipe. */
export const INLINE_TEXT_LIMIT = 128 * 1024;

/**
 * Goes before a value, as `ValueCodec` writes it. An empty text stands for a long one: the last of the parts.
 */
export type ValueMessage = [kind: 'invoke' | 'send', id: number, channel: string, partCount: number];

/** A message from the page: one of these as a line of JSON, then a text. */
export type PageMessage =
  | ValueMessage
  | [kind: 'uploadFailed', id: number]
  /** The page got files and waits for their paths; the host fetches them with `files`. */
  | [kind: 'filesReceived', id: number]
  /** The page wants to use a microphone or a camera, and waits for an answer before it asks the browser. */
  | [kind: 'mediaRequested', id: number, types: string[]]
  | [kind: 'newWindow', url: string];

/** A message to the page, in the same form. */
export type HostMessage =
  /** The addresses of the value's parts, in their order. */
  | [kind: 'push', channel: string, parts: string[]]
  | [kind: 'answer', id: number, parts: string[]]
  /** The text is the message alone. */
  | [kind: 'refusal', id: number, details: FailureDetails]
  /** The addresses to which the parts of the page's message may go. */
  | [kind: 'upload', id: number, parts: string[]]
  | [kind: 'files', id: number]
  | [kind: 'paths', id: number, paths: string[]];

/** The members of the page's global object that the script uses; host code compiles without the browser's types. */
interface PageGlobals extends FileGlobals {
  window: unknown;
  top: unknown;
  location: { href: string };
  document: { baseURI: string };
  btoa(text: string): string;
  atob(text: string): string;
  open(url?: string): unknown;
  navigator: { mediaDevices?: { getUserMedia(constraints?: Record<string, unknown>): Promise<unknown> } };
  fetch(
    address: string,
    options?: { method: string; body: object },
  ): Promise<{ ok: boolean; arrayBuffer(): Promise<ArrayBuffer> }>;
  Blob: new (parts: Uint8Array[]) => object;
}

interface TransportSetup {
  /** The name of the function that the browser gives the page for its way to the host. */
  bindingName: string;
  /** The name under which the host finds the way back; it takes it away at once. */
  receiverName: string;
  operatingSystem: string;
  /** The documents that the host itself has loaded; no other page gets a bridge. */
  ownAddresses: string[];
  inlineBytesLimit: number;
  inlineTextLimit: number;
}

/**
 * The page's end of the bridge. It runs in every frame before any script of the page, from its source text:
 * it may use nothing from outside itself.
 */
function openPageTransport(
  page: PageGlobals & Record<string, unknown>,
  setup: TransportSetup,
  tools: { createValueCodec: typeof createValueCodec; watchFiles: typeof watchFiles },
  runBridgeScript: (platformTransport: PageTransport) => void,
): void {
  const binding = page[setup.bindingName] as ((text: string) => void) | undefined;
  delete page[setup.bindingName];
  if (!binding || page.window !== page.top) return;
  const address = page.location.href.split(/[?#]/, 1)[0] ?? '';
  const isOwn = setup.ownAddresses.some(
    (own) => address === own || (own.endsWith('/') && address.startsWith(own)),
  );
  if (!isOwn) return;

  // Taken now, because scripts of the page may replace them later.
  const { parse, stringify } = JSON;
  const fetch = page.fetch.bind(page);
  const textEncoder = new TextEncoder();
  const textDecoder = new TextDecoder();
  const codec = tools.createValueCodec(
    {
      encode(bytes) {
        let binary = '';
        for (let start = 0; start < bytes.length; start += 0x8000)
          binary += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
        return page.btoa(binary);
      },
      decode(text) {
        const binary = page.atob(text);
        const bytes = new Uint8Array(binary.length);
        for (let index = 0; index < binary.length; index += 1) bytes[index] = binary.charCodeAt(index);
        return bytes;
      },
    },
    setup.inlineBytesLimit,
  );

  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const waitingParts = new Map<number, object[]>();
  const waitingFiles = new Map<number, { files: PageFile[]; resolve(paths: string[]): void }>();
  const listeners = new Map<string, Set<{ listener: (value: unknown) => void }>>();
  let lastId = 0;
  /** Set while a push waits for its bytes: whatever comes after it waits too. */
  let earlierPushes: Promise<void> | undefined;

  function post(message: PageMessage, text = ''): void {
    binding?.(`${stringify(message)}\n${text}`);
  }

  function postValue(kind: 'invoke' | 'send', channel: string, value: unknown): number {
    const { text, parts } = codec.pack(value);
    const isLong = text.length > setup.inlineTextLimit;
    if (isLong) parts.push(textEncoder.encode(text));
    lastId += 1;
    // A blob keeps the bytes as they are now, and the browser sends it faster than an array.
    if (parts.length > 0)
      waitingParts.set(
        lastId,
        parts.map((part) => new page.Blob([part])),
      );
    post([kind, lastId, channel, parts.length], isLong ? '' : text);
    return lastId;
  }

  async function upload(id: number, addresses: string[]): Promise<void> {
    const parts = waitingParts.get(id) ?? [];
    waitingParts.delete(id);
    try {
      await Promise.all(parts.map((body, index) => fetch(addresses[index] ?? '', { method: 'POST', body })));
    } catch {
      post(['uploadFailed', id]);
    }
  }

  async function download(addresses: string[]): Promise<Uint8Array[]> {
    return Promise.all(
      addresses.map(async (part) => {
        const response = await fetch(part);
        if (!response.ok) throw new Error('The bytes of a value did not arrive.');
        return new Uint8Array(await response.arrayBuffer());
      }),
    );
  }

  function unpack(text: string, parts: Uint8Array[]): unknown {
    return codec.unpack(text === '' ? textDecoder.decode(parts.pop()) : text, parts);
  }

  /** Runs the step now, or after the pushes that still wait for their bytes. */
  function inOrder(step: () => void): void {
    if (earlierPushes) void earlierPushes.then(step);
    else step();
  }

  function deliver(channel: string, value: unknown): void {
    const registrations = listeners.get(channel);
    for (const registration of [...(registrations ?? [])]) {
      if (!registrations?.has(registration)) continue;
      try {
        registration.listener(value);
      } catch (error) {
        // A listener that fails must not take the value from the others.
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  function receivePush(channel: string, text: string, addresses: string[]): void {
    if (addresses.length === 0) {
      inOrder(() => deliver(channel, unpack(text, [])));
      return;
    }
    const mine = Promise.all([download(addresses), earlierPushes])
      .then(([parts]) => deliver(channel, unpack(text, parts)))
      .catch((error) => console.error(error))
      .then(() => {
        if (earlierPushes === mine) earlierPushes = undefined;
      });
    earlierPushes = mine;
  }

  function settle(id: number, readAnswer: () => unknown): void {
    const request = requests.get(id);
    requests.delete(id);
    inOrder(() => {
      try {
        request?.resolve(readAnswer());
      } catch (error) {
        request?.reject(error as Error);
      }
    });
  }

  function receive(message: HostMessage, text: string): unknown {
    switch (message[0]) {
      case 'push':
        receivePush(message[1], text, message[2]);
        break;
      case 'answer': {
        const [, id, addresses] = message;
        if (addresses.length === 0) settle(id, () => unpack(text, []));
        else
          download(addresses).then(
            (parts) => settle(id, () => unpack(text, parts)),
            (error) =>
              settle(id, () => {
                throw error;
              }),
          );
        break;
      }
      case 'refusal': {
        const [, id, details] = message;
        waitingParts.delete(id);
        settle(id, () => {
          throw Object.assign(new Error(text), details);
        });
        break;
      }
      case 'upload':
        void upload(message[1], message[2]);
        break;
      case 'files':
        return waitingFiles.get(message[1])?.files;
      case 'paths':
        waitingFiles.get(message[1])?.resolve(message[2]);
        waitingFiles.delete(message[1]);
    }
    return undefined;
  }

  const getPathForFile = tools.watchFiles(
    page,
    (files) =>
      new Promise((resolve) => {
        lastId += 1;
        waitingFiles.set(lastId, { files, resolve });
        post(['filesReceived', lastId]);
      }),
  );

  page.open = (url = '') => {
    post(['newWindow', new URL(url, page.document.baseURI).href]);
    return null;
  };

  const { mediaDevices } = page.navigator;
  if (mediaDevices) {
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (constraints) => {
      const types = ['audio', 'video'].filter((type) => constraints?.[type]);
      await new Promise((resolve, reject) => {
        lastId += 1;
        requests.set(lastId, { resolve, reject });
        post(['mediaRequested', lastId, types]);
      });
      return getUserMedia(constraints);
    };
  }

  Object.defineProperty(page, setup.receiverName, {
    value(text: string) {
      const end = text.indexOf('\n');
      return receive(parse(text.slice(0, end)), text.slice(end + 1));
    },
    configurable: true,
  });

  runBridgeScript({
    operatingSystem: setup.operatingSystem,
    invoke: (channel, payload) =>
      new Promise((resolve, reject) => {
        requests.set(postValue('invoke', channel, payload), { resolve, reject });
      }),
    send(channel, payload) {
      postValue('send', channel, payload);
    },
    subscribe(channel, listener) {
      const registration = { listener };
      const registrations = listeners.get(channel) ?? new Set();
      listeners.set(channel, registrations.add(registration));
      return () => {
        registrations.delete(registration);
      };
    },
    getPathForFile,
  });
}

/** The script that a page runs before its own: the transport, then the bridge script that takes it. */
export function buildPageScript(
  setup: Omit<TransportSetup, 'inlineBytesLimit' | 'inlineTextLimit'>,
  bridgeScript: string,
): string {
  const settings: TransportSetup = {
    ...setup,
    inlineBytesLimit: INLINE_BYTES_LIMIT,
    inlineTextLimit: INLINE_TEXT_LIMIT,
  };
  return `(${openPageTransport})(
    globalThis,
    ${JSON.stringify(settings)},
    { createValueCodec: ${createValueCodec}, watchFiles: ${watchFiles} },
    (platformTransport) => {\n${bridgeScript}\n},
  );`;
}
