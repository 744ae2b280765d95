import type { PageBox, PageElement, PageGlobals, PageNode, PageRange, PageRoot } from './page_dom';

/**
 * The tools that the host's scripts share: which elements count as visible, interactive or editable, what they are
 * called and how they are found again. Pages run this function from its source text, so it may use nothing from
 * outside itself. Elements get their names from the hundred numbers that it is given, once the page has used up its
 * own.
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
  // Scripts listen to links without an address, too. One with a name marks a place in the text.
  const PRESSABLE = `${CONTROLS}, a:not([name]), li, [onclick]`;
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

  /** Enough to be seen. */
  function isLarge(element: PageElement): boolean {
    const { width, height } = element.getBoundingClientRect();
    return width >= 4 && height >= 4;
  }
  function isVisible(element: PageElement): boolean {
    if (!isLarge(element)) return false;
    const { display, visibility, opacity } = page.getComputedStyle(element);
    return display !== 'none' && visibility !== 'hidden' && Number(opacity || 1) > 0.05;
  }
  function hasBox(element: PageElement): boolean {
    const { width, height } = element.getBoundingClientRect();
    return width > 0 && height > 0;
  }

  /** An element's own words, or those that a component shows in it. */
  function wordsOf(element: PageElement): string {
    const shown = [...element.querySelectorAll('slot')].flatMap((slot) => [
      ...(slot.assignedNodes?.() ?? []),
    ]);
    return clean(textOf(element)) || clean(shown.map(({ textContent }) => textContent).join(' '));
  }
  /** A label's words without those of a field that stands in it. */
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
  /** The names that an element has from others: its labels, and the texts to which it refers. */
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
  /** The label of a field that goes by something else, such as an example of what to write. */
  function fieldLabelOf(element: PageElement): string {
    const label = isField(element) ? (outerLabelsOf(element)[0] ?? '').slice(0, 60) : '';
    return label && label !== labelOf(element) ? label : '';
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

  /** A field's content as its user reads it: nothing of a password, nor in a box to tick. */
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

  /** This one, and the open shadow roots in it. */
  function listRoots(start: PageRoot = document): PageRoot[] {
    const roots = new Set<PageRoot>();
    function walk(root: PageRoot, depth: number): void {
      if (roots.has(root) || depth > MAXIMUM_DEPTH) return;
      roots.add(root);
      const inner = 'matches' in root ? [root as PageElement] : [];
      for (const host of [...root.querySelectorAll('*'), ...inner])
        if (host.shadowRoot && !host.matches(CURSOR_SELECTOR)) walk(host.shadowRoot, depth + 1);
    }
    walk(start, 0);
    return [...roots];
  }
  /** Also looks into open shadow roots, after the matches of the root that holds them. */
  function queryDeep(selector: string, start?: PageRoot): PageElement[] {
    try {
      return [...new Set(listRoots(start).flatMap((root) => [...root.querySelectorAll(selector)]))];
    } catch {
      return []; // No selector that this page can read.
    }
  }
  const isOverlay = (element: PageElement) => element.closest(CURSOR_SELECTOR) !== null;

  function findInteractive(isMeant = (_: PageElement) => true, isThere = isVisible): PageElement[] {
    // A label around a control that everybody sees would be there twice.
    const isNeeded = ({ control }: PageElement) => control && !isVisible(control);
    return queryDeep(INTERACTIVE_SELECTOR).filter(
      (element) =>
        !isOverlay(element) &&
        element.getAttribute('contenteditable') !== 'false' &&
        (element.localName !== 'label' || element.hasAttribute('for') || isNeeded(element)) &&
        isMeant(element) &&
        isThere(element),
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
  /** The field into which the user would write now. */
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

  /** The signs that a page wants the user to sign in; one of each kind at most. */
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
  function isWithin({ x, y }: { x: number; y: number }, element: PageElement): boolean {
    const { left, top, width, height } = element.getBoundingClientRect();
    return x >= left && y >= top && x <= left + width && y <= top + height;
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
  /** The element that a press there sets off: the control of a label, or else the thing to click in which it stands. */
  function findPressed(start: PageNode): PageElement | undefined {
    let pressed: PageElement | undefined;
    for (
      let node: PageNode | null | undefined = start;
      node && node !== document.body;
      node = outerOf(node)
    ) {
      if (node.nodeType !== 1) continue;
      const element = node as PageElement;
      const { localName } = element;
      const isMere = localName === 'label' && !element.control;
      if (!isMere && element.matches(PRESSABLE)) return element.control ?? element;
      // Some components show only by taking the focus that one can press them.
      const isComponent = localName.includes('-') && element.matches('[tabindex]:not(:has(*))');
      if (isComponent || page.getComputedStyle(element).cursor === 'pointer') pressed = element;
    }
    return pressed;
  }
  /** That in which a field or button stands, also as a part of a component. */
  function findForm(element: PageElement): PageElement | undefined {
    for (let node: PageNode | null | undefined = element; node; node = outerOf(node)) {
      const { form, localName } = node as PageElement;
      if (form || localName === 'form') return form ?? (node as PageElement);
    }
    return undefined;
  }
  /** The smallest part of the page in which one sees both, unless that is the whole page. */
  function findCard(first: PageElement, second: PageElement): PageElement | undefined {
    for (
      let node: PageNode | null | undefined = first;
      node && node !== document.body;
      node = outerOf(node)
    ) {
      const card = node as PageElement;
      if (node.nodeType !== 1 || !isLarge(card) || !holds(card, second)) continue;
      return card.getBoundingClientRect().height < page.innerHeight ? card : undefined;
    }
    return undefined;
  }
  const isControl = (element: PageElement) => element.matches(CONTROLS);
  /** Whether two things that lie over one another are one to the user, since there is nothing else to press around them. */
  function isOneThing(words: PageElement, cover: PageElement): boolean {
    const card = findCard(words, cover);
    if (!card) return false;
    const isWith = (one: PageElement, control: PageElement) => holds(control, one) || holds(one, control);
    const [other, ...more] = queryDeep(CONTROLS, card).filter(
      (control) => control.localName !== 'label' && hasBox(control) && !isWith(words, control),
    );
    return !other || (isWith(cover, other) && more.every((control) => holds(other, control)));
  }
  /** The field whose words are drawn over or under it, as lists do with the chosen one. */
  function findFieldOf(words: PageElement): PageElement | undefined {
    let around: PageElement | null = words;
    let field: PageElement | null = null;
    while (around && !field && around.getBoundingClientRect().height < page.innerHeight) {
      field = around.querySelector('input');
      around = around.parentElement;
    }
    if (!field || !isEditable(field) || !isOneThing(words, field)) return undefined;
    // As long as nothing is typed there, it may be only as wide as its cursor.
    const [drawn, box] = [words.getBoundingClientRect(), field.getBoundingClientRect()];
    const isOver = box.left < drawn.left + drawn.width && box.left + box.width > drawn.left;
    return isOver && box.top < drawn.bottom && box.bottom > drawn.top ? field : undefined;
  }
  /** Whether a click on what lies there is one on the element, or on what takes the clicks for it. */
  function isReachedBy(
    element: PageElement,
    hit: PageElement,
    wanted = findPressed(element) ?? element,
  ): boolean {
    const pressed = findPressed(hit);
    if (pressed === wanted) return true;
    // In an entry of a tree there may be further ones.
    if (holds(wanted, hit) && (!pressed || holds(pressed, wanted) || labelOf(pressed) === labelOf(wanted)))
      return true;
    // Parts of a control may let everything through to it.
    if (pressed && holds(pressed, wanted) && page.getComputedStyle(element).pointerEvents === 'none')
      return true;
    if (isControl(wanted) && pressed && isControl(pressed) && isVisible(pressed)) return false;
    // The link of a card lies over its words, and the field of a list over the chosen one.
    const card = findCard(element, hit);
    const heightOf = (one: PageElement) => one.getBoundingClientRect().height;
    return card !== undefined && heightOf(hit) <= heightOf(card) + 4 && isOneThing(wanted, hit);
  }

  /** Whether it stands in something that is laid over the page, as dialogs and open lists are. */
  function isLaid({ parentElement: around }: PageElement): boolean {
    if (!around) return false;
    const { position } = page.getComputedStyle(around);
    const isOverPage = position === 'absolute' && around.offsetParent === document.body;
    return position === 'fixed' || isOverPage || isLaid(around);
  }
  /** Whether one sees something else in its place. */
  function isCovered(element: PageElement): boolean {
    const { x, y } = centreOf(element.getBoundingClientRect());
    const hit = findHit(x, y);
    return hit !== undefined && !holds(hit, element) && !isReachedBy(element, hit);
  }

  /** Without blanks and in lower case, where each letter keeps its place: the Turkish İ would become two. */
  const squeeze = (words: string): string =>
    words.replace(/\s+/g, '').replace(/[^İ]+/g, (part) => part.toLowerCase());
  /** Every place where the words stand, whatever elements they go over; without words, every text. */
  function findWords(words: string, root: PageRoot): PageRange[] {
    const wanted = squeeze(words);
    const walker = document.createTreeWalker(root, 4);
    const texts: { node: PageNode; start: number }[] = [];
    let all = '';
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      const text = squeeze(node.textContent ?? '');
      if (text) texts.push({ node, start: all.length });
      all += text;
    }
    if (!wanted)
      return texts.map(({ node }) => {
        const range = document.createRange();
        range.selectNodeContents(node);
        return range;
      });
    let next = 0;
    /** The text with this letter, and the letter's place in it. */
    function findLetter(place: number): [PageNode, number] {
      while ((texts[next + 1]?.start ?? Number.POSITIVE_INFINITY) <= place) next += 1;
      const { node, start } = texts[next] as (typeof texts)[number];
      const letters = /\S/g;
      for (let left = place - start; left >= 0; left -= 1) letters.exec(node.textContent ?? '');
      return [node, letters.lastIndex];
    }
    const found: PageRange[] = [];
    for (let at = all.indexOf(wanted); at >= 0; at = all.indexOf(wanted, at + wanted.length)) {
      const range = document.createRange();
      const [first, start] = findLetter(at);
      range.setStart(first, start - 1);
      range.setEnd(...findLetter(at + wanted.length - 1));
      found.push(range);
    }
    return found;
  }
  /** The lines of a text that one can see and press. What is said to screen readers alone stands in a box of one pixel. */
  function linesOf(range: PageRange): PageBox[] {
    const around = range.startContainer.parentNode as PageElement;
    if (around.nodeType === 1 && hasBox(around) && !isLarge(around)) return [];
    return [...range.getClientRects()].filter(({ width, height }) => width >= 4 && height >= 4);
  }

  /**
   * The point at which a click reaches the element: at these words, if it has them. A label and its control are one,
   * but by a label beside it a field only gets the focus.
   */
  function findPoint(element: PageElement, words = ''): { x: number; y: number } | undefined {
    const findLine = (place: PageElement) =>
      findWords(words, place)
        .flatMap((range) => linesOf(range).map((line) => ({ line, start: range.startContainer })))
        .at(0);
    const wanted = findPressed(findLine(element)?.start ?? element) ?? element;
    const isField = isEditable(wanted) || wanted.localName === 'select';
    const places = holds(wanted, element) ? [element] : [wanted, element];
    if (!isField) places.push(...labelsOf(wanted));
    for (const place of places) {
      const isAround = holds(wanted, place) || place.closest('label')?.contains(wanted);
      if (!isLarge(place) || (isField && !isAround)) continue;
      const centre = revealCentre(place);
      const line = findLine(place)?.line;
      const points = words && line ? [] : [centre];
      // Of a long name the middle may be cut off, and a word may be moved away from its sign.
      if (line) points.push(centreOf(line), { x: centre.x, y: centreOf(line).y });
      const reached = points.find(({ x, y }) => {
        const hit = findHit(x, y);
        return hit && isReachedBy(place, hit, wanted);
      });
      if (reached) return reached;
    }
    return undefined;
  }

  /** Code editors take the keys in a field of which one sees nothing. What they draw over it is what one writes into. */
  function findEditorOver(field: PageElement): PageElement | undefined {
    if (field.localName === 'input' || page.getComputedStyle(field).position !== 'absolute') return undefined;
    const { x, y } = revealCentre(field);
    const hit = findHit(x, y);
    if (!hit || (isVisible(field) && findPressed(hit) === field)) return undefined;
    const editor = findCard(field, hit);
    return editor && holds(editor, hit) ? editor : undefined;
  }

  /** The field into which one writes after a click on the element, which may have opened it inside or over itself. */
  function findWritten(ref: string): PageElement | undefined {
    const element = resolveRef(ref);
    const focused = findFocused();
    if (!element || element.options || isEditable(element)) return element;
    if (!focused || !isEditable(focused) || !isVisible(focused) || findEditorOver(focused)) return element;
    const isOver = isWithin(centreOf(element.getBoundingClientRect()), focused);
    return isOver || holds(element, focused) ? focused : element;
  }

  /** Lets the page go on, after which it may have other labels. */
  async function pause(): Promise<void> {
    await new Promise<void>((resolve) => page.setTimeout(resolve, 100));
    labels = undefined;
  }
  /**
   * Answers where a click reaches the element, or what lies over it. Covers that only pass by get a moment to do so.
   */
  async function aimAt(
    element: PageElement,
    words?: string,
  ): Promise<{ x: number; y: number } | { cover: string }> {
    for (let attempt = 0; attempt < 8; attempt += 1) {
      const point = findPoint(element, words);
      if (point) return point;
      await pause();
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
    isLarge,
    isVisible,
    hasBox,
    labelsOf,
    labelOf,
    fieldLabelOf,
    isContentEditable,
    isEditable,
    isField,
    shownValueOf,
    roleOf,
    selectorOf,
    listRoots,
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
    centreOf,
    isWithin,
    revealCentre,
    findAt,
    findHit,
    findPressed,
    findForm,
    findCard,
    findFieldOf,
    squeeze,
    findWords,
    linesOf,
    findEditorOver,
    findWritten,
    outerOf,
    holds,
    findPoint,
    isLaid,
    isCovered,
    pause,
    aimAt,
  };
}

export type PageTools = ReturnType<typeof createPageTools>;
