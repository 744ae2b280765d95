import type { ServerResponse } from 'node:http';
import {
  type BrowserViewDisplay,
  type BrowserViewInput,
  type BrowserViewNotice,
  VIEW_PACKET,
} from '../../../shared/api/browser_view';
import type { ByteServer } from '../page/byte_server';

/** A source of pictures for a window. */
export interface PictureSource {
  /** Called whenever somebody begins to look, also at another display than before. */
  startPicture(picture: WindowPicture): void;
  stopPicture(): void;
  takeInput(input: BrowserViewInput): void;
}

/** The place in one window where a view is drawn: the view that belongs there, and the page that draws it. */
export class WindowPicture {
  display: BrowserViewDisplay = { width: 1920, height: 1080, pixelRatio: 1 };
  private reader: ServerResponse | undefined;
  private source: PictureSource | undefined;

  constructor(private readonly byteServer: ByteServer) {}

  get isWatched(): boolean {
    return this.reader !== undefined;
  }

  /** Answers the address from which the page reads the picture. Only the last one that asked gets it. */
  open(origin: string, display: BrowserViewDisplay): Promise<string> {
    return this.byteServer.offerStream(this, origin, (reader) => {
      this.reader?.end();
      this.display = display;
      this.reader = reader;
      reader.once('close', () => {
        if (this.reader !== reader) return;
        this.reader = undefined;
        this.source?.stopPicture();
      });
      this.source?.startPicture(this);
    });
  }

  show(source: PictureSource): void {
    if (this.source === source) return;
    this.source?.stopPicture();
    this.source = source;
    this.notify({ kind: 'changed' });
    if (this.reader) source.startPicture(this);
  }

  hide(source: PictureSource): void {
    if (this.source !== source) return;
    this.source = undefined;
    source.stopPicture();
  }

  takeInput(input: BrowserViewInput): void {
    this.source?.takeInput(input);
  }

  sendImage(image: Uint8Array): void {
    this.send(VIEW_PACKET.image, image);
  }

  notify(notice: BrowserViewNotice): void {
    this.send(VIEW_PACKET.notice, Buffer.from(JSON.stringify(notice)));
  }

  end(): void {
    this.byteServer.forget(this);
    this.reader?.end();
  }

  private send(kind: number, content: Uint8Array): void {
    const head = Buffer.alloc(5);
    head.writeUInt32BE(content.length + 1);
    head.writeUInt8(kind, 4);
    this.reader?.write(head);
    this.reader?.write(content);
  }
}
