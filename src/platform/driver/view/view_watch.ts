import type {
  BrowserViewArea,
  BrowserViewPicker,
  BrowserViewSuggestions,
} from '../../../shared/api/browser_view';
import { OTHER_PROGRAM } from '../browser/profile_settings';
import { LONGEST_ADDRESS, LONGEST_TEXT } from './page_limits';

/** News from the script that watches a view's page, one at a time. */
export type ViewReport =
  | { kind: 'cursor'; cursor: string }
  | { kind: 'tip'; text: string }
  | { kind: 'title'; title: string }
  | { kind: 'icon'; url: string }
  /** Whether the field with the focus holds words that were typed and not sent. */
  | { kind: 'writing'; isUnsent: boolean }
  | ({ kind: 'caret'; area: BrowserViewArea } & ReportPlace)
  | ({ kind: 'picker'; picker: BrowserViewPicker } & ReportPlace)
  /** A date field was pressed at this place, from its corner. */
  | { kind: 'datePress'; id: number; x: number; y: number }
  | ({ kind: 'suggestions'; suggestions: BrowserViewSuggestions | null } & ReportPlace);

/** A frame doesn't know where it lies in the page, but the host knows where the pointer was last. */
interface ReportPlace {
  pointer: { x: number; y: number } | null;
}

/** The script's tools for the host, in each frame by themselves. */
export interface ViewWatchTools {
  /**
   * Completes as soon as there is something to tell, with the latest of each kind: a page can't tell more than the
   * host takes.
   */
  takeReports(): Promise<ViewReport[]>;
  /** The date field that was pressed. */
  findPressed(id: number): object | undefined;
  /** The press was on its sign. */
  openPressed(id: number): void;
  /** The user has picked a value of this picker. */
  pick(id: number, value: string): void;
}

/** A field's list is for choosing at a glance. */
const MOST_SUGGESTIONS = 200;
/** Of longer lists and lines nobody sees the end, and the window would stand still while it draws them. */
const MOST_OPTIONS = 5_000;
const LONGEST_OPTION = 200;
/** So much a page may write into its address in this time. */
const ADDRESS_PERIOD_MS = 10_000;
const MOST_LETTERS = 200_000;

interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
  width: number;
  height: number;
}

interface PageNode {
  nodeType: number;
  parentNode: unknown;
  querySelectorAll(selector: string): Iterable<PageElement>;
}

interface PageChange {
  target: PageElement;
  /** Of a type that an input had. */
  oldValue: string | null;
  addedNodes: Iterable<PageElement>;
  removedNodes: Iterable<PageElement>;
  previousSibling: unknown;
  nextSibling: unknown;
}

interface PageElement extends PageNode {
  localName: string;
  type: string;
  value: string;
  selectedIndex: number;
  multiple: boolean;
  size: number;
  disabled: boolean;
  readOnly: boolean;
  isContentEditable: boolean;
  textContent: string | null;
  /** Of a form. */
  elements?: Iterable<PageElement>;
  options: Iterable<{ label: string; disabled: boolean; parentNode: { localName: string; label: string } }>;
  shadowRoot: { activeElement: PageElement | null } | null;
  attributes: Iterable<{ name: string; value: string }>;
  /** The suggestions that belong to an input. */
  list?: { options: Iterable<{ value: string; label: string; disabled: boolean }> } | null;
  getAttribute?(name: string): string | null;
  href: string;
  focus(): void;
  getBoundingClientRect(): Box;
  dispatchEvent(event: object): void;
}

interface PageRange {
  startContainer: PageNode;
  startOffset: number;
  setEnd(node: PageNode, offset: number): void;
  getBoundingClientRect(): Box;
}

interface PageEvent {
  isTrusted: boolean;
  defaultPrevented: boolean;
  preventDefault(): void;
  stopImmediatePropagation(): void;
  composedPath(): PageElement[];
  button: number;
  clientX: number;
  clientY: number;
  relatedTarget: unknown;
  key: string;
  altKey: boolean;
}

interface PageGlobals {
  window: unknown;
  top: unknown;
  location: { origin: string; protocol: string };
  document: {
    readyState: string;
    title: string;
    activeElement: PageElement | null;
    documentElement: object | null;
    body: { hasChildNodes(): boolean } | null;
    /** Of a drawing, which has no body. */
    rootElement: { hasChildNodes(): boolean } | null;
    querySelector(selector: string): PageElement | null;
    caretRangeFromPoint(x: number, y: number): PageRange | null;
    addEventListener(name: string, listener: () => void): void;
  };
  navigation: {
    addEventListener(
      name: string,
      listener: (event: {
        preventDefault(): void;
        destination: { url: string; sameDocument: boolean };
      }) => void,
    ): void;
  };
  navigator: { userActivation: { isActive: boolean } };
  setTimeout(callback: () => void, milliseconds: number): number;
  getSelection(): { rangeCount: number; getRangeAt(index: number): PageRange } | null;
  getComputedStyle(element: PageElement): { cursor: string; userSelect: string; webkitTextSecurity: string };
  Event: new (name: string, options: object) => object;
  MutationObserver: new (
    listener: (changes: PageChange[]) => void,
  ) => { observe(node: object, options: object): void };
  addEventListener(name: string, listener: (event: PageEvent) => void, options?: object): void;
}

/**
 * Watches a page for what the browser would show outside of it: the shape of the pointer, the lists and
 * calendars of its controls, the place of an input method, the icon. It runs in every frame, beside the page's
 * scripts and out of their reach, from its source text: it may use nothing from outside itself.
 */
function watchView(
  page: PageGlobals & Record<string, unknown>,
  setup: {
    toolsName: string;
    pickerOfferName: string;
    longestText: number;
    longestAddress: number;
    mostSuggestions: number;
    mostOptions: number;
    longestOption: number;
    addressPeriodMs: number;
    mostLetters: number;
    otherProgram: string;
  },
): void {
  const [DOCUMENT, SHADOW_ROOT] = [9, 11];
  const waiting = new Map<string, ViewReport>();
  let wake = () => {};
  const report = (value: ViewReport) => {
    waiting.set(value.kind, value);
    wake();
  };
  async function takeReports(): Promise<ViewReport[]> {
    while (waiting.size === 0)
      await new Promise<void>((resolve) => {
        wake = resolve;
      });
    const reports = [...waiting.values()];
    waiting.clear();
    return reports;
  }
  const cut = (text: string) => text.slice(0, setup.longestText);
  const isTop = page.window === page.top;

  /** A page that writes itself anew takes all listeners from its window and its document. */
  const renewals: (() => void)[] = [];
  function keep(add: () => void): void {
    renewals.push(add);
    add();
  }
  const listen: PageGlobals['addEventListener'] = (...given) => keep(() => page.addEventListener(...given));
  const listenToDocument: PageGlobals['document']['addEventListener'] = (...given) =>
    keep(() => page.document.addEventListener(...given));
  let pointer: { x: number; y: number } | null = null;

  function toArea(box: Box): BrowserViewArea {
    return { x: box.left, y: box.top, width: box.width, height: box.height };
  }

  function shapeAt(event: PageEvent): string {
    const [element] = event.composedPath();
    if (element?.nodeType !== 1) return 'default';
    const { cursor, userSelect } = page.getComputedStyle(element);
    // A picture of the page's own would be fetched by whoever draws the pointer, so only the shape counts.
    if (cursor !== 'auto') return cursor.split(',').at(-1)?.trim() ?? 'default';
    if (element.isContentEditable) return 'text';
    const range =
      userSelect === 'none' ? null : page.document.caretRangeFromPoint(event.clientX, event.clientY);
    if (range?.startContainer.nodeType !== 3) return 'default';
    try {
      range.setEnd(range.startContainer, range.startOffset + 1);
    } catch {
      // Behind the last letter.
    }
    const box = range.getBoundingClientRect();
    const isOver =
      event.clientX >= box.left - 8 &&
      event.clientX <= box.right + 8 &&
      event.clientY >= box.top &&
      event.clientY <= box.bottom;
    return isOver ? 'text' : 'default';
  }

  function tipAt(event: PageEvent): string {
    for (const element of event.composedPath()) {
      const tip = element.getAttribute?.('title');
      if (typeof tip === 'string') return cut(tip);
    }
    return '';
  }

  let cursor = '';
  let tip: string | undefined;
  const passive = { capture: true, passive: true };
  listen(
    'mousemove',
    (event) => {
      pointer = isTop ? null : { x: event.clientX, y: event.clientY };
      const shape = shapeAt(event);
      if (shape !== cursor) report({ kind: 'cursor', cursor: shape });
      cursor = shape;
      const newTip = tipAt(event);
      if (newTip !== tip) report({ kind: 'tip', text: newTip });
      tip = newTip;
    },
    passive,
  );
  listen(
    'mouseout',
    (event) => {
      if (event.relatedTarget) return;
      // Another frame tells both now.
      cursor = '';
      tip = undefined;
    },
    passive,
  );

  function findFocused(): PageElement | null {
    let element = page.document.activeElement;
    while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement;
    return element;
  }

  let caret = '';
  function reportCaret(): void {
    const element = findFocused();
    if (!element || (!element.isContentEditable && !/^(input|textarea)$/.test(element.localName))) return;
    const selection = element.isContentEditable ? page.getSelection() : null;
    const selected = selection?.rangeCount ? selection.getRangeAt(0).getBoundingClientRect() : undefined;
    const area = toArea(selected?.height ? selected : element.getBoundingClientRect());
    const text = JSON.stringify(area);
    if (text !== caret) report({ kind: 'caret', area, pointer });
    caret = text;
  }
  listen('focusin', reportCaret, passive);
  listen('input', reportCaret, passive);
  listenToDocument('selectionchange', reportCaret);

  const typedFields = new WeakSet<PageElement>();
  let isUnsent = false;
  function reportWriting(): void {
    const field = findFocused();
    const words = field?.isContentEditable ? field.textContent : field?.value;
    const isNow = field !== null && typedFields.has(field) && Boolean(words);
    if (isNow !== isUnsent) report({ kind: 'writing', isUnsent: isNow });
    isUnsent = isNow;
  }
  /** The page's own scripts come first: they may have sent the words and emptied the field. */
  const followWriting = () => void page.setTimeout(reportWriting, 0);
  listen(
    'input',
    (event) => {
      const [field] = event.composedPath();
      if (event.isTrusted && field) typedFields.add(field);
      followWriting();
    },
    passive,
  );
  listen(
    'submit',
    (event) => {
      for (const field of event.composedPath()[0]?.elements ?? []) typedFields.delete(field);
      followWriting();
    },
    passive,
  );
  for (const name of ['keyup', 'click', 'focusin']) listen(name, followWriting, passive);

  const pickers = new Map<number, PageElement>();
  let lastPicker = 0;
  /** The focus stays where it is: cells of tables close when they lose it. */
  function openPicker(control: PageElement): void {
    const isSelect = control.localName === 'select';
    lastPicker += 1;
    pickers.clear();
    pickers.set(lastPicker, control);
    report({
      kind: 'picker',
      pointer,
      picker: {
        id: lastPicker,
        area: toArea(control.getBoundingClientRect()),
        type: isSelect ? 'select' : control.type,
        value: isSelect ? String(control.selectedIndex) : control.value,
        attributes: Object.fromEntries(
          [...control.attributes]
            .filter(({ name }) => !isSelect && /^(min|max|step)$/.test(name))
            .map(({ name, value }) => [name, cut(value)]),
        ),
        options: isSelect
          ? [...control.options].slice(0, setup.mostOptions).map(({ label, disabled, parentNode }) => ({
              label: label.slice(0, setup.longestOption),
              group:
                parentNode.localName === 'optgroup' ? parentNode.label.slice(0, setup.longestOption) : '',
              isDisabled: disabled,
            }))
          : [],
      },
    });
  }
  const isDropDown = ({ localName, multiple, size, disabled }: PageElement) =>
    localName === 'select' && !multiple && size <= 1 && !disabled;
  const isCalendar = ({ type }: PageElement) => /^(date|datetime-local|month|time|week)$/.test(type);
  function openDropDown(event: PageEvent, control: PageElement): void {
    event.preventDefault();
    control.focus();
    openPicker(control);
  }
  listen('mousedown', (event) => {
    const [target] = event.composedPath();
    if (event.isTrusted && event.button === 0 && !event.defaultPrevented && target && isDropDown(target))
      openDropDown(event, target);
  });
  listen('keydown', (event) => {
    const [target] = event.composedPath();
    const isOpening = [' ', 'Enter', 'F4'].includes(event.key) || (event.altKey && /^Arrow/.test(event.key));
    if (!event.isTrusted || !isOpening || event.defaultPrevented || !target) return;
    if (isDropDown(target)) openDropDown(event, target);
    else if (
      isCalendar(target) &&
      /^( |F4|ArrowDown)$/.test(event.key) &&
      !target.disabled &&
      !target.readOnly
    ) {
      event.preventDefault();
      openPicker(target);
    }
  });
  listen('click', (event) => {
    const [target] = event.composedPath();
    if (event.defaultPrevented || target?.localName !== 'input' || target.disabled || target.readOnly) return;
    // Colours are often chosen by a button of the page's own, which presses the field.
    const isMeant = event.isTrusted || (target.type === 'color' && page.navigator.userActivation.isActive);
    if (!isMeant || (target.type !== 'color' && !isCalendar(target))) return;
    event.preventDefault();
    if (target.type === 'color') openPicker(target);
    else {
      // A date can also be typed: only its sign opens the calendar.
      const { left, top } = target.getBoundingClientRect();
      lastPicker += 1;
      pickers.clear();
      pickers.set(lastPicker, target);
      report({ kind: 'datePress', id: lastPicker, x: event.clientX - left, y: event.clientY - top });
    }
  });
  function openPressed(id: number): void {
    const control = pickers.get(id);
    if (control) openPicker(control);
  }
  listen(
    setup.pickerOfferName,
    (event) => {
      event.stopImmediatePropagation();
      const [control] = event.composedPath();
      if (!control || control.disabled || control.readOnly || !page.navigator.userActivation.isActive) return;
      if (
        isDropDown(control) ||
        (control.localName === 'input' && (control.type === 'color' || isCalendar(control)))
      )
        openPicker(control);
      else if (!openOffer(control)) return;
      event.preventDefault();
    },
    { capture: true },
  );
  function pick(id: number, value: string): void {
    const control = pickers.get(id);
    pickers.delete(id);
    closeOffer();
    if (!control) return;
    if (control.localName === 'select') control.selectedIndex = Number(value);
    else control.value = value;
    control.dispatchEvent(new page.Event('input', { bubbles: true, composed: true }));
    control.dispatchEvent(new page.Event('change', { bubbles: true }));
  }
  const findPressed = (id: number) => pickers.get(id);
  const tools: ViewWatchTools = { takeReports, findPressed, openPressed, pick };
  page[setup.toolsName] = tools;

  let offer: { control: PageElement; suggestions: BrowserViewSuggestions } | undefined;
  const tellOffer = () => report({ kind: 'suggestions', pointer, suggestions: offer?.suggestions ?? null });
  function closeOffer(): void {
    if (!offer) return;
    offer = undefined;
    tellOffer();
  }
  /** Answers whether the control is one that makes suggestions. */
  function openOffer(control: PageElement | undefined): boolean {
    if (!control?.list || control.disabled || control.readOnly) return false;
    if (!/^(text|search|url|tel|email|number)$/.test(control.type)) return false;
    const written = control.value.toLowerCase();
    const options = [...control.list.options]
      .filter(({ disabled, value }) => !disabled && value !== '' && value !== control.value)
      // A picked value has to be whole.
      .filter(({ value }) => value.length <= setup.longestText)
      .map(({ value, label }) => ({ value, label: cut(label) }))
      .filter(({ value, label }) => `${value}\n${label}`.toLowerCase().includes(written))
      .slice(0, setup.mostSuggestions);
    if (options.length === 0) {
      closeOffer();
      return true;
    }
    lastPicker += 1;
    pickers.clear();
    pickers.set(lastPicker, control);
    const area = toArea(control.getBoundingClientRect());
    offer = { control, suggestions: { id: lastPicker, area, options, highlight: -1 } };
    tellOffer();
    return true;
  }
  listen('input', (event) => {
    if (event.isTrusted) openOffer(event.composedPath()[0]);
  });
  listen('click', (event) => {
    if (event.isTrusted && !event.defaultPrevented) openOffer(event.composedPath()[0]);
  });
  listen('focusout', closeOffer, passive);
  listen('scroll', closeOffer, passive);
  listen(
    'keydown',
    (event) => {
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      if (!event.isTrusted) return;
      if (!offer) {
        if (event.key === 'ArrowDown') openOffer(event.composedPath()[0]);
        return;
      }
      const { suggestions } = offer;
      const { id, options, highlight } = suggestions;
      const chosen = options[highlight];
      if (step) {
        // Past either end the field itself is chosen, as in the browser's own list.
        const places = options.length + 1;
        suggestions.highlight = ((highlight + 1 + step + places) % places) - 1;
        tellOffer();
      } else if (event.key === 'Enter' && chosen) pick(id, chosen.value);
      else if (event.key === 'Escape') closeOffer();
      else return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );

  // Fields that have ever held a password stay out of what agents read of the page, also once it is shown.
  const passwordFields = new WeakSet<PageElement>();
  page.passwordFields = passwordFields;
  const isPassword = (field: PageElement) =>
    passwordFields.has(field) ||
    field.type === 'password' ||
    /disc|circle|square/.test(page.getComputedStyle(field).webkitTextSecurity);
  /** The press may be the one that shows them. */
  function notePasswords(event: PageEvent): void {
    for (const root of event.composedPath())
      if (root.nodeType === DOCUMENT || root.nodeType === SHADOW_ROOT)
        for (const field of root.querySelectorAll('input')) if (isPassword(field)) passwordFields.add(field);
  }
  listen('mousedown', notePasswords, passive);
  listen(
    'keydown',
    (event) => {
      if (/^( |Enter)$/.test(event.key)) notePasswords(event);
    },
    passive,
  );
  new page.MutationObserver((changes) => {
    if (changes.some(({ target }) => target.nodeType === DOCUMENT)) for (const renew of renewals) renew();
    for (const change of changes) {
      if (change.oldValue?.toLowerCase() === 'password') passwordFields.add(change.target);
      const [removed] = change.removedNodes;
      if (removed?.localName !== 'input' || !isPassword(removed)) continue;
      // Some pages put another field in its place to show it.
      for (const { target, previousSibling, nextSibling, addedNodes } of changes) {
        const isThere = previousSibling === change.previousSibling && nextSibling === change.nextSibling;
        const [added] = addedNodes;
        if (added && isThere && target === change.target) passwordFields.add(added);
      }
    }
  }).observe(page.document, {
    subtree: true,
    childList: true,
    attributeFilter: ['type'],
    attributeOldValue: true,
  });

  // The browser keeps every address for the way back, and chokes on those that no server would take, and on many
  // long ones: all pages would stand still with this one.
  const otherProgram = new RegExp(setup.otherProgram, 'i');
  let periodStart = 0;
  let letters = 0;
  page.navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination;
    if (Date.now() - periodStart > setup.addressPeriodMs) {
      periodStart = Date.now();
      letters = 0;
    }
    letters += url.length;
    const isTooMuch = url.length > setup.longestAddress || (sameDocument && letters > setup.mostLetters);
    if ((isTooMuch && url.startsWith('http')) || otherProgram.test(url)) event.preventDefault();
  });
  // Frames without an origin, and those that a page has written, tell of no way elsewhere.
  listen('click', (event) => {
    const link = event.composedPath().find(({ localName }) => localName === 'a' || localName === 'area');
    if (link && otherProgram.test(link.href)) event.preventDefault();
  });

  // The browser's own menu would open in a window of its own.
  listen('contextmenu', (event) => event.preventDefault());

  if (!isTop) return;
  let title: string | undefined;
  let icon = '';
  function reportHead(): void {
    const newTitle = cut(page.document.title);
    if (newTitle !== title) report({ kind: 'title', title: newTitle });
    title = newTitle;
    if (!page.location.protocol.startsWith('http')) return;
    const url =
      page.document.querySelector('link[rel~="icon" i]')?.href || `${page.location.origin}/favicon.ico`;
    // A part of it would be another picture, or none.
    if (url === icon || url.length > setup.longestAddress) return;
    report({ kind: 'icon', url });
    icon = url;
  }
  function watchHead(): void {
    reportHead();
    const head = page.document.querySelector('head');
    const changes = { childList: true, subtree: true, characterData: true };
    if (head) new page.MutationObserver(reportHead).observe(head, changes);
  }
  listenToDocument('readystatechange', () => {
    if (page.document.readyState === 'interactive') watchHead();
  });
  // The first page of a window that another page has opened may be there before this script.
  keep(() => {
    if ((page.document.body ?? page.document.rootElement)?.hasChildNodes()) watchHead();
  });
}

export function buildViewWatchScript(toolsName: string, pickerOfferName: string): string {
  const setup: Parameters<typeof watchView>[1] = {
    toolsName,
    pickerOfferName,
    longestText: LONGEST_TEXT,
    longestAddress: LONGEST_ADDRESS,
    mostSuggestions: MOST_SUGGESTIONS,
    mostOptions: MOST_OPTIONS,
    longestOption: LONGEST_OPTION,
    addressPeriodMs: ADDRESS_PERIOD_MS,
    mostLetters: MOST_LETTERS,
    otherProgram: OTHER_PROGRAM.source,
  };
  return `(${watchView})(globalThis, ${JSON.stringify(setup)});`;
}
