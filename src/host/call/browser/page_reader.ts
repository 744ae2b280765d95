import type { ViewPort, ViewSessionPort } from '../../../platform/view_port';
import { browserTexts } from '../../common/texts/browser_texts';
import { type ElementNames, runInPage } from './page/page_script';
import type { PageTools } from './page/page_tools';

export interface PageSnapshotOptions {
  /** The element whose text is read; the whole page without. */
  selector?: string;
  /** Text that matters: its elements come first, and only the lines around it are read. */
  query?: string;
  includeElements?: boolean;
  maxChars?: number;
}

export interface PageElementSummary {
  ref: string;
  role: string;
  text: string;
  /** Of a field whose text is something else, such as an example of what to write. */
  label?: string;
  /** The content of a field. */
  value?: string;
  selector: string;
  href?: string;
  inputType?: string;
  /** The centre and size of its box. */
  rect: PageRect;
}

interface PageRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface PageScroll {
  scrollX: number;
  scrollY: number;
  scrollHeight: number;
  clientHeight: number;
  hasMoreBelow: boolean;
}

interface PageSnapshot {
  url: string;
  title: string;
  readyState: string;
  visibleText: string;
  /** Of the whole page. */
  textLength: number;
  isBlank: boolean;
  scroll: PageScroll;
  elements: PageElementSummary[];
  loginPromptDetected: boolean;
  loginSignals: string[];
}

export interface BrowserAuthState {
  cookieCount: number;
  hasAuthCookies: boolean;
  authCookieNames: string[];
  loginPromptDetected: boolean;
  loginSignals: string[];
  isolationNote: string;
}

export interface BrowserQueryInput {
  selector: string;
  attributes?: string[];
  limit?: number;
}

interface QueryMatch {
  tag: string;
  text: string;
  /** The top left corner and size of its box. */
  rect: PageRect;
  attributes: Record<string, string>;
}

export interface BrowserQueryResult {
  matches: QueryMatch[];
  total: number;
  /** More matched than are listed. */
  truncated: boolean;
}

const DEFAULT_CHARS = 6000;
const AUTH_COOKIE = /sess|token|uid|auth|sid|login|user|key|jct/i;
const KEPT_COOKIE_NAMES = 10;
const QUERY_ALLOWED_ATTRIBUTES = [
  'href',
  'src',
  'aria-label',
  'title',
  'alt',
  'role',
  'data-testid',
  'type',
  'value',
  'placeholder',
  'disabled',
  'aria-expanded',
  'aria-selected',
];

/** Turns a tab's page into what an agent can act on. */
export class PageReader {
  constructor(
    private readonly view: Pick<ViewPort, 'runScript' | 'url'>,
    private readonly session: Pick<ViewSessionPort, 'getCookies'>,
    private readonly names: ElementNames,
  ) {}

  async extractPageSnapshot(options: PageSnapshotOptions = {}): Promise<PageSnapshot> {
    const maxChars = Math.round(options.maxChars ?? 0);
    const reading: PageReading = {
      selector: options.selector ?? '',
      query: options.query?.trim().toLowerCase() ?? '',
      includeElements: options.includeElements ?? true,
      maxChars: maxChars > 0 ? maxChars : DEFAULT_CHARS,
    };
    // The page may just be on its way to another document, which is then the one to read.
    const read = () => this.names.runInPage(this.view, readPage, reading);
    const page = await read().catch(read);
    return {
      url: this.view.url,
      ...page,
      loginPromptDetected: page.loginSignals.length > 0,
    };
  }

  /** Whether the tab looks signed in, and whether its page wants the user to sign in. Never fails. */
  async inspectAuthState(): Promise<BrowserAuthState> {
    const { url } = this.view;
    const cookies = url.startsWith('http') ? await this.session.getCookies(url).catch(() => []) : [];
    const names = cookies.map(({ name }) => name).filter((name) => AUTH_COOKIE.test(name));
    const loginSignals = await runInPage(this.view, (tools) => tools.findLoginSignals(), null).catch(
      () => [],
    );
    return {
      cookieCount: cookies.length,
      hasAuthCookies: names.length > 0,
      authCookieNames: names.slice(0, KEPT_COOKIE_NAMES),
      loginPromptDetected: loginSignals.length > 0,
      loginSignals,
      isolationNote: browserTexts().isolationNote,
    };
  }

  async queryElements({ selector, attributes = [], limit }: BrowserQueryInput): Promise<BrowserQueryResult> {
    const trimmed = selector.trim();
    if (!trimmed) throw new Error('[INVALID_ARGUMENT] selector is required');
    const wanted = new Set(attributes.map((name) => name.trim().toLowerCase()));
    return runInPage(this.view, queryPage, {
      selector: trimmed,
      attributes:
        wanted.size > 0
          ? [...wanted].filter((name) => QUERY_ALLOWED_ATTRIBUTES.includes(name))
          : QUERY_ALLOWED_ATTRIBUTES,
      limit: Math.min(50, Math.max(1, Math.trunc(limit ?? 0) || 20)),
    });
  }
}

interface PageReading {
  selector: string;
  query: string;
  includeElements: boolean;
  maxChars: number;
}

function readPage(
  tools: PageTools,
  { selector, query, includeElements, maxChars }: PageReading,
): Omit<PageSnapshot, 'url' | 'loginPromptDetected'> {
  const { page, document, textOf, labelOf, clean } = tools;
  // The host hears of a new title a little later than its page has it.
  const title = clean(document.title).slice(0, 1000);
  const root = selector ? document.querySelector(selector) : document.body;
  if (!root) {
    const scroll = { scrollX: 0, scrollY: 0, scrollHeight: 0, clientHeight: 0, hasMoreBelow: false };
    return {
      title,
      readyState: '',
      visibleText: '',
      textLength: 0,
      isBlank: true,
      scroll,
      elements: [],
      loginSignals: [],
    };
  }

  function listElements(): PageElementSummary[] {
    const interactive = tools.findInteractive();
    const near = interactive.filter((element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return bottom >= 0 && top <= 1.5 * page.innerHeight;
    });
    // Of a full page only the first ones are told, and a dialog stands at its end.
    const layers = near.map((element) => (tools.isCovered(element) ? 2 : tools.isLaid(element) ? 0 : 1));
    const laid = [0, 1, 2].flatMap((layer) => near.filter((_, index) => layers[index] === layer));
    const pool = near.length > 0 ? laid : interactive;
    const isWanted = (element: (typeof pool)[number]) =>
      `${labelOf(element)}\n${typeof element.href === 'string' ? element.href : ''}`
        .toLowerCase()
        .includes(query);
    const ordered = query
      ? [...pool.filter(isWanted), ...pool.filter((element) => !isWanted(element))]
      : pool;
    tools.forgetGoneRefs();
    return ordered.slice(0, 50).map((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      const label = tools.fieldLabelOf(element);
      const value = tools.shownValueOf(element).slice(0, 500);
      return {
        ref: tools.refOf(element),
        role: tools.roleOf(element),
        text: labelOf(element),
        ...(label && { label }),
        ...(value && { value }),
        selector: tools.selectorOf(element),
        ...(typeof element.href === 'string' && element.href && { href: element.href }),
        ...(typeof element.type === 'string' && element.type && { inputType: element.type }),
        rect: {
          x: Math.round(left + width / 2),
          y: Math.round(top + height / 2),
          width: Math.round(width),
          height: Math.round(height),
        },
      };
    });
  }

  /** The lines that hold the query, each with two lines around it. */
  function focus(text: string): string {
    const lines = text.split('\n');
    const kept = new Set<string>();
    lines.forEach((line, index) => {
      if (!line.toLowerCase().includes(query)) return;
      for (const near of lines.slice(Math.max(0, index - 2), index + 3)) kept.add(near);
    });
    return kept.size > 0 ? [...kept].join('\n') : text;
  }

  const text = textOf(root)
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  const textLength = document.body ? textOf(document.body).trim().length : 0;
  const scrollHeight = document.documentElement?.scrollHeight ?? 0;
  return {
    title,
    readyState: document.readyState,
    visibleText: (query ? focus(text) : text).slice(0, maxChars),
    textLength,
    isBlank: textLength < 5,
    scroll: {
      scrollX: Math.round(page.scrollX),
      scrollY: Math.round(page.scrollY),
      scrollHeight,
      clientHeight: page.innerHeight,
      hasMoreBelow: page.scrollY + page.innerHeight < scrollHeight - 20,
    },
    elements: includeElements ? listElements() : [],
    loginSignals: tools.findLoginSignals(),
  };
}

function queryPage(
  { document, queryDeep, isOverlay, isPassword, textOf, clean }: PageTools,
  { selector, attributes, limit }: { selector: string; attributes: string[]; limit: number },
): BrowserQueryResult {
  try {
    document.querySelector(selector);
  } catch (error) {
    throw new Error(
      `[INVALID_ARGUMENT] invalid CSS selector: ${error instanceof Error ? error.message : error}`,
    );
  }
  const elements = queryDeep(selector).filter((element) => !isOverlay(element));

  function readAttribute(element: (typeof elements)[number], name: string): string | undefined {
    if (name === 'value' && isPassword(element)) return undefined;
    if (name === 'value' && element.value !== undefined && element.value !== null)
      return String(element.value).slice(0, 500) || undefined;
    const value = element.getAttribute(name) ?? undefined;
    return name === 'disabled' && value === '' ? 'true' : value?.slice(0, 1000);
  }

  const matches = elements.slice(0, limit).map((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const found: Record<string, string> = {};
    for (const name of attributes) {
      const value = readAttribute(element, name);
      if (value !== undefined) found[name] = value;
    }
    return {
      tag: element.localName,
      text: clean(textOf(element)).slice(0, 500),
      rect: {
        x: Math.round(left),
        y: Math.round(top),
        width: Math.round(width),
        height: Math.round(height),
      },
      attributes: found,
    };
  });
  return { matches, total: elements.length, truncated: elements.length > matches.length };
}
