/*
 * Carries messages between the host and the document in a page's main frame. The page calls a
 * binding whose payload is a JSON header, a newline and a text; the host calls back into a
 * receiver function taken from the page. Long texts and bytes travel apart through the byte
 * server, and the message names only their addresses or their count. One document is linked at a
 * time: a new context replaces it, and lines meant for an older one are dropped. Values to the
 * page keep their order even when their parts take time to be offered.
 */
import { randomBytes } from 'node:crypto';
import type { CDPSession } from 'puppeteer-core';
import { tellFailure } from '../../../shared/api/failure';
import type { BridgeEvent } from '../../bridge_port';
import type { Bridge } from './bridge';
import type { ByteServer } from './byte_server';
import { readFilePaths } from './file_field';
import {
  buildPageScript,
  type HostMessage,
  INLINE_BYTES_LIMIT,
  INLINE_TEXT_LIMIT,
  type PageMessage,
  type ValueMessage,
} from './page_transport';
import { createValueCodec } from './value_codec';

interface PageLinkOptions {
  bridge: Bridge;
  byteServer: ByteServer;
  createEvent(): BridgeEvent;
  /** The origin that the browser names for the requests of the page. */
  getOrigin(): string;
  onNewWindow(url: string): void;
  /** Completes when the browser knows whether the page may use these media. */
  onMediaRequest(types: string[]): Promise<void>;
}

/** The document that a page shows now, as far as it has a bridge. */
interface LinkedDocument {
  contextId: number;
  /** The browser's name for the document's receiver; until it is known, messages wait. */
  receiverId: string | undefined;
  /**
   * Lines posted before the receiver is known, in order; openDocument delivers them once it has
   * its answer.
   */
  waiting: string[];
  /**
   * For each message whose parts are under way, the function that makes its read fail, by message
   * id.
   */
  uploads: Map<number, (error: Error) => void>;
}

const codec = createValueCodec(
  {
    // Offset and length matter: a view of 10 bytes within a larger buffer must encode those 10,
    // not the whole buffer.
    encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
    decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
  },
  INLINE_BYTES_LIMIT,
);

/**
 * A message without inline text carries it as the last part, just as postValue sends it. That part
 * has to come off the list first, so that the codec gets only the parts that belong to the value.
 */
function unpack(text: string, parts: Uint8Array[]): unknown {
  if (text !== '') return codec.unpack(text, parts);
  const bytes = parts.pop() ?? new Uint8Array();
  return codec.unpack(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('utf8'), parts);
}

/** The host's end of one page's bridge. */
export class PageLink {
  /**
   * Must stay above receiverName, which is built from it when the fields are initialised in order.
   */
  readonly bindingName = `bridge_${randomBytes(16).toString('hex')}`;
  private readonly receiverName = `${this.bindingName}_receive`;
  private session: CDPSession | undefined;
  private document: LinkedDocument | undefined;
  /** Set while a message waits for its parts to be on offer: whatever comes after it waits too. */
  private earlierMessages: Promise<void> | undefined;
  private lastDelivery: Promise<unknown> | undefined;

  constructor(private readonly options: PageLinkOptions) {}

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
      // Contexts of other frames, and those that are not a frame's default one, get no link.
      if (isDefault && frameId === mainFrameId) void this.openDocument(session, context.id);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (this.document?.contextId === executionContextId) this.close();
    });
    session.on('Runtime.executionContextsCleared', () => this.close());
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const { document } = this;
      // A call from a context other than the linked document's is ignored.
      if (name === this.bindingName && document?.contextId === executionContextId)
        this.receive(document, payload);
    });
  }

  push(channel: string, value: unknown): void {
    if (this.document) this.postValue(this.document, value, (parts) => ['push', channel, parts]);
  }

  /**
   * The order counts: the waiting messages set lastDelivery when they are posted, so it can be
   * read only after they are through.
   */
  async whenTaken(): Promise<void> {
    await this.earlierMessages;
    await this.lastDelivery;
  }

  close(): void {
    const { document } = this;
    this.document = undefined;
    if (document) this.options.byteServer.forget(document);
  }

  private async openDocument(session: CDPSession, contextId: number): Promise<void> {
    this.close();
    const document: LinkedDocument = { contextId, receiverId: undefined, waiting: [], uploads: new Map() };
    // Set before the first await, so that calls from the page are already taken while the receiver
    // is being looked up; answers to them collect in waiting.
    this.document = document;
    const receiver = `globalThis[${JSON.stringify(this.receiverName)}]`;
    const answer = await session
      .send('Runtime.evaluate', {
        expression: `(() => { const receive = ${receiver}; delete ${receiver}; return receive; })()`,
        contextId,
      })
      .catch(() => undefined);
    document.receiverId = answer?.result.objectId;
    // Another document may have been opened during the await, and that one must not be cleared.
    if (!document.receiverId && this.document === document) this.document = undefined; // A page without a bridge.
    for (const text of document.waiting.splice(0)) this.deliver(document, text);
  }

  private receive(document: LinkedDocument, payload: string): void {
    // JSON escapes newlines inside strings, so the first one ends the header: ["send",3,"a",0], a
    // newline and then the text, which may hold further newlines.
    const end = payload.indexOf('\n');
    const message = JSON.parse(payload.slice(0, end)) as PageMessage;
    const text = payload.slice(end + 1);
    const { bridge, createEvent, onMediaRequest, onNewWindow } = this.options;
    switch (message[0]) {
      case 'invoke':
        void this.answer(document, message, text);
        break;
      case 'send': {
        const event = createEvent();
        // A send expects no answer, so when its parts fail to arrive the message is dropped
        // quietly.
        this.read(document, message, text).then(
          (value) => bridge.tell(message[2], event, value),
          () => undefined,
        );
        break;
      }
      case 'uploadFailed':
        document.uploads.get(message[1])?.(new Error('The bytes of the request did not arrive.'));
        break;
      case 'filesReceived':
        void this.namePaths(document, message[1]);
        break;
      case 'mediaRequested':
        // The page gets an empty answer whether the request worked or failed, so it never waits on
        // a failure here.
        onMediaRequest(message[2])
          .catch(() => undefined)
          .then(() => this.postValue(document, undefined, (parts) => ['answer', message[1], parts]));
        break;
      case 'newWindow':
        onNewWindow(message[1]);
    }
  }

  /**
   * A failure while reading, handling or packing ends in a refusal with the same id, so the page
   * can match it to its call.
   */
  private async answer(document: LinkedDocument, message: ValueMessage, text: string): Promise<void> {
    const [, id, channel] = message;
    const event = this.options.createEvent();
    try {
      const payload = await this.read(document, message, text);
      const value = await this.options.bridge.request(channel, event, payload);
      this.postValue(document, value, (parts) => ['answer', id, parts]);
    } catch (error) {
      const { message: told, details } = tellFailure(error);
      this.post(document, ['refusal', id, details], told);
    }
  }

  /** Answers the value of a page's message, for whose parts it first asks the page. */
  private async read(
    document: LinkedDocument,
    [, id, , partCount]: ValueMessage,
    text: string,
  ): Promise<unknown> {
    if (partCount === 0) return unpack(text, []);
    const { byteServer, getOrigin } = this.options;
    const origin = getOrigin();
    // The addresses must be expected before the upload message names them to the page.
    const parts = await Promise.all(
      Array.from({ length: partCount }, () => byteServer.expect(document, origin)),
    );
    // An uploadFailed message with this id rejects the promise and so ends the race below; without
    // it, read would go on waiting for bytes.
    const failure = new Promise<never>((_, reject) => document.uploads.set(id, reject));
    this.post(document, ['upload', id, parts.map(({ address }) => address)]);
    try {
      return unpack(text, await Promise.race([Promise.all(parts.map(({ bytes }) => bytes)), failure]));
    } finally {
      document.uploads.delete(id);
    }
  }

  /** Values reach the page in the order of these calls, whether their parts go along or apart. */
  private postValue(
    document: LinkedDocument,
    value: unknown,
    createMessage: (parts: string[]) => HostMessage,
  ): void {
    const packed = codec.pack(value);
    // Copied, because whoever gave the bytes may change them before the page has them.
    const parts = packed.parts.map((bytes) => new Uint8Array(bytes));
    const isLong = packed.text.length > INLINE_TEXT_LIMIT;
    // The text goes last, where the receiving end looks for it: two byte parts and a long text
    // make three parts and an empty inline text.
    if (isLong) parts.push(Buffer.from(packed.text));
    const text = isLong ? '' : packed.text;
    // The direct way is open only while nothing waits; otherwise a small value would overtake an
    // earlier one with parts.
    if (parts.length === 0 && !this.earlierMessages) {
      this.post(document, createMessage([]), text);
      return;
    }
    const { byteServer, getOrigin } = this.options;
    const origin = getOrigin();
    const offers = Promise.all(parts.map((bytes) => byteServer.offer(document, origin, bytes)));
    // Offers start at once, but posting waits for the message before. If A has a large part and B
    // none, B is posted after A. The catch keeps a failed offer from blocking later messages; only
    // its own message is lost.
    const mine = Promise.all([offers, this.earlierMessages])
      .then(([addresses]) => this.post(document, createMessage(addresses), text))
      .catch(() => undefined)
      .then(() => {
        // Cleared only by the last in the chain; if a newer message has joined meanwhile, the
        // field already belongs to that one.
        if (this.earlierMessages === mine) this.earlierMessages = undefined;
      });
    this.earlierMessages = mine;
  }

  private post(document: LinkedDocument, message: HostMessage, text = ''): void {
    const line = `${JSON.stringify(message)}\n${text}`;
    if (document.receiverId) this.lastDelivery = this.deliver(document, line);
    else document.waiting.push(line);
  }

  /** Calls the page's receiver. The answer names what it gave back, if anything. */
  private async deliver(document: LinkedDocument, line: string): Promise<string | undefined> {
    // The document may have been replaced while its message waited for parts or for the receiver.
    if (document !== this.document) return undefined;
    // The receiver is itself the object the function is called on, hence this(line). The result
    // stays in the page and comes back as an object id, which findPaths uses.
    const answer = await this.session
      ?.send('Runtime.callFunctionOn', {
        objectId: document.receiverId,
        functionDeclaration: 'function (line) { return this(line); }',
        arguments: [{ value: line }],
        silent: true,
      })
      .catch(() => undefined);
    return answer?.result.objectId;
  }

  private async namePaths(document: LinkedDocument, id: number): Promise<void> {
    // A failure becomes an empty list, so the page still gets its reply and the events it held
    // back can go on.
    const paths = await this.findPaths(document, id).catch(() => []);
    this.post(document, ['paths', id, paths]);
  }

  /** Only the browser knows the paths of files that a page got. */
  private async findPaths(document: LinkedDocument, id: number): Promise<string[]> {
    const { session } = this;
    // Delivered directly and not through post, because the receiver's return value, the array of
    // files, is needed here.
    const objectId = await this.deliver(document, `${JSON.stringify(['files', id])}\n`);
    if (!session || !objectId) return [];
    return readFilePaths(session, objectId);
  }
}
