import type { WindowPort } from './window_port';

export interface OpenDialogRequest {
  title?: string;
  properties: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory')[];
  filters?: { name: string; extensions: string[] }[];
}

export interface OpenDialogAnswer {
  canceled: boolean;
  filePaths: string[];
}

interface DecodedImage {
  isEmpty: boolean;
  toPng(): Uint8Array;
}

export interface ClipboardPort {
  writeText(text: string): Promise<void>;
  readText(): Promise<string>;
  writePng(png: Uint8Array): Promise<void>;
  /** The image on the clipboard as PNG, or nothing. */
  readPng(): Promise<Uint8Array | undefined>;
}

/** The system's shell, clipboard and dialogs. None of them checks its argument: callers do. */
export interface DesktopPort {
  readonly clipboard: ClipboardPort;
  showOpenDialog(window: WindowPort, request: OpenDialogRequest): Promise<OpenDialogAnswer>;
  decodeImage(bytes: Uint8Array): Promise<DecodedImage>;
  openExternal(url: string): Promise<void>;
  /** Opens a file or folder with its default application; a failure rejects. */
  openPath(path: string): Promise<void>;
  showItemInFolder(path: string): void;
}
