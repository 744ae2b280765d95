/** The host's scripts use these members of a page's document; host code compiles without the browser's types. */
interface PageOption {
  value: string;
  text: string;
  selected: boolean;
  disabled: boolean;
}

export interface PageBox {
  left: number;
  top: number;
  bottom: number;
  width: number;
  height: number;
}

export interface PageRoot {
  activeElement: PageElement | null;
  querySelector(selector: string): PageElement | null;
  querySelectorAll(selector: string): Iterable<PageElement>;
  /** Only documents and shadow roots have it. */
  elementFromPoint?(x: number, y: number): PageElement | null;
  /** Elements have none. */
  getElementById?(id: string): PageElement | null;
}

export interface PageNode {
  /** Of a shadow root. */
  host?: PageElement;
  nodeType: number;
  textContent: string | null;
  childNodes: Iterable<PageNode>;
  /** The shadow root or document around the outermost element. */
  parentNode: PageNode | null;
  previousSibling: PageNode | null;
  nextSibling: PageNode | null;
  /** Of what a component shows somewhere inside itself. */
  assignedSlot?: PageElement | null;
}

export interface PageElement extends PageNode, PageRoot {
  id: string;
  localName: string;
  className: unknown;
  isConnected: boolean;
  isContentEditable: boolean;
  shadowRoot: PageRoot | null;
  parentElement: PageElement | null;
  firstElementChild: PageElement | null;
  previousElementSibling: PageElement | null;
  nextElementSibling: PageElement | null;
  /** Of a slot. */
  assignedNodes?(): Iterable<PageNode>;
  /** From whose corner its place counts; none for what stays where it is when the page scrolls. */
  offsetParent?: PageElement | null;
  /** Only elements of HTML have one. */
  innerText?: string;
  /** Only of controls, and of some it is a number. */
  value?: unknown;
  type?: unknown;
  href?: unknown;
  /** Of a select, as is the place of the chosen one. */
  options?: Iterable<PageOption>;
  selectedIndex?: number;
  /** Of a label. */
  control?: PageElement | null;
  form?: PageElement | null;
  /** Of a form. */
  requestSubmit?(): void;
  addEventListener(name: string, listener: () => void): void;
  style: Record<string, string>;
  getAttribute(name: string): string | null;
  hasAttribute(name: string): boolean;
  /** False within what isn't drawn, or with the option only as transparent. */
  checkVisibility(options: { opacityProperty: boolean; visibilityProperty: boolean }): boolean;
  getBoundingClientRect(): PageBox;
  /** A box for each line over which a text goes. */
  getClientRects(): Iterable<PageBox>;
  getRootNode(): PageRoot;
  closest(selector: string): PageElement | null;
  contains(other: PageElement): boolean;
  matches(selector: string): boolean;
  scrollIntoView(options: { block: string; inline: string; behavior: string }): void;
  focus(): void;
  click(): void;
  remove(): void;
  append(...nodes: PageElement[]): void;
  /** False when a listener has prevented what the browser would do. */
  dispatchEvent(event: object): boolean;
  attachShadow(options: { mode: 'open' }): PageRoot & {
    adoptedStyleSheets: object[];
    append(...nodes: PageElement[]): void;
  };
  animate(frames: object[], options: object): void;
}

/** Words in the page, which may go over the borders of elements. */
export interface PageRange {
  startContainer: PageNode;
  endContainer: PageNode;
  commonAncestorContainer: PageNode;
  selectNodeContents(node: PageNode): void;
  setStart(node: PageNode, offset: number): void;
  setEnd(node: PageNode, offset: number): void;
  getClientRects(): Iterable<PageBox>;
}

interface PageDocument extends PageRoot {
  readyState: string;
  title: string;
  body: PageElement | null;
  documentElement: (PageElement & { clientWidth: number; scrollHeight: number }) | null;
  createElement(name: string): PageElement;
  createRange(): PageRange;
  /** Goes through the texts when it is told 4. */
  createTreeWalker(root: PageRoot, kinds: 4): { nextNode(): PageNode | null };
}

interface PageStyle {
  display: string;
  visibility: string;
  opacity: string;
  cursor: string;
  position: string;
  overflow: string;
  pointerEvents: string;
  webkitTextSecurity?: string;
}

export interface PageEvent {
  defaultPrevented: boolean;
}

type EventConstructor = new (name: string, options: object) => object;

export interface PageGlobals {
  document: PageDocument;
  location: { pathname: string; hash: string; search: string };
  /** Of the window. */
  name: string;
  innerHeight: number;
  scrollX: number;
  scrollY: number;
  Event: EventConstructor;
  KeyboardEvent: EventConstructor;
  ClipboardEvent: EventConstructor;
  CSSStyleSheet: new () => { replaceSync(css: string): void };
  DataTransfer: new () => { setData(type: string, value: string): void };
  getComputedStyle(element: PageElement): PageStyle;
  scrollBy(x: number, y: number): void;
  addEventListener(name: string, listener: (event: PageEvent) => void, options: object): void;
  requestAnimationFrame(callback: () => void): number;
  setTimeout(callback: () => void, milliseconds: number): number;
  performance: { now(): number };
  /** The elements that have a name; a new document starts without. */
  elementRefs?: { byRef: Map<string, PageElement>; byElement: WeakMap<PageElement, string>; last: number };
  /** Those that have been one, as the script that watches the page has seen. */
  passwordFields?: WeakSet<PageElement>;
  /** Since when each element has been in view, as of an agent's last action. */
  shownSince?: WeakMap<PageElement, number>;
  /** Fields into which an agent has written without sending them. */
  unsentFields?: Set<PageElement>;
  /** The page's first event about a text that is written; an editor takes it for itself. */
  writingEvent?: PageEvent;
  /** The place at which the agent's pointer was drawn last. */
  cursorPoint?: { x: number; y: number };
}
