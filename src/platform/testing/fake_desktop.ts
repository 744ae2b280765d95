import type { DesktopPort, OpenDialogAnswer } from '../desktop_port';

/** A desktop that notes what it was asked to do; a test says what the open dialog answers. */
export class FakeDesktop implements DesktopPort {
  readonly calls: string[] = [];
  dialogAnswer: OpenDialogAnswer = { canceled: true, filePaths: [] };
  clipboardText = '';
  clipboardPng: Uint8Array | undefined;

  readonly clipboard = {
    writeText: async (text: string) => {
      this.clipboardText = text;
    },
    readText: async () => this.clipboardText,
    writePng: async (png: Uint8Array) => {
      this.clipboardPng = png;
    },
    readPng: async () => this.clipboardPng,
  };

  async showOpenDialog(): Promise<OpenDialogAnswer> {
    return this.dialogAnswer;
  }

  /** Takes anything for an image but a single zero byte. */
  async decodeImage(bytes: Uint8Array) {
    const isEmpty = bytes.byteLength === 1 && bytes[0] === 0;
    return { isEmpty, toPng: () => bytes };
  }

  async openExternal(url: string): Promise<void> {
    this.calls.push(`external ${url}`);
  }

  async openPath(path: string): Promise<void> {
    this.calls.push(`open ${path}`);
  }

  showItemInFolder(path: string): void {
    this.calls.push(`select ${path}`);
  }
}
