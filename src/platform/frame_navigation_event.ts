import { PreventableEvent } from './signal';

/** A frame wants to go somewhere. */
export class FrameNavigationEvent extends PreventableEvent {
  private path: string | undefined;

  get filePath(): string | undefined {
    return this.path;
  }

  /** The frame gets this page in place of what the address leads to, and nothing is asked of the network. */
  showFile(path: string): void {
    this.path = path;
  }
}
