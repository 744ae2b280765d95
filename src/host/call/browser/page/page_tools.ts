import type { PageElement, PageGlobals, PageNode, PageRoot } from './page_dom';

/**
 * What the host's scripts share: which elements count as visible, interactive or editable, what they are called
 * and how they are found again. Pages run this function from its source text, so it may use nothing from
 * outside itself.
 */
export function createPageTools(page: PageGlobals) {
  const { document } = page;
  const CURSOR_SELECTOR = '#__tessarin_cua_cursor__';
  const MAXIMUM_DEPTH = 6;
  const EDITABLE_ROLES = ['textbox', 'searchbox', 'combobox'];
  const withRole = (role: string) => `[role="${role}"]`;
  const INTERACTIVE_SELECTOR = [
    ...['a[href]', 'button', 'input', 'textarea', 'select'],
    ...['button', 'link', 'tab', 'menuitem', 'menuitemcheckbox', 'menuitemradio', 'option'].map(withRole),
    ...['checkbox', 'radio', 'switch', 'treeitem', ...EDITABLE_ROLES].map(withRole),
    ...['[contenteditable]', '[tabindex]:not([tabindex="-1"])', 'summary', 'label[for]'],
  ].join();
  const EDITABLE_SELECTOR = [
    ...['input', 'textarea', '[contenteditable="true"]', '[contenteditable=""]'],
    ...EDITABLE_ROLES.map(withRole),
  ].join();

  const clean = (text: unknown): string => (typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '');
  // biome-ignore lint/performance/useDomNodeTextContent: a hidden text is none that the user could mean
  const textOf = (element: PageElement): string => element.innerText ?? element.textContent ?? '';
  const isPassword = ({ localName, type }: PageElement) => localName === 'input' && type === 'password';

  // Names of elements
  function getRegistry() {
    page.elementRefs ??= { byRef: new Map(), byElement: new WeakMap(), last: 0 };
    return page.elementRefs;
  }
  function resetRefs(): void {
    page.elementRefs = undefined;
  }
  function bindRef(element: PageElement, ref: string): string {
    const registry = getRegistry();
    registry.byRef.delete(getRef(element));
    registry.byRef.set(ref, element);
    registry.byElement.set(element, ref);
    const number = /^e(\d+)$/.exec(ref)?.[1];
    if (number) registry.last = Math.max(registry.last, Number(number));
    return ref;
  }
  /** Another element may have taken the name since. */
  function getRef(element: PageElement): string {
    const { byRef, byElement } = getRegistry();
    const ref = byElement.get(element) ?? '';
    return byRef.get(ref) === element ? ref : '';
  }
  function resolveRef(ref: string): PageElement | undefined {
    const { byRef } = getRegistry();
    const element = byRef.get(ref);
    if (element?.isConnected) return element;
    byRef.delete(ref);
    return undefined;
  }

  function isVisible(element: PageElement): boolean {
    const { width, height } = element.getBoundingClientRect();
    if (width < 4 || height < 4) return false;
    const { display, visibility, opacity } = page.getComputedStyle(element);
    return display !== 'none' && visibility !== 'hidden' && Number(opacity || 1) > 0.05;
  }
  function hasBox(element: PageElement): boolean {
    const { width, height } = element.getBoundingClientRect();
    return width > 0 && height > 0;
  }

  function labelOf(element: PageElement): string {
    const names = ['aria-label', 'aria-placeholder', 'placeholder', 'data-placeholder', 'title'];
    const texts = names.map((name) => clean(element.getAttribute(name)));
    const isTicked = element.localName === 'input' && /^(checkbox|radio)$/.test(String(element.type));
    const ownLabels = isTicked ? [...(element.labels ?? [])].map((label) => clean(textOf(label))) : [];
    // Nobody sees the value of a button.
    const value = isPassword(element) || element.localName === 'button' ? '' : clean(element.value);
    return ([...texts, ...ownLabels, value].find(Boolean) ?? clean(textOf(element))).slice(0, 60);
  }

  function isContentEditable(element: PageElement): boolean {
    const attribute = element.getAttribute('contenteditable');
    return attribute === null ? element.isContentEditable === true : attribute !== 'false';
  }
  function isEditable(element: PageElement): boolean {
    const type = String(element.getAttribute('type') || element.type || 'text').toLowerCase();
    if (element.localName === 'input')
      return !/^(hidden|button|submit|reset|checkbox|radio|file|image)$/.test(type);
    const role = (element.getAttribute('role') ?? '').toLowerCase();
    return element.localName === 'textarea' || isContentEditable(element) || EDITABLE_ROLES.includes(role);
  }

  function roleOf(element: PageElement): string {
    return element.getAttribute('role') || (isContentEditable(element) ? 'textbox' : element.localName);
  }

  /** A short selector that most likely finds the element again. */
  function selectorOf(element: PageElement): string {
    const { id, localName, className } = element;
    if (id) return `#${id}`;
    const testId = element.getAttribute('data-testid');
    if (testId) return `[data-testid="${testId}"]`;
    const name = element.getAttribute('name');
    if (name) return `${localName}[name="${name}"]`;
    const label = element.getAttribute('aria-label')?.trim();
    if (label && label.length <= 60)
      return `${localName}[aria-label="${label.replace(/[\\"]/g, (letter) => `\\${letter}`)}"]`;
    const classes = typeof className === 'string' ? className.split(/\s+/).filter(Boolean).slice(0, 2) : [];
    return [localName, ...classes].join('.');
  }

  /** Also looks into open shadow roots, after the matches of the root that holds them. */
  function queryDeep(selector: string, start: PageRoot = document): PageElement[] {
    const found = new Set<PageElement>();
    const walked = new Set<PageRoot>();
    function walk(root: PageRoot, depth: number): void {
      if (walked.has(root) || depth > MAXIMUM_DEPTH) return;
      walked.add(root);
      try {
        for (const element of root.querySelectorAll(selector)) found.add(element);
      } catch {
        return; // No selector that this page can read.
      }
      const inner = 'matches' in root ? [root as PageElement] : [];
      for (const host of [...root.querySelectorAll('*'), ...inner])
        if (host.shadowRoot && !host.matches(CURSOR_SELECTOR)) walk(host.shadowRoot, depth + 1);
    }
    walk(start, 0);
    return [...found];
  }
  const isOverlay = (element: PageElement) => element.closest(CURSOR_SELECTOR) !== null;

  function findInteractive(): PageElement[] {
    return queryDeep(INTERACTIVE_SELECTOR).filter(
      (element) =>
        !isOverlay(element) && element.getAttribute('contenteditable') !== 'false' && isVisible(element),
    );
  }
  const findEditableIn = (element: PageElement) =>
    queryDeep(EDITABLE_SELECTOR, element).find((inner) => isEditable(inner) && isVisible(inner));

  /** Where the user would write now. */
  function findFocusedEditable(): PageElement | undefined {
    let element = document.activeElement;
    for (let step = 0; step < 10 && element?.shadowRoot?.activeElement; step += 1)
      element = element.shadowRoot.activeElement;
    if (!element || element === document.body || element === document.documentElement) return undefined;
    return isEditable(element) ? element : findEditableIn(element);
  }

  /** Every text by which a user may know a field, in lower case. */
  function editableLabelsOf(element: PageElement): string[] {
    const root = element.getRootNode();
    const attributes = ['aria-placeholder', 'placeholder', 'data-placeholder', 'aria-label', 'title', 'name'];
    const texts: unknown[] = attributes.map((name) => element.getAttribute(name));
    const addAll = (labels: Iterable<PageElement>) => texts.push(...[...labels].map(textOf));
    addAll(element.labels ?? []);
    const findById = (id: string) => root.getElementById?.(id) ?? document.getElementById?.(id);
    if (element.id) {
      const selector = `label[for="${element.id.replace(/[\\"]/g, (letter) => `\\${letter}`)}"]`;
      addAll(root.querySelectorAll(selector));
      addAll(document.querySelectorAll(selector));
    }
    const around = element.closest('label');
    if (around) texts.push(textOf(around));
    const naming = (element.getAttribute('aria-labelledby') ?? '')
      .split(/\s+/)
      .map((id) => id && findById(id))
      .flatMap((named) => (named ? [clean(textOf(named))] : []))
      .filter(Boolean);
    texts.push(...naming, naming.join(' '), labelOf(element));
    return [...new Set(texts.map((text) => clean(text).toLowerCase()).filter(Boolean))];
  }

  /** What speaks for a page that wants the user to sign in; one of each kind at most. */
  function findLoginSignals(): string[] {
    const { pathname, hash, search } = page.location;
    const signals: string[] = [];
    if (/\/(login|signin|sign-in|passport|sso)([/?#]|$)/.test(`${pathname}${hash}${search}`.toLowerCase()))
      signals.push(`url:${pathname}`);
    const text = document.body ? textOf(document.body) : '';
    const signInWords = ['立即登录', '扫码登录', '请先登录', '登录后查看', 'Sign in', 'Log in'];
    const phrase = signInWords.find((words) => text.includes(words));
    if (phrase) signals.push(`text:${phrase}`);
    const button = [...document.querySelectorAll('button, a, [role="button"]')].find(
      (element) => /登录|登入|sign in|log in/i.test(labelOf(element)) && isVisible(element),
    );
    if (button) signals.push(`button:${labelOf(button).slice(0, 24)}`);
    return signals;
  }

  /** The first interactive elements, each with a name by which the next request can mean it. */
  function listCandidates(): string {
    return findInteractive()
      .slice(0, 20)
      .map((element) => {
        const ref = getRef(element) || bindRef(element, `e${getRegistry().last + 1}`);
        return `[${ref}] ${roleOf(element)} "${labelOf(element)}"`;
      })
      .join(', ');
  }

  /**
   * Answers an element of the host's own that lies over the page, made when it isn't there. It is built without
   * markup, which some pages refuse. Its parts have the id of the overlay's prefix and their own name.
   */
  function getOverlay(
    id: string,
    { css, prefix, parts }: { css: string; prefix: string; parts: Record<string, string[]> },
  ): PageElement | undefined {
    const existing = document.querySelector(`#${id}`);
    if (existing || !document.documentElement) return existing ?? undefined;
    const create = (name: string) => {
      const element = document.createElement('div');
      element.id = `${prefix}${name}`;
      return element;
    };
    const host = document.createElement('div');
    host.id = id;
    const root = host.attachShadow({ mode: 'open' });
    const sheet = new page.CSSStyleSheet();
    sheet.replaceSync(css);
    root.adoptedStyleSheets = [sheet];
    for (const [name, inner] of Object.entries(parts)) {
      const part = create(name);
      part.append(...inner.map(create));
      root.append(part);
    }
    document.documentElement.append(host);
    return host;
  }

  /**
   * Brings the element to the middle of the view and answers its centre. That of a text which wraps is the centre of
   * its longest line, since its whole box has corners where others are.
   */
  function revealCentre(element: PageElement): { x: number; y: number } {
    // A page may want to glide there, and would still be on its way.
    element.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
    const sizeOf = ({ width, height }: { width: number; height: number }) => width * height;
    const [largest] = [...element.getClientRects()].sort((first, second) => sizeOf(second) - sizeOf(first));
    const isLine = largest && sizeOf(largest) > 0;
    const { left, top, width, height } = isLine ? largest : element.getBoundingClientRect();
    return { x: Math.round(left + width / 2), y: Math.round(top + height / 2) };
  }

  function findAt(x: number, y: number): PageElement | undefined {
    let found = document.elementFromPoint?.(x, y);
    for (;;) {
      const inner = found?.shadowRoot?.elementFromPoint?.(x, y);
      if (!inner || inner === found) return found ?? undefined;
      found = inner;
    }
  }
  /** Also through the shadow roots between them. */
  function holds(outer: PageElement, inner: PageElement): boolean {
    for (
      let node: PageNode | null | undefined = inner;
      node;
      node = (node as PageElement).parentNode ?? node.host
    )
      if (node === outer) return true;
    return false;
  }
  /** Whether a click on what lies there is one on the element. */
  function isReachedBy(element: PageElement, hit: PageElement): boolean {
    if (holds(element, hit)) return true;
    if (hit.closest('label')?.control === element) return true;
    // Parts of a control may let everything through to it.
    return holds(hit, element) && (element.control === hit || hit.matches(INTERACTIVE_SELECTOR));
  }

  /**
   * Answers where a click reaches the element, or what lies over it. Covers that only pass by get a moment to do so.
   */
  async function aimAt(element: PageElement): Promise<{ x: number; y: number } | { cover: string }> {
    for (let attempt = 0; ; attempt += 1) {
      const point = revealCentre(element);
      const hit = findAt(point.x, point.y);
      if (hit && isReachedBy(element, hit)) return point;
      if (attempt === 8) return { cover: hit ? labelOf(hit) : '' };
      await new Promise<void>((resolve) => page.setTimeout(resolve, 100));
    }
  }

  return {
    page,
    document,
    clean,
    textOf,
    isPassword,
    resetRefs,
    bindRef,
    getRef,
    resolveRef,
    isVisible,
    hasBox,
    labelOf,
    isContentEditable,
    isEditable,
    roleOf,
    selectorOf,
    queryDeep,
    isOverlay,
    findInteractive,
    findEditableIn,
    findFocusedEditable,
    editableLabelsOf,
    findLoginSignals,
    listCandidates,
    getOverlay,
    revealCentre,
    findAt,
    aimAt,
  };
}

export type PageTools = ReturnType<typeof createPageTools>;
