import type { PageBox, PageElement, PageGlobals, PageNode, PageRoot } from './page_dom';

/**
 * What the host's scripts share: which elements count as visible, interactive or editable, what they are called
 * and how they are found again. Pages run this function from its source text, so it may use nothing from
 * outside itself. Elements get their names from the hundred numbers that it is given, once the page has used up its own.
 */
export function createPageTools(page: PageGlobals, freshHundred = 0) {
  const { document } = page;
  const CURSOR_SELECTOR = '#__tessarin_cua_cursor__';
  const MAXIMUM_DEPTH = 6;
  const EDITABLE_ROLES = ['textbox', 'searchbox', 'combobox'];
  const withRole = (role: string) => `[role="${role}"]`;
  const CONTROLS = [
    ...['a[href]', 'button', 'input', 'textarea', 'select', 'summary', 'label'],
    ...['button', 'link', 'tab', 'menuitem', 'menuitemcheckbox', 'menuitemradio', 'option'].map(withRole),
    ...['checkbox', 'radio', 'switch', 'treeitem', ...EDITABLE_ROLES].map(withRole),
  ].join();
  const PRESSABLE = `${CONTROLS}, li, [onclick]`;
  const INTERACTIVE_SELECTOR = `${CONTROLS}, [contenteditable], [tabindex]:not([tabindex="-1"])`;
  const EDITABLE_SELECTOR = [
    ...['input', 'textarea', '[contenteditable="true"]', '[contenteditable=""]'],
    ...EDITABLE_ROLES.map(withRole),
  ].join();

  const clean = (text: unknown): string => (typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '');
  // biome-ignore lint/performance/useDomNodeTextContent: a hidden text is none that the user could mean
  const textOf = (element: PageElement): string => element.innerText ?? element.textContent ?? '';
  page.passwordFields ??= new WeakSet();
  const { passwordFields } = page;
  /** Also one that the page shows in clear meanwhile, or has always shown. */
  function isPassword(element: PageElement): boolean {
    if (element.localName !== 'input' || !isEditable(element)) return false;
    // Some fields only draw dots in place of what stands in them.
    const drawn = page.getComputedStyle(element).webkitTextSecurity ?? 'none';
    if (element.type === 'password' || drawn !== 'none' || passwordFields.has(element)) return true;
    // The address to which a forgotten one is sent is none.
    const names = ['autocomplete', 'name', 'id'].map((name) => element.getAttribute(name) ?? '');
    return element.type !== 'email' && names.some((name) => /(passw(or)?d|pwd)(?!.*mail)/i.test(name));
  }

  // Names of elements
  page.elementRefs ??= { byRef: new Map(), byElement: new WeakMap(), last: 0 };
  const refs = page.elementRefs;
  let hasTakenHundred = false;
  /** An element keeps its name, and no other one gets it. */
  function refOf(element: PageElement): string {
    const known = refs.byElement.get(element);
    if (known) return known;
    if (refs.last % 100 === 0) {
      refs.last = freshHundred * 100;
      hasTakenHundred = true;
    }
    refs.last += 1;
    const ref = `e${refs.last}`;
    refs.byRef.set(ref, element);
    refs.byElement.set(element, ref);
    return ref;
  }
  function resolveRef(ref: string): PageElement | undefined {
    const element = refs.byRef.get(ref);
    return element?.isConnected ? element : undefined;
  }
  function forgetGoneRefs(): void {
    for (const [ref, element] of refs.byRef) {
      if (element.isConnected) continue;
      refs.byRef.delete(ref);
      refs.byElement.delete(element);
    }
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

  /** What an element says, or what a component shows in it. */
  function wordsOf(element: PageElement): string {
    const shown = [...element.querySelectorAll('slot')].flatMap((slot) => [
      ...(slot.assignedNodes?.() ?? []),
    ]);
    return clean(textOf(element)) || clean(shown.map(({ textContent }) => textContent).join(' '));
  }
  /** What a label says beside the field that stands in it. */
  function textOfLabel(label: PageElement): string {
    const fields = [...label.querySelectorAll('select, textarea, [contenteditable]')];
    return clean(fields.reduce((text, field) => text.replace(clean(textOf(field)), ''), wordsOf(label)));
  }
  let labels: Map<PageElement, PageElement[]> | undefined;
  /** A large page would take long to answer this for each of its controls alone. */
  function labelsOf(control: PageElement): PageElement[] {
    if (!labels) {
      labels = new Map();
      for (const label of queryDeep('label'))
        if (label.control) labels.set(label.control, [...(labels.get(label.control) ?? []), label]);
    }
    return labels.get(control) ?? [];
  }
  /** What others say of an element: its labels, and the texts to which it refers. */
  function outerLabelsOf(element: PageElement): string[] {
    const root = element.getRootNode();
    const findById = (id: string) => root.getElementById?.(id) ?? document.getElementById?.(id);
    const naming = (element.getAttribute('aria-labelledby') ?? '')
      .split(/\s+/)
      .map((id) => id && findById(id))
      .flatMap((named) => (named ? [clean(textOf(named))] : []))
      .filter(Boolean);
    const own = [...labelsOf(element)];
    if (own.length === 0 && isEditable(element)) {
      const selector = `label[for="${element.id.replace(/[\\"]/g, (letter) => `\\${letter}`)}"]`;
      if (element.id) own.push(...root.querySelectorAll(selector), ...document.querySelectorAll(selector));
      const around = element.closest('label');
      if (around) own.push(around);
    }
    return [...own.map(textOfLabel), naming.join(' '), ...naming].filter(Boolean);
  }

  const isField = (element: PageElement) => /^(input|select)$/.test(element.localName) || isEditable(element);
  /** What a label says of a field that goes by something else, such as an example of what to write. */
  function fieldLabelOf(element: PageElement): string {
    const label = isField(element) ? (outerLabelsOf(element)[0] ?? '').slice(0, 60) : '';
    return label === labelOf(element) ? '' : label;
  }

  function labelOf(element: PageElement): string {
    const names = ['aria-label', 'aria-placeholder', 'placeholder', 'data-placeholder', 'title'];
    const attribute = names.map((name) => clean(element.getAttribute(name))).find(Boolean);
    const [outerLabel = ''] = attribute ? [] : outerLabelsOf(element);
    // Nobody sees the value of a button.
    const value = isPassword(element) || element.localName === 'button' ? '' : clean(element.value);
    const text = attribute || (isField(element) && outerLabel) || value || wordsOf(element) || outerLabel;
    const picture = element.querySelector('img[alt]')?.getAttribute('alt');
    return (text || (element.control ? labelOf(element.control) : clean(picture))).slice(0, 60);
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

  /** What stands in a field, as its user reads it: nothing of a password, nor in a box to tick. */
  function shownValueOf(element: PageElement): string {
    if (element.options) {
      const chosen = [...element.options].filter(({ selected }) => selected);
      return chosen.map(({ text }) => clean(text)).join(', ');
    }
    if (element.type === 'file') return clean(element.value).replace('C:\\fakepath\\', '');
    if (!isEditable(element) || isPassword(element)) return '';
    const isNative = /^(input|textarea)$/.test(element.localName);
    return isNative ? clean(element.value) : wordsOf(element);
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
    // A label around a control that everybody sees would be there twice.
    const isNeeded = ({ control }: PageElement) => control && !isVisible(control);
    return queryDeep(INTERACTIVE_SELECTOR).filter(
      (element) =>
        !isOverlay(element) &&
        element.getAttribute('contenteditable') !== 'false' &&
        (element.localName !== 'label' || element.hasAttribute('for') || isNeeded(element)) &&
        isVisible(element),
    );
  }
  const findEditableIn = (element: PageElement) =>
    queryDeep(EDITABLE_SELECTOR, element).find((inner) => isEditable(inner) && isVisible(inner));

  function findFocused(): PageElement | undefined {
    let element = document.activeElement;
    for (let step = 0; step < 10 && element?.shadowRoot?.activeElement; step += 1)
      element = element.shadowRoot.activeElement;
    return !element || element === document.body || element === document.documentElement
      ? undefined
      : element;
  }
  /** Where the user would write now. */
  function findFocusedEditable(): PageElement | undefined {
    const element = findFocused();
    return !element || isEditable(element) ? element : findEditableIn(element);
  }

  /** Every text by which a user may know a field, in lower case. */
  function editableLabelsOf(element: PageElement): string[] {
    const attributes = ['aria-placeholder', 'placeholder', 'data-placeholder', 'aria-label', 'title', 'name'];
    const texts = [...attributes.map((name) => element.getAttribute(name)), ...outerLabelsOf(element)];
    return [
      ...new Set([...texts, labelOf(element)].map((text) => clean(text).toLowerCase()).filter(Boolean)),
    ];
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

  /** The first of these elements, each with a name by which the next request can mean it. */
  function listCandidates(elements = findInteractive()): string {
    return elements
      .slice(0, 20)
      .map(
        (element) => `[${refOf(element)}] ${roleOf(element)} "${fieldLabelOf(element) || labelOf(element)}"`,
      )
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

  const centreOf = ({ left, top, width, height }: PageBox) => ({
    x: Math.round(left + width / 2),
    y: Math.round(top + height / 2),
  });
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
    return centreOf(isLine ? largest : element.getBoundingClientRect());
  }

  function findAt(x: number, y: number): PageElement | undefined {
    let found = document.elementFromPoint?.(x, y);
    for (;;) {
      const inner = found?.shadowRoot?.elementFromPoint?.(x, y);
      if (!inner || inner === found) return found ?? undefined;
      found = inner;
    }
  }
  /** The same, for words that a component shows inside itself: there they take part in its buttons. */
  function findHit(x: number, y: number): PageElement | undefined {
    const hit = findAt(x, y);
    const words = [...(hit?.childNodes ?? [])].find(
      ({ nodeType, assignedSlot }) => nodeType === 3 && assignedSlot,
    );
    return words?.assignedSlot ?? hit;
  }
  /** The next one outwards, as the page draws them. */
  const outerOf = (node: PageNode): PageNode | null | undefined =>
    node.assignedSlot ?? node.parentNode ?? node.host;
  function holds(outer: PageElement, inner: PageElement): boolean {
    for (let node: PageNode | null | undefined = inner; node; node = outerOf(node))
      if (node === outer) return true;
    return false;
  }
  /** What a press there sets off: the control of a label, or else the thing to click in which it stands. */
  function findPressed(start: PageElement): PageElement | undefined {
    let pressed: PageElement | undefined;
    for (
      let node: PageNode | null | undefined = start;
      node && node !== document.body;
      node = outerOf(node)
    ) {
      if (node.nodeType !== 1) continue;
      const element = node as PageElement;
      if (element.matches(PRESSABLE)) return element.control ?? element;
      if (page.getComputedStyle(element).cursor === 'pointer') pressed = element;
    }
    return pressed;
  }
  /** The part of the page in which things are laid over one another; never the whole page. */
  function findCard(laid: PageElement): PageElement | undefined {
    let card = laid.offsetParent;
    while (card && !isVisible(card)) card = card.offsetParent;
    return card && card !== document.body && card.getBoundingClientRect().height < page.innerHeight
      ? card
      : undefined;
  }
  /** Whether something lies over the whole element in a card of theirs, as its link does. */
  function isLaidOver(element: PageElement, cover: PageElement): boolean {
    const card = findCard(cover);
    if (!card || !holds(card, element)) return false;
    const { left, top, width, height } = element.getBoundingClientRect();
    const corners = [findHit(left + 2, top + 2), findHit(left + width - 2, top + height - 2)];
    return corners.every((corner) => corner && findPressed(corner) === cover);
  }
  const isList = (field?: PageElement | null) => field?.matches('input[role="combobox"]') === true;
  /** Lists of choices draw their words over or under their own field, in another width. A press on either opens them. */
  function isOfList(words: PageElement, field: PageElement): boolean {
    if (!isList(field) || !wordsOf(words)) return false;
    let list = field.parentElement;
    while (list && !holds(list, words)) list = list.parentElement;
    const heightOf = (element: PageElement) => element.getBoundingClientRect().height;
    return list !== null && Math.max(heightOf(list), heightOf(words)) < 2 * heightOf(field);
  }
  /** The field of the list of choices that shows these words. */
  function findListOf(words: PageElement): PageElement | undefined {
    const field = words.closest(':has(input[role="combobox"])')?.querySelector('input[role="combobox"]');
    return field && isOfList(words, field) ? field : undefined;
  }
  /** Whether a click on what lies there is one on the element. */
  function isReachedBy(element: PageElement, hit: PageElement): boolean {
    const pressed = findPressed(hit);
    // There may be links in a label, and in an entry of a tree further ones.
    if (element.control) return pressed === element.control;
    if (holds(element, hit)) {
      const isOther = pressed && pressed !== element && holds(element, pressed) && element.matches(PRESSABLE);
      return !isOther || labelOf(pressed) === labelOf(element);
    }
    // Parts of a control may let everything through to it.
    if (holds(hit, element) && hit.matches(INTERACTIVE_SELECTOR)) return true;
    if (page.getComputedStyle(element).pointerEvents === 'none' && pressed && holds(pressed, element))
      return true;
    if ((!pressed || holds(pressed, element)) && isOfList(hit, element)) return true;
    const wanted = findPressed(element);
    if (!pressed || pressed === wanted) return pressed !== undefined;
    const isUnseenField = pressed.localName === 'input' && !isVisible(pressed);
    const isTogether = isLaidOver(element, pressed) || isOfList(element, pressed);
    return (!wanted || holds(wanted, pressed) || isUnseenField) && isTogether;
  }
  /** Where the first words in it are drawn. */
  function findWords(node: PageNode): PageBox | undefined {
    if (node.nodeType === 3) {
      const range = document.createRange();
      range.selectNodeContents(node);
      return [...range.getClientRects()].find(({ width, height }) => width >= 4 && height >= 4);
    }
    for (const inner of node.childNodes) {
      const words = findWords(inner);
      if (words) return words;
    }
    return undefined;
  }
  /** Where a click reaches the element. A label and its control are one, whichever of them is in reach. */
  function findPoint(element: PageElement): { x: number; y: number } | undefined {
    const others = [element.control, ...labelsOf(element)].filter((other) => other && hasBox(other));
    // By its label a list of choices only gets the focus.
    const places = isList(element.control) ? [...others, element] : [element, ...others];
    for (const place of places) {
      if (!place) continue;
      const centre = revealCentre(place);
      const words = findWords(place);
      const points = [centre, ...(words ? [centreOf(words)] : [])];
      const reached = points.find(({ x, y }) => {
        const hit = findHit(x, y);
        return hit && isReachedBy(place, hit);
      });
      if (reached) return reached;
    }
    const centre = revealCentre(element);
    const hit = findHit(centre.x, centre.y);
    return hit && !element.control && holds(element, hit) ? centre : undefined;
  }

  /** Code editors take the keys in a field of which one sees nothing. What they draw over it is what one writes into. */
  function findEditorOver(field: PageElement): PageElement | undefined {
    if (field.localName === 'input' || page.getComputedStyle(field).position !== 'absolute') return undefined;
    const { x, y } = revealCentre(field);
    const hit = findHit(x, y);
    if (!hit || (isVisible(field) && isReachedBy(field, hit))) return undefined;
    const editor = findCard(field);
    return editor && holds(editor, hit) ? editor : undefined;
  }

  /** What one writes into after a click on the element: it may have opened a field, inside or over itself. */
  function findWritten(ref: string): PageElement | undefined {
    const element = resolveRef(ref);
    const focused = findFocused();
    if (!element || element.options || isEditable(element)) return element;
    if (!focused || !isEditable(focused) || !isVisible(focused) || findEditorOver(focused)) return element;
    const { x, y } = centreOf(element.getBoundingClientRect());
    const { left, top, width, height } = focused.getBoundingClientRect();
    const isOver = x >= left && y >= top && x <= left + width && y <= top + height;
    return isOver || holds(element, focused) ? focused : element;
  }

  /**
   * Answers where a click reaches the element, or what lies over it. Covers that only pass by get a moment to do so.
   */
  async function aimAt(element: PageElement): Promise<{ x: number; y: number } | { cover: string }> {
    for (let attempt = 0; attempt < 8; attempt += 1) {
      const point = findPoint(element);
      if (point) return point;
      await new Promise<void>((resolve) => page.setTimeout(resolve, 100));
    }
    const { x, y } = revealCentre(element);
    const cover = findAt(x, y);
    return { cover: cover ? labelOf(cover) : '' };
  }

  return {
    page,
    document,
    clean,
    textOf,
    isPassword,
    isHundredTaken: () => hasTakenHundred,
    refOf,
    resolveRef,
    forgetGoneRefs,
    isVisible,
    hasBox,
    labelOf,
    fieldLabelOf,
    isContentEditable,
    isEditable,
    shownValueOf,
    roleOf,
    selectorOf,
    queryDeep,
    isOverlay,
    findInteractive,
    findEditableIn,
    findFocused,
    findFocusedEditable,
    editableLabelsOf,
    findLoginSignals,
    listCandidates,
    getOverlay,
    revealCentre,
    findAt,
    findHit,
    findPressed,
    findListOf,
    findEditorOver,
    findWritten,
    holds,
    findPoint,
    aimAt,
  };
}

export type PageTools = ReturnType<typeof createPageTools>;
