import type { BrowserViewInput } from '../../../shared/api/browser_view';
import { shortcutKeyOf } from '../../../shared/shortcut_key';
import { getDesktopPlatform } from '../../data/bridge_access';

type Send = (input: BrowserViewInput) => void;

const LINE_PIXELS = 40;

type Modifiers = Pick<MouseEvent, 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

const modifiersOf = ({ altKey, ctrlKey, metaKey, shiftKey }: Modifiers): number =>
  (altKey ? 1 : 0) + (ctrlKey ? 2 : 0) + (metaKey ? 4 : 0) + (shiftKey ? 8 : 0);

/** Hands on what the pointer does over a tab's picture. The answer removes every listener. */
export function followPointer(
  surface: HTMLElement,
  picture: HTMLCanvasElement,
  send: Send,
  onPress: () => void,
): () => void {
  const ending = new AbortController();
  const options = { signal: ending.signal, passive: false };
  /** Moves and wheel turns come more often than the picture can follow: one of each a frame is enough. */
  let move: MouseEvent | undefined;
  let wheel: { event: MouseEvent; deltaX: number; deltaY: number } | undefined;
  let frame = 0;
  let finger: { start: PointerEvent; x: number; y: number } | undefined;

  function placeOf({ clientX, clientY }: MouseEvent) {
    const { left, top, width, height } = surface.getBoundingClientRect();
    // A page that fills its screen is larger than its place, and so drawn smaller.
    const scale = Math.max(
      1,
      picture.width / devicePixelRatio / width,
      picture.height / devicePixelRatio / height,
    );
    return { x: Math.round((clientX - left) * scale), y: Math.round((clientY - top) * scale) };
  }

  function point(action: 'move' | 'down' | 'up', event: MouseEvent): void {
    send({
      kind: 'pointer',
      action,
      ...placeOf(event),
      button: action === 'move' ? -1 : event.button,
      buttons: event.buttons,
      clickCount: action === 'move' ? 0 : event.detail,
      modifiers: modifiersOf(event),
    });
  }

  function flush(): void {
    cancelAnimationFrame(frame);
    frame = 0;
    if (move) point('move', move);
    if (wheel) {
      const { event, deltaX, deltaY } = wheel;
      send({ kind: 'wheel', ...placeOf(event), deltaX, deltaY, modifiers: modifiersOf(event) });
    }
    move = undefined;
    wheel = undefined;
  }
  const flushSoon = () => {
    frame ||= requestAnimationFrame(flush);
  };
  function turn(event: MouseEvent, deltaX: number, deltaY: number): void {
    wheel = { event, deltaX: (wheel?.deltaX ?? 0) + deltaX, deltaY: (wheel?.deltaY ?? 0) + deltaY };
    flushSoon();
  }

  surface.addEventListener(
    'pointerdown',
    (event) => {
      // A selection goes on outside of the picture.
      surface.setPointerCapture(event.pointerId);
      if (event.pointerType !== 'touch' || !event.isPrimary) return;
      finger = { start: event, ...placeOf(event) };
      const { clientX, clientY } = event;
      move = new MouseEvent('mousemove', { clientX, clientY });
      flushSoon();
    },
    options,
  );
  surface.addEventListener(
    'pointermove',
    (event) => {
      if (!finger || event.pointerId !== finger.start.pointerId) return;
      const { x, y } = placeOf(event);
      // What lay under the finger at first scrolls, wherever it goes.
      turn(finger.start, finger.x - x, finger.y - y);
      finger = { ...finger, x, y };
    },
    options,
  );
  surface.addEventListener(
    'touchmove',
    (event) => {
      // The browser would take a quick swipe for a throw, and the next tap only for its end.
      if (event.touches.length === 1) event.preventDefault();
    },
    options,
  );
  surface.addEventListener(
    'mousemove',
    (event) => {
      move = event;
      flushSoon();
    },
    options,
  );
  for (const [name, action] of [
    ['mousedown', 'down'],
    ['mouseup', 'up'],
  ] as const)
    surface.addEventListener(
      name,
      (event) => {
        event.preventDefault();
        if (action === 'down') onPress();
        flush();
        point(action, event);
      },
      options,
    );
  surface.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      const scale = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : LINE_PIXELS;
      turn(event, event.deltaX * scale, event.deltaY * scale);
    },
    options,
  );
  surface.addEventListener('contextmenu', (event) => event.preventDefault(), options);
  return () => {
    cancelAnimationFrame(frame);
    ending.abort();
  };
}

/** Hands on what is written into a field that lies, unseen, over the picture. */
export function followKeys(
  field: HTMLTextAreaElement,
  send: Send,
  isMac = getDesktopPlatform() === 'macos',
): () => void {
  const ending = new AbortController();
  const options = { signal: ending.signal };
  const heldCodes = new Set<string>();
  /** The latest key, until it is known what it writes: an input method may make another sign of it. */
  let awaited: KeyboardEvent | undefined;

  function press(action: 'down' | 'up', event: KeyboardEvent, text?: string): void {
    awaited = undefined;
    // Input methods and accent keys make a text of their keys, and only that is sent.
    if (event.isComposing || event.keyCode === 229 || event.key === 'Dead') return;
    // By these a Mac hides the application, has it fill the screen and offers signs.
    if (isMac && event.metaKey && (event.ctrlKey ? /^[f ]$/i : /^h$/i).test(shortcutKeyOf(event))) return;
    // The window's menu is within reach from every page.
    if (event.key !== 'F10') event.stopPropagation();
    const { key, code, keyCode, location, repeat } = event;
    // The key for further letters looks like Control and Alt on some systems.
    const modifiers = event.getModifierState('AltGraph') ? 0 : modifiersOf(event);
    // Shortcuts write nothing, nor does here what another field has handed on.
    if (action === 'down' && key.length === 1 && modifiers % 8 === 0 && event.isTrusted && !text) {
      awaited = event;
      return;
    }
    // What an input method writes right behind these, without another key, would be kept from the field, too.
    if (key !== 'Shift' && key !== 'AltGraph') event.preventDefault();
    if (action === 'down') heldCodes.add(code);
    else if (!heldCodes.delete(code)) return;
    send({ kind: 'key', action, key, code, keyCode, text, location, isRepeat: repeat, modifiers });
  }

  field.addEventListener('keydown', (event) => press('down', event), options);
  field.addEventListener(
    'keypress',
    (event) => {
      if (!awaited) return;
      event.preventDefault();
      // Not every system tells it in `key`.
      press('down', awaited, String.fromCharCode(event.charCode));
    },
    options,
  );
  field.addEventListener('keyup', (event) => press('up', event), options);
  field.addEventListener(
    'compositionupdate',
    ({ data }) => send({ kind: 'composition', text: data, start: data.length, end: data.length }),
    options,
  );
  field.addEventListener(
    'compositionend',
    ({ data }) => {
      send(data === '' ? { kind: 'composition', text: '', start: 0, end: 0 } : { kind: 'text', text: data });
      field.value = '';
    },
    options,
  );
  // Dictation and symbol palettes write without keys.
  field.addEventListener(
    'input',
    (event) => {
      if (event instanceof InputEvent && event.isComposing) return;
      if (field.value !== '') send({ kind: 'text', text: field.value });
      field.value = '';
    },
    options,
  );
  return () => ending.abort();
}
