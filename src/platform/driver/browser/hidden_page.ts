/*
 * Runs small scripts in one hidden browser page to convert images, reach the clipboard and look up
 * cookies. The page is opened on first need and shared by later calls until its session detaches.
 * Text and small values travel inside the evaluated script and its result, while image bytes go
 * through the byte server, from which the script fetches its input and to which it posts its
 * answer.
 */
import type { CDPSession } from 'puppeteer-core';
import type { Cookie } from '../../session_port';
import type { ByteServer } from '../page/byte_server';
import type { BrowserPage } from './launched_browser';

/** An address of its own keeps the permissions of this page from all others. Nothing is ever asked there. */
const ORIGIN = 'http://workshop.localhost';

/** Base64 by media type. */
type ClipboardContent = Record<string, string>;

/**
 * A page that no window shows, for what the browser can do better than any program that may be installed:
 * decode images and use the clipboard.
 */
export class HiddenPage {
  /**
   * Set as soon as opening starts, so that calls made meanwhile wait for the same page instead of
   * opening a second one.
   */
  private page: Promise<CDPSession> | undefined;
  private session: CDPSession | undefined;

  constructor(
    private readonly openHiddenPage: () => Promise<BrowserPage>,
    private readonly getRoot: () => Promise<CDPSession>,
    private readonly byteServer: ByteServer,
  ) {}

  /** The image as PNG, or nothing when the browser can't read it. */
  async toPng(image: Uint8Array): Promise<Uint8Array | undefined> {
    // Only a failure to decode becomes undefined. An error while drawing or encoding still
    // rejects.
    return this.exchange(
      `async (image) => {
        const bitmap = await createImageBitmap(new Blob([image])).catch(() => undefined);
        if (!bitmap) return undefined;
        const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
        canvas.getContext('2d').drawImage(bitmap, 0, 0);
        return canvas.convertToBlob({ type: 'image/png' });
      }`,
      image,
    );
  }

  async writeText(text: string): Promise<void> {
    // JSON quoting turns the text into a script literal, so quotes and line breaks in it can't end
    // the expression: a"b is sent as "a\"b".
    await this.run(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
  }

  async readText(): Promise<string> {
    return String(await this.run('navigator.clipboard.readText()'));
  }

  async writePng(png: Uint8Array): Promise<void> {
    // The function returns nothing, so exchange doesn't wait for bytes to come back.
    await this.exchange(
      `async (png) => {
        await navigator.clipboard.write([new ClipboardItem({ 'image/png': new Blob([png], { type: 'image/png' }) })]);
      }`,
      png,
    );
  }

  async readPng(): Promise<Uint8Array | undefined> {
    return this.exchange(`async () => {
      const items = await navigator.clipboard.read();
      return items.find(({ types }) => types.includes('image/png'))?.getType('image/png');
    }`);
  }

  async readClipboard(): Promise<ClipboardContent> {
    // Blobs can't be returned by value, so each becomes a data URL that is cut after its first
    // comma: data:text/plain;base64,SGk= leaves SGk=. Only the first clipboard item is read, and
    // an empty clipboard gives an empty record.
    return (await this.run(`(async () => {
      const content = {};
      const [item] = await navigator.clipboard.read();
      for (const type of item?.types ?? []) {
        const reader = new FileReader();
        const text = new Promise((resolve) => { reader.onload = () => resolve(reader.result); });
        reader.readAsDataURL(await item.getType(type));
        content[type] = (await text).replace(/^.*?,/, '');
      }
      return content;
    })()`)) as ClipboardContent;
  }

  async writeClipboard(content: ClipboardContent): Promise<void> {
    // atob yields one character for each byte, so SGk= becomes the bytes 72 and 105. All types go
    // into a single item, as alternatives of the same content.
    await this.run(`(async () => {
      const content = ${JSON.stringify(content)};
      for (const [type, text] of Object.entries(content))
        content[type] = new Blob([Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))], { type });
      await navigator.clipboard.write([new ClipboardItem(content)]);
    })()`);
  }

  /** Calls the listener whenever something else has come on the clipboard; false when the browser can't tell. */
  async watchClipboard(listener: () => void): Promise<boolean> {
    const session = await this.open();
    session.on('Runtime.bindingCalled', listener);
    await session.send('Runtime.enable');
    // The binding must exist before the script below registers a handler that calls it.
    await session.send('Runtime.addBinding', { name: 'clipboardChanged' });
    const isTold = await this.run(`(() => {
      navigator.clipboard.addEventListener('clipboardchange', () => clipboardChanged(''));
      return 'onclipboardchange' in navigator.clipboard;
    })()`);
    return isTold === true;
  }

  async getCookies(url: string): Promise<Cookie[]> {
    const session = await this.open();
    const { cookies } = await session.send('Network.getCookies', { urls: [url] });
    return cookies.map(({ name, value }) => ({ name, value }));
  }

  /** Runs a function of the page with some bytes and answers the blob that it gives back, if any. */
  private async exchange(work: string, input?: Uint8Array): Promise<Uint8Array | undefined> {
    const owner = {};
    const source = input ? await this.byteServer.offer(owner, ORIGIN, input) : '';
    const { address, bytes } = await this.byteServer.expect(owner, ORIGIN);
    // When the script fails or has no answer, nobody awaits these bytes, and their rejection would
    // otherwise go unhandled.
    bytes.catch(() => undefined);
    try {
      // Slicing with an empty type drops the blob's media type. A type such as image/png would
      // make a cross-origin POST ask for permission with a preflight request first.
      const hasAnswer = await this.run(`(async () => {
        const input = ${source ? `await (await fetch('${source}')).arrayBuffer()` : 'undefined'};
        const answer = await (${work})(input);
        if (answer) await fetch('${address}', { method: 'POST', body: answer.slice(0, answer.size, '') });
        return Boolean(answer);
      })()`);
      return hasAnswer ? await bytes : undefined;
    } finally {
      // Releases both the offered input and the expected answer, also after a failure, since they
      // share this owner.
      this.byteServer.forget(owner);
    }
  }

  private async run(expression: string): Promise<unknown> {
    const session = await this.open();
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    // The first line of the description leaves out the page's stack trace. A thrown value without
    // a description falls back to the general text.
    if (exceptionDetails)
      throw new Error(exceptionDetails.exception?.description?.split('\n', 1)[0] ?? exceptionDetails.text);
    return result.value;
  }

  private open(): Promise<CDPSession> {
    if (!this.page || this.session?.detached) {
      // Without this, a call during the reopening would still see the old detached session and
      // open yet another page.
      this.session = undefined;
      this.page = this.prepare().catch((error) => {
        // A failed start isn't kept, so the next call tries again.
        this.page = undefined;
        throw error;
      });
    }
    return this.page;
  }

  private async prepare(): Promise<CDPSession> {
    const { session } = await this.openHiddenPage();
    this.session = session;
    session.on('Fetch.requestPaused', ({ requestId }) => {
      const responseHeaders = [{ name: 'content-type', value: 'text/html' }];
      session
        .send('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders })
        .catch(() => undefined);
    });
    // Must precede the navigation, which the handler above answers with an empty document, so no
    // server is needed at that address. Only documents are caught; the scripts' own fetches pass
    // through to the byte server.
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] });
    const root = await this.getRoot();
    await root.send('Browser.grantPermissions', {
      origin: ORIGIN,
      permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'loopbackNetwork', 'localNetworkAccess'],
    });
    // The clipboard is only for pages that have the focus.
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    await session.send('Page.navigate', { url: `${ORIGIN}/` });
    return session;
  }
}
