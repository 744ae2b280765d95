/** News from the watch in a page for the host. */
export type WatchReport =
  | { kind: 'view'; view: WindowView }
  /** The keys of a menu item, as `keysOf` of menu_keys writes them. */
  | { kind: 'keys'; keys: string }
  | { kind: 'zoom'; role: 'zoomIn' | 'zoomOut' }
  | { kind: 'newWindow'; url: string }
  /** A navigation to an address for which the browser sends no request, and which has been refused. */
  | { kind: 'refusedNavigation'; url: string }
  /** The page may be about to end, perhaps with unsaved work. */
  | { kind: 'closing'; isUnsaved: boolean };

/** The window as its page sees it; the position only shows that it has moved. */
export interface WindowView {
  x: number;
  y: number;
  width: number;
  height: number;
  isFocused: boolean;
  isShown: boolean;
}

interface WatchSetup {
  bindingName: string;
  /** Begins what a window says to its frames. Their pages can hear it, so it must tell nothing of the name above. */
  answerName: string;
  /** The set of keys that belong to the menu; the host fills it. */
  keysName: string;
  /** Fired on the element of a frame that has the focus without a press in it. */
  focusEventName: string;
  /** Fired on the element of a frame when the user presses a button or a key in it. */
  useEventName: string;
  /** Fired in the window when it may be about to close. */
  closingEventName: string;
  zoomsByWheel: boolean;
  /** What the browser's menu opens in a new tab comes to the user's own browser. */
  menuLeadsOut: boolean;
}

interface PageEvent {
  defaultPrevented: boolean;
  preventDefault(): void;
  stopImmediatePropagation(): void;
  isTrusted: boolean;
  timeStamp: number;
  target?: unknown;
  button: number;
  ctrlKey: boolean;
  metaKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  key: string;
  code: string;
  keyCode: number;
  deltaY: number;
  data?: unknown;
  source?: FrameWindow | null;
  composedPath(): {
    localName?: string;
    href?: unknown;
    target?: unknown;
    isContentEditable?: boolean;
    focus?(): void;
  }[];
}

interface NavigateEvent {
  preventDefault(): void;
  destination: { url: string };
  hashChange: boolean;
  /** The file's name when the page saves what lies there, and stays where it is. */
  downloadRequest: string | null;
}

interface FrameWindow {
  /** Itself for the window's own page, and null for a frame that has gone. */
  parent: FrameWindow | null;
  focus(): void;
  postMessage(message: string, origin: string): void;
}

interface FrameElement {
  localName: string;
  contentWindow?: FrameWindow | null;
  dispatchEvent(event: object): boolean;
}

interface PageGlobals {
  window: unknown;
  origin: string;
  top: FrameWindow;
  setTimeout(act: () => void, milliseconds: number): number;
  clearTimeout(timer: number): void;
  Event: new (name: string, options?: { cancelable: boolean }) => object;
  Date: { now(): number };
  performance: { now(): number };
  document: {
    activeElement: FrameElement | null;
    querySelectorAll(selector: string): Iterable<FrameElement>;
    hasFocus(): boolean;
    visibilityState: string;
    addEventListener(name: string, listener: () => void): void;
  };
  screenX: number;
  screenY: number;
  innerWidth: number;
  innerHeight: number;
  navigation: { addEventListener(name: string, listener: (event: NavigateEvent) => void): void };
  MutationObserver: new (listener: () => void) => { observe(node: unknown, what: { childList: true }): void };
  getSelection(): { isCollapsed: boolean } | null;
  addEventListener(
    name: string,
    listener: (event: PageEvent) => void,
    options?: boolean | { passive: boolean },
  ): void;
  removeEventListener(name: string, listener: (event: PageEvent) => void): void;
  dispatchEvent(event: object): boolean;
}

/** The letter or sign on a key, whatever the modifiers or another alphabet make of it. */
export function nameKey({ key, code, keyCode }: Pick<PageEvent, 'key' | 'code' | 'keyCode'>): string {
  // An accent swallows the next key, also one that would lead back: better that it does nothing.
  if (key === 'Dead') return 'dead';
  // By these numbers the browser would zoom, whatever the key writes.
  if (keyCode === 107 || keyCode === 187) return '+';
  if (keyCode === 109 || keyCode === 189) return '-';
  // Letters have these, also where the key writes one of another alphabet.
  if (keyCode >= 65 && keyCode <= 90) return String.fromCharCode(keyCode).toLowerCase();
  return (/^[0-9+,-]$/.test(key) ? key : code.replace('Digit', '')).toLowerCase();
}

/**
 * Watches a page for what the browser doesn't tell the host about its window. It runs in every frame, beside
 * the page's scripts and out of their reach, from its source text: it may use nothing from outside itself.
 */
function watchPage(
  page: PageGlobals & Record<string, unknown>,
  setup: WatchSetup,
  nameOf: typeof nameKey,
): void {
  const post = page[setup.bindingName] as ((text: string) => void) | undefined;
  if (!post) return;
  const report = (value: WatchReport) => post(JSON.stringify(value));
  page[setup.keysName] = new Set<string>();

  const takeKeys = (event: PageEvent) => {
    if (event.defaultPrevented || !event.isTrusted) return;
    const keys = [
      event.ctrlKey && 'ctrl',
      event.metaKey && 'meta',
      event.altKey && 'alt',
      event.shiftKey && 'shift',
      nameOf(event),
    ]
      .filter(Boolean)
      .join('+');
    if (!(page[setup.keysName] as Set<string>).has(keys)) return;
    event.preventDefault();
    report({ kind: 'keys', keys });
  };

  const isTopFrame = page.window === page.top;
  // Pages from outside have no origin. The browser's viewer of documents has one, and ends with the whole window when it
  // gets a message.
  const isGuest = page.origin === 'null';

  // A link that would open another window of the browser. The host refuses those in any case; caught here,
  // the window never shows up. Only the user's own click on the interface says where an address should go:
  // frames show what comes from outside, and would send out by an address whatever they know.
  const followLink = (event: PageEvent) => {
    if (event.defaultPrevented) return;
    const link = event.composedPath().find((element) => element.localName === 'a' && element.href);
    if (!link || typeof link.href !== 'string') return;
    const opensWindow =
      event.button === 1 ||
      event.ctrlKey ||
      event.metaKey ||
      event.shiftKey ||
      !['', '_self', '_top', '_parent'].includes(String(link.target).toLowerCase());
    if (event.button > 1 || !opensWindow) return;
    event.preventDefault();
    if (isTopFrame && event.isTrusted) report({ kind: 'newWindow', url: link.href });
  };

  // The browser's own menu offers what an application window doesn't have. Only its editing commands are of
  // use. Where it leads out, it would take along whatever a guest has put into the address of a link.
  const refusesLinks = isGuest && setup.menuLeadsOut;
  const limitMenu = (event: PageEvent) => {
    const path = event.composedPath();
    const isEditable = path.some(
      ({ localName, isContentEditable }) =>
        isContentEditable || localName === 'input' || localName === 'textarea',
    );
    const isRefusedLink = refusesLinks && path.some(({ localName }) => /^(?:a|area)$/.test(localName ?? ''));
    if (isRefusedLink || (!isEditable && page.getSelection()?.isCollapsed !== false)) event.preventDefault();
  };

  // Only a frame itself can tell whether the user is in it, and its page must not speak for it: what the watches tell
  // the window no page can know.
  const tabMessage = `${setup.bindingName}-tab`;
  const useMessage = `${setup.bindingName}-use`;
  const focusMessage = `${setup.bindingName}-focus`;
  const blurMessage = `${setup.bindingName}-blur`;
  const judgedMessage = `${setup.answerName}-judged`;
  const returnMessage = `${setup.answerName}-return`;
  // By the clock that all frames share: a busy one tells of a press when the user may have gone on already.
  const timeOf = ({ timeStamp }: PageEvent) => page.Date.now() - page.performance.now() + timeStamp;
  const tellUse = (event: PageEvent) => page.top.postMessage(`${useMessage} ${timeOf(event)}`, '*');
  // Letters that come before the window has judged who gave the focus were meant for another place.
  let holdsKeys = true;
  const holdKey = (event: PageEvent) => {
    if (!event.isTrusted) return;
    if (event.key === 'Tab') page.top.postMessage(tabMessage, '*');
    if (!holdsKeys) {
      tellUse(event);
      return;
    }
    event.stopImmediatePropagation();
    if (event.key !== 'Tab') event.preventDefault();
  };
  const notePress = (event: PageEvent) => {
    if (!event.isTrusted) return;
    holdsKeys = false;
    tellUse(event);
  };
  const noteFocus = () => page.top.postMessage(focusMessage, '*');
  let lastFocused: { focus?(): void } | undefined;
  const noteBlur = (event: PageEvent) => {
    if (event.target !== page.window) {
      [lastFocused] = event.composedPath();
      return;
    }
    holdsKeys = true;
    page.top.postMessage(blurMessage, '*');
  };
  const hearWindow = (event: PageEvent) => {
    if (event.source !== page.top || (event.data !== judgedMessage && event.data !== returnMessage)) return;
    event.stopImmediatePropagation();
    holdsKeys = !page.document.hasFocus();
    if (event.data === returnMessage && page.document.activeElement?.localName === 'body')
      lastFocused?.focus?.();
  };

  // The browser would enlarge only the address that the page shows now. Were the wheel listened to at all times, every
  // scroll would wait for the page; without the focus a page doesn't hear of the key.
  const WHEEL_STEP = 80;
  let wheelWay = 0;
  const takeWheel = (event: PageEvent) => {
    if (!event.ctrlKey || !event.isTrusted || event.defaultPrevented) return;
    event.preventDefault();
    wheelWay = Math.sign(wheelWay) === Math.sign(event.deltaY) ? wheelWay + event.deltaY : event.deltaY;
    if (Math.abs(wheelWay) < WHEEL_STEP) return;
    report({ kind: 'zoom', role: wheelWay < 0 ? 'zoomIn' : 'zoomOut' });
    wheelWay = 0;
  };
  const watchWheel = () => page.addEventListener('wheel', takeWheel, { passive: false });
  const leaveWheel = () => page.removeEventListener('wheel', takeWheel);
  const followControl = (change: () => void) => (event: PageEvent) => {
    if (event.key === 'Control') change();
  };
  const startWheel = followControl(watchWheel);
  const stopWheel = followControl(leaveWheel);

  const listen = () => {
    if (setup.zoomsByWheel) {
      if (!page.document.hasFocus()) watchWheel();
      page.addEventListener('blur', watchWheel);
      page.addEventListener('focus', leaveWheel);
      page.addEventListener('keydown', startWheel, true);
      page.addEventListener('keyup', stopWheel, true);
    }
    if (isGuest) {
      page.addEventListener('pointerdown', notePress, true);
      page.addEventListener('focus', noteFocus, true);
      page.addEventListener('blur', noteBlur, true);
      page.addEventListener('message', hearWindow, true);
      for (const name of ['keydown', 'keyup', 'beforeinput']) page.addEventListener(name, holdKey, true);
    }
    page.addEventListener('keydown', takeKeys);
    page.addEventListener('click', followLink);
    page.addEventListener('auxclick', followLink);
    // Before the guest can keep the news from it.
    page.addEventListener('contextmenu', limitMenu, refusesLinks);
  };
  listen();
  // A page that writes itself anew removes every listener, also those that aren't its own.
  new page.MutationObserver(() => {
    listen();
    // The page may have taken the focus in the same moment.
    if (isGuest && page.document.hasFocus()) noteFocus();
  }).observe(page.document, { childList: true });

  if (!isTopFrame) return;

  /** The frame in which the user has pressed, written or been led last; none while it was in the window itself. */
  let usedFrame: FrameWindow | null = null;
  let usedAtMs = 0;
  /** Lost a focus that came before the news of the press behind it. */
  let refusedFrame: FrameWindow | null = null;
  /** When a key in a frame has led on, perhaps to the next one. */
  let tabbedAtMs = 0;
  const findHolder = () => {
    const { activeElement } = page.document;
    return activeElement?.localName === 'iframe' ? activeElement : null;
  };
  const outermost = (frame: FrameWindow): FrameWindow =>
    frame.parent && frame.parent !== page.top ? outermost(frame.parent) : frame;
  const giveBack = () => {
    if (!usedFrame?.parent) return;
    // The element itself would pass for the active one also when the page in another frame has the focus.
    usedFrame.focus();
    usedFrame.postMessage(returnMessage, '*');
  };

  const judgeFocus = () => {
    const holder = findHolder();
    if (!holder) return;
    const isLedTo = holder.contentWindow === usedFrame || page.Date.now() - tabbedAtMs < 200;
    if (isLedTo || holder.dispatchEvent(new page.Event(setup.focusEventName, { cancelable: true }))) {
      usedFrame = holder.contentWindow ?? null;
      return;
    }
    refusedFrame = holder.contentWindow ?? null;
    giveBack();
  };
  /** Says that it has the focus, which the window may not know yet. */
  let focusedFrame: FrameWindow | null = null;
  const judgeFrame = (frame: FrameWindow, tries: number) => {
    if (frame !== focusedFrame) return;
    if (findHolder()?.contentWindow !== outermost(frame)) {
      if (tries > 0) page.setTimeout(() => judgeFrame(frame, tries - 1), 10);
      return;
    }
    judgeFocus();
    if (usedFrame === outermost(frame)) frame.postMessage(judgedMessage, '*');
  };
  const takeUse = (frame: FrameWindow, atMs: number) => {
    if (atMs < usedAtMs) return;
    usedAtMs = atMs;
    usedFrame = outermost(frame);
    if (refusedFrame === usedFrame) giveBack();
    refusedFrame = null;
    for (const element of page.document.querySelectorAll('iframe'))
      if (element.contentWindow === usedFrame) element.dispatchEvent(new page.Event(setup.useEventName));
  };
  page.addEventListener('message', ({ data, source }) => {
    if (!source || typeof data !== 'string') return;
    const [message, time] = data.split(' ');
    if (message === useMessage) takeUse(source, Number(time));
    if (data === tabMessage) tabbedAtMs = page.Date.now();
    if (data === blurMessage && source === focusedFrame) focusedFrame = null;
    if (data === focusMessage) {
      focusedFrame = source;
      judgeFrame(source, 50);
    }
  });
  const noteUse = (event: PageEvent) => {
    if (!event.isTrusted) return;
    usedAtMs = timeOf(event);
    usedFrame = null;
    refusedFrame = null;
  };
  page.addEventListener('pointerdown', noteUse, true);
  page.addEventListener('keydown', noteUse, true);
  // A page can keep the news of its focus from its watch, but not from this one. That of a press comes sooner.
  let judging = 0;
  page.addEventListener('blur', () => {
    page.clearTimeout(judging);
    judging = page.setTimeout(judgeFocus, 150);
  });

  // These navigations never come by the host, which decides about all others.
  page.navigation.addEventListener('navigate', (event) => {
    const { url } = event.destination;
    if (event.hashChange || event.downloadRequest !== null || !/^(about|blob):/.test(url)) return;
    event.preventDefault();
    report({ kind: 'refusedNavigation', url });
  });

  // While the browser asks its user, the page answers nothing.
  page.addEventListener('beforeunload', () => {
    const isUnsaved = !page.dispatchEvent(new page.Event(setup.closingEventName, { cancelable: true }));
    report({ kind: 'closing', isUnsaved });
  });

  let last = '';
  const reportView = () => {
    const view: WindowView = {
      x: page.screenX,
      y: page.screenY,
      width: page.innerWidth,
      height: page.innerHeight,
      isFocused: page.document.hasFocus(),
      isShown: page.document.visibilityState === 'visible',
    };
    const text = JSON.stringify(view);
    if (text === last) return;
    last = text;
    report({ kind: 'view', view });
  };
  // Nothing tells of a moved window, but the pointer comes back to the page afterwards.
  for (const name of ['resize', 'focus', 'blur', 'pointerover', 'load'])
    page.addEventListener(name, reportView);
  page.document.addEventListener('visibilitychange', reportView);
}

export function buildWatchScript(setup: WatchSetup): string {
  return `(${watchPage})(globalThis, ${JSON.stringify(setup)}, ${nameKey});`;
}
