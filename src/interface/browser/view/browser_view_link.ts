import { atom, readonlyType } from 'nanostores';
import {
  type BrowserViewArea,
  type BrowserViewDialog,
  type BrowserViewDisplay,
  type BrowserViewInput,
  type BrowserViewNotice,
  type BrowserViewPicker,
  type BrowserViewSuggestions,
  VIEW_PACKET,
} from '../../../shared/api/browser_view';
import { notify } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { tellDownload } from './download_news';
import { readPackets } from './packet_reader';
import type { PagePicture } from './view_screen';
import { getViewTexts } from './view_texts';

interface BrowserViewHost {
  /** Answers where the picture can be read, or nothing when there is no picture to see. */
  open(display: BrowserViewDisplay): Promise<string | null>;
  send(input: BrowserViewInput): Promise<void>;
  fetch(address: string, options: { signal: AbortSignal }): Promise<Pick<Response, 'body'>>;
}

/** Everything on the screen beside the picture itself. */
interface BrowserViewState {
  readonly cursor: string;
  readonly caret: BrowserViewArea | null;
  /** The page's tooltip for the element under the pointer. */
  readonly tip: string;
  readonly picker: BrowserViewPicker | null;
  readonly suggestions: BrowserViewSuggestions | null;
  readonly dialog: BrowserViewDialog | null;
}

const RETRY_MS = 500;
const NOTHING: BrowserViewState = {
  cursor: 'default',
  caret: null,
  tip: '',
  picker: null,
  suggestions: null,
  dialog: null,
};

interface BrowserViewScreen {
  read(image: Uint8Array<ArrayBuffer>): Promise<PagePicture>;
  /** Completes when the picture is on the screen or, without one, when nothing is there any more. */
  draw(picture: PagePicture | null): Promise<void>;
}

/** The picture of the active tab at one place of the window, and the user's input there. */
export function createBrowserViewLink(host: BrowserViewHost, screen: BrowserViewScreen) {
  const state = atom(NOTHING);
  const change = changerOf(state);
  const send = (input: BrowserViewInput) => void host.send(input).catch(() => {});

  let lastTurn = 0;
  let newestTurn = 0;
  let isDrawing = false;
  let next: { picture: PagePicture | null } | undefined;

  function drop(picture: PagePicture | null | undefined): void {
    picture?.close();
    if (picture !== null) send({ kind: 'drawn' });
  }

  /** Images are read while earlier ones are being drawn. One that a later one has overtaken is never drawn. */
  async function show(image: Uint8Array<ArrayBuffer> | null): Promise<void> {
    lastTurn += 1;
    const turn = lastTurn;
    const picture = image && (await screen.read(image).catch(() => undefined));
    if (picture === undefined || turn < newestTurn) {
      drop(picture);
      return;
    }
    newestTurn = turn;
    if (next) drop(next.picture);
    next = { picture };
    if (isDrawing) return;
    isDrawing = true;
    while (next) {
      const current: { picture: PagePicture | null } = next;
      next = undefined;
      await screen.draw(current.picture);
      if (current.picture) send({ kind: 'drawn' });
    }
    isDrawing = false;
  }

  function take(notice: BrowserViewNotice): void {
    switch (notice.kind) {
      case 'changed':
        // Whoever clicks on the old page would hit the new one.
        state.set(NOTHING);
        void show(null);
        break;
      case 'cursor':
        change({ cursor: notice.cursor });
        break;
      case 'tip':
        change({ tip: notice.text });
        break;
      case 'caret':
        change({ caret: notice.area });
        break;
      case 'picker':
        change({ picker: notice.picker });
        break;
      case 'suggestions':
        change({ suggestions: notice.suggestions });
        break;
      case 'saving':
      case 'saved':
      case 'unsaved':
        tellDownload(notice);
        break;
      case 'unchosen':
        notify.error(getViewTexts().unchosen, notice.reason);
        break;
      case 'dialog':
        change({ dialog: notice.dialog });
    }
  }

  async function follow(display: BrowserViewDisplay, signal: AbortSignal): Promise<void> {
    const address = await host.open(display);
    if (!address || signal.aborted) return;
    const { body } = await host.fetch(address, { signal });
    if (!body) return;
    for await (const { kind, content } of readPackets(body)) {
      if (kind === VIEW_PACKET.image) void show(content);
      if (kind === VIEW_PACKET.notice) take(JSON.parse(new TextDecoder().decode(content)));
    }
  }

  return {
    state: readonlyType(state),
    send,

    /** Shows the picture until the returned function is called, or until another place shows it. */
    start(display: BrowserViewDisplay): () => void {
      const ending = new AbortController();
      const run = () => {
        follow(display, ending.signal).catch(() => {
          if (!ending.signal.aborted) setTimeout(run, RETRY_MS);
        });
      };
      run();
      return () => ending.abort();
    },

    pick(value: string | null): void {
      const { picker } = state.get();
      change({ picker: null });
      if (picker && value !== null) send({ kind: 'picked', id: picker.id, value });
    },

    takeSuggestion(value: string): void {
      const { suggestions } = state.get();
      change({ suggestions: null });
      if (suggestions) send({ kind: 'picked', id: suggestions.id, value });
    },

    answer(isAccepted: boolean, text: string): void {
      const { dialog } = state.get();
      change({ dialog: null });
      if (dialog) send({ kind: 'answered', id: dialog.id, isAccepted, text });
    },
  };
}
