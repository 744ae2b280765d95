/*
 * Joins the main document of one page to the host's bridge. The page's messages come through a CDP
 * binding, are unpacked and handed to the bridge; answers and pushes go back through a receiver
 * function taken from the page's global object. Either way a message is a line of JSON, a line
 * break and the packed value, while large byte arrays travel by the byte road. A new main-frame
 * context replaces the current document, so ids, queues and uploads live in its `PageDocument`.
 * `connect` must come first, as it supplies the session and the listeners.
 */
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { BridgeEvent } from '../bridge_port';
import type { Bridge } from './bridge';
import type { ByteRoad } from './byte_road';
import { buildPageScript, type HostMessage, INLINE_BYTES_LIMIT, type PageMessage } from './page_transport';
import { createValueCodec, type PackedValue } from './value_codec';

export interface PageLinkOptions {
  bindingName: string;
  bridge: Bridge;
  byteRoad: ByteRoad;
  createEvent(frameId: string | undefined): BridgeEvent;
  getOrigin(): string;
}

const codec = createValueCodec(
  {
    encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
    // A small Buffer can be a slice of a shared pool. The copy owns a buffer of exactly its
    // length, which the codec can then pass on whole.
    decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
  },
  INLINE_BYTES_LIMIT,
);

/** The document that a page shows now, as far as it has a bridge. */
interface PageDocument {
  contextId: number;
  /** The document's receiver, once the browser has named it; until then messages wait. */
  receiverId: string | undefined;
  waiting: string[];
  /** What the current turn of the loop has for the document so far. */
  outgoing: string[];
  /**
   * By the id of the page's message: what makes the `unpack` that waits for its bytes fail.
   */
  uploads: Map<number, (error: Error) => void>;
}

/** The host's end of one page's bridge. */
export class PageLink {
  readonly bindingName: string;
  private readonly receiverName: string;
  private session: CDPSession | undefined;
  private readonly frameIds = new Map<number, string>();
  private document: PageDocument | undefined;
  /** Messages whose parts are still being offered hold back the ones behind them. */
  private sending: Promise<void> | undefined;

  constructor(private readonly options: PageLinkOptions) {
    this.bindingName = options.bindingName;
    this.receiverName = `${options.bindingName}_receive`;
  }

  buildScript(ownAddresses: string[], bridgeScript: string): string {
    const { bindingName, receiverName } = this;
    return buildPageScript(
      { bindingName, receiverName, operatingSystem: process.platform, ownAddresses },
      bridgeScript,
    );
  }

  connect(session: CDPSession, mainFrameId: string): void {
    this.session = session;
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
      // Isolated worlds have contexts too, but the bridge belongs to the page's own.
      if (!isDefault) return;
      this.frameIds.set(context.id, frameId);
      // `openDocument` sets the current document before its first await, so a message that the
      // page sends before the receiver is known is still accepted.
      if (frameId === mainFrameId) void this.openDocument(session, context);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.frameIds.delete(executionContextId);
      if (this.document?.contextId === executionContextId) this.closeDocument();
    });
    session.on('Runtime.executionContextsCleared', () => {
      this.frameIds.clear();
      this.closeDocument();
    });
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === this.bindingName) this.receive(payload, executionContextId);
    });
  }

  close(): void {
    this.closeDocument();
  }

  push(channel: string, value: unknown): void {
    const { document } = this;
    if (document) this.post(document, codec.pack(value), (parts) => ['push', channel, parts]);
  }

  private async openDocument(
    session: CDPSession,
    context: Protocol.Runtime.ExecutionContextDescription,
  ): Promise<void> {
    this.closeDocument();
    const document: PageDocument = {
      contextId: context.id,
      receiverId: undefined,
      waiting: [],
      outgoing: [],
      uploads: new Map(),
    };
    this.document = document;
    const name = JSON.stringify(this.receiverName);
    // Without `returnByValue` the browser answers with a handle to the function. Where there is no
    // receiver the result is undefined, which has no `objectId`.
    const answer = await session
      .send('Runtime.evaluate', {
        expression: `(() => { const receive = globalThis[${name}]; delete globalThis[${name}]; return receive; })()`,
        contextId: context.id,
      })
      .catch(() => undefined);
    document.receiverId = answer?.result.objectId;
    const waiting = document.waiting.splice(0);
    // No await stands between naming the receiver and this loop, so no newer message can overtake
    // the waiting ones. The check below matters because another document may have opened in the
    // meantime.
    if (document.receiverId) for (const text of waiting) this.deliver(document, text);
    else if (this.document === document) this.document = undefined; // A page without a bridge.
  }

  private closeDocument(): void {
    const { document } = this;
    if (!document) return;
    this.document = undefined;
    this.options.byteRoad.forget(document);
  }

  private receive(payload: string, contextId: number): void {
    const { document } = this;
    if (!document || document.contextId !== contextId) return;
    // JSON escapes line breaks inside texts, so the first one ends the header. In
    // `["invoke",7,"open",0]` followed by a break and `[null,[]]`, `end` is 21 and the body starts
    // at 22.
    const end = payload.indexOf('\n');
    const message = JSON.parse(payload.slice(0, end)) as PageMessage;
    if (message[0] === 'failed') {
      document.uploads.get(message[1])?.(new Error('The bytes of the request did not arrive.'));
      return;
    }
    const [kind, id, channel, partCount] = message;
    const event = this.options.createEvent(this.frameIds.get(contextId));
    const body = payload.slice(end + 1);
    if (kind === 'send') {
      void this.unpack(document, id, body, partCount).then((value) =>
        this.options.bridge.tell(channel, event, value),
      );
      return;
    }
    // Without parts nothing is awaited before `bridge.request`, so it is called while the message
    // is being received. A request with parts gets there only after its upload, and later ones may
    // pass it.
    void this.answer(document, id, async () => {
      const value =
        partCount === 0 ? codec.unpack(body, []) : await this.unpack(document, id, body, partCount);
      return this.options.bridge.request(channel, event, value);
    });
  }

  private async unpack(
    document: PageDocument,
    id: number,
    body: string,
    partCount: number,
  ): Promise<unknown> {
    if (partCount === 0) return codec.unpack(body, []);
    const { byteRoad, getOrigin } = this.options;
    const origins = [getOrigin()];
    const parts = await Promise.all(
      Array.from({ length: partCount }, () => byteRoad.expect(document, origins)),
    );
    // Registered before the page learns the addresses, so that a 'failed' message finds it. The
    // parts keep their order throughout, because the packed text refers to them by index.
    const failure = new Promise<never>((_, reject) => document.uploads.set(id, reject));
    this.postText(document, ['upload', id, parts.map((part) => part.address)], '');
    try {
      return codec.unpack(body, await Promise.race([failure, Promise.all(parts.map((part) => part.bytes))]));
    } finally {
      document.uploads.delete(id);
    }
  }

  private async answer(document: PageDocument, id: number, run: () => Promise<unknown>): Promise<void> {
    try {
      // Packing stands inside the try as well: a result that can't be sent, such as a function,
      // becomes a refusal instead of leaving the page without a reply.
      const packed = codec.pack(await run());
      this.post(document, packed, (parts) => ['answer', id, parts]);
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      this.postText(document, ['refusal', id], JSON.stringify(text));
    }
  }

  /** Messages reach the page in the order of these calls, whether their bytes go along or apart. */
  private post(
    document: PageDocument,
    { text, parts }: PackedValue,
    createMessage: (parts: string[]) => HostMessage,
  ): void {
    if (parts.length === 0 && !this.sending) {
      this.postText(document, createMessage([]), text);
      return;
    }
    const { byteRoad, getOrigin } = this.options;
    const origins = [getOrigin()];
    const offers = Promise.all(parts.map((bytes) => byteRoad.offer(document, origins, bytes)));
    // If A has a large array and B, posted next, has none, B finds `sending` set and goes out
    // after A. Offers themselves start at once, side by side. The catch keeps a failed offer from
    // stopping the messages behind it.
    const mine = Promise.all([offers, this.sending])
      .then(([addresses]) => this.postText(document, createMessage(addresses), text))
      .catch(() => undefined)
      .then(() => {
        // A later message may have taken the place by now, and those after it must wait for that
        // one.
        if (this.sending === mine) this.sending = undefined;
      });
    this.sending = mine;
  }

  private postText(document: PageDocument, message: HostMessage, body: string): void {
    const text = `${JSON.stringify(message)}\n${body}`;
    if (document.receiverId) this.deliver(document, text);
    else if (document === this.document) document.waiting.push(text);
  }

  /** The messages of one turn of the host's loop go together: each call of the browser costs more than they do. */
  private deliver(document: PageDocument, text: string): void {
    // `push` answers the new length, so only the first text queues a flush: three in one turn give
    // 1, 2 and 3, and one call with three arguments.
    if (document.outgoing.push(text) === 1) queueMicrotask(() => this.flush(document));
  }

  private flush(document: PageDocument): void {
    const texts = document.outgoing.splice(0);
    // The function is called on the receiver, which is therefore its `this`. Each text has its own
    // try, so one that fails doesn't hold up the rest.
    this.session
      ?.send('Runtime.callFunctionOn', {
        objectId: document.receiverId,
        functionDeclaration: 'function (...texts) { for (const text of texts) try { this(text); } catch {} }',
        arguments: texts.map((value) => ({ value })),
        silent: true,
      })
      .catch(() => undefined);
  }
}
