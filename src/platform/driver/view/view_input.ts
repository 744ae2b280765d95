import type { CDPSession } from 'puppeteer-core';
import type { BrowserViewInput } from '../../../shared/api/browser_view';
import type { ViewPoint } from '../../view_port';
import type { ViewClipboard } from './view_clipboard';
import { findEditCommand, toKeyEvent } from './view_keys';
import { withinAnswerLimit } from './view_world';

/** Input for the page itself, and not for what is shown beside it. */
export type PageInput = Extract<
  BrowserViewInput,
  { kind: 'pointer' | 'wheel' | 'key' | 'composition' | 'text' }
>;

interface ViewInputOptions {
  /** Completes when the page takes input. */
  wake(): Promise<CDPSession>;
  getClipboard(): Promise<ViewClipboard>;
}

const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'] as const;
/** As the bits of `buttons` tell them, in the order in which one of several counts. */
const HELD_BUTTONS = [
  [1, 'left'],
  [2, 'right'],
  [4, 'middle'],
] as const;
const POINTER_EVENTS = { move: 'mouseMoved', down: 'mousePressed', up: 'mouseReleased' } as const;

/** Does to a page what users and agents do, in their order. */
export class ViewInput {
  /** The pointer's last position. */
  pointer: ViewPoint = { x: 0, y: 0 };
  private earlier: Promise<unknown> = Promise.resolve();

  constructor(private readonly options: ViewInputOptions) {}

  /** Completes when the page has dealt with it. Later input goes out before that, but never overtakes it. */
  async send(input: PageInput): Promise<void> {
    const command = commandOf(input);
    const sending = this.earlier.then(async () => {
      const session = await this.options.wake();
      if (command === 'paste') await this.useClipboard((clipboard) => clipboard.takeIn());
      return { done: this.dispatch(session, input, command) };
    });
    this.earlier = sending.catch(() => undefined);
    await withinAnswerLimit((await sending).done);
    if (command === 'copy' || command === 'cut') void this.useClipboard((clipboard) => clipboard.bringOut());
    // The press may have been on a button that copies.
    if (input.kind === 'pointer' && input.action === 'up')
      void this.useClipboard((clipboard) => clipboard.watch());
  }

  private dispatch(session: CDPSession, input: PageInput, command: string | undefined): Promise<unknown> {
    const { modifiers } = { modifiers: 0, ...input };
    switch (input.kind) {
      case 'pointer': {
        const { action, x, y, button, buttons, clickCount } = input;
        this.pointer = { x, y };
        return session.send('Input.dispatchMouseEvent', {
          type: POINTER_EVENTS[action],
          x,
          y,
          // While one is held, a move without it would end the selection or the drag.
          button: BUTTONS[button] ?? HELD_BUTTONS.find(([bit]) => buttons & bit)?.[1] ?? 'none',
          buttons,
          // As any mouse without a sensor tells it: drawings are thin without.
          force: buttons > 0 ? 0.5 : 0,
          clickCount,
          modifiers,
        });
      }
      case 'wheel': {
        const { x, y, deltaX, deltaY } = input;
        const turn = { type: 'mouseWheel', x, y, deltaX, deltaY, modifiers } as const;
        return session.send('Input.dispatchMouseEvent', turn);
      }
      case 'key': {
        const { action, location, isRepeat } = input;
        return session.send('Input.dispatchKeyEvent', {
          ...toKeyEvent(action, input, modifiers, command),
          location,
          autoRepeat: isRepeat,
        });
      }
      case 'composition': {
        const { text, start, end } = input;
        return session.send('Input.imeSetComposition', { text, selectionStart: start, selectionEnd: end });
      }
      case 'text':
        return session.send('Input.insertText', { text: input.text });
    }
  }

  /** Without a clipboard the page still gets its key. */
  private async useClipboard(use: (clipboard: ViewClipboard) => Promise<void>): Promise<void> {
    await this.options
      .getClipboard()
      .then(use)
      .catch(() => undefined);
  }
}

function commandOf(input: PageInput): string | undefined {
  if (input.kind !== 'key' || input.action !== 'down') return undefined;
  return findEditCommand(input, input.modifiers, process.platform);
}
