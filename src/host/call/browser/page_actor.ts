import { setTimeout as wait } from 'node:timers/promises';
import type { ViewPoint } from '../../../platform/view_port';
import { browserTexts } from '../../common/texts/browser_texts';
import { type ActionTarget, type Found, findClickTarget } from './page/click_target';
import type { PageElement, PageEvent, PageNode } from './page/page_dom';
import { type ElementNames, runInPage } from './page/page_script';
import type { PageTools } from './page/page_tools';
import type { TabViewAdapter } from './tab_view_adapter';

export interface BrowserClickInput {
  ref?: string;
  text?: string;
  name?: string;
  role?: string;
  selector?: string;
  /** The text has to be the whole label. */
  exact?: boolean;
  x?: number;
  y?: number;
  /** Only points there. */
  hover?: boolean;
  waitForSelector?: string;
  waitMs?: number;
}

export interface BrowserTypeInput {
  ref?: string;
  selector?: string;
  placeholder?: string;
  label?: string;
  role?: string;
  name?: string;
  text: string;
  /** In place of what the field holds; else behind it. */
  clear?: boolean;
  submit?: boolean;
}

export interface BrowserKeySpec {
  key: string;
  /** The sum of 1 for Alt, 2 for Control, 4 for Meta and 8 for Shift. */
  modifiers?: number;
}

const MODIFIER_NAMES = ['alt', 'control', 'meta', 'shift'];
const CLICK_PAUSE_MS = 280;
const LONGEST_WAIT_MS = 10_000;
const SHOWN_TEXT_LENGTH = 18;

const trim = (text = ''): string => text.trim();

/** Uses a tab's page as a user would, and lets the user see where. */
export class PageActor {
  private earlier: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly tab: TabViewAdapter,
    private readonly names: ElementNames,
  ) {}

  async performClick(input: BrowserClickInput): Promise<ActionTarget> {
    const { tab } = this;
    const { waitMs = 0 } = input;
    const waitForSelector = trim(input.waitForSelector);
    const target = await this.inTurn(() => this.click(input));
    if (waitForSelector) await tab.waitForElement(waitForSelector);
    if (waitMs > 0) await wait(Math.min(waitMs, LONGEST_WAIT_MS));
    await tab.waitForIdle(4000);
    return target;
  }

  async performType(input: BrowserTypeInput): Promise<ActionTarget> {
    const target = await this.inTurn(() => this.type(input));
    await this.tab.waitForIdle(2000);
    return target;
  }

  performPress({ key, modifiers = 0 }: BrowserKeySpec): Promise<void> {
    const names = [...MODIFIER_NAMES.filter((_name, bit) => modifiers & (1 << bit)), key];
    const label = `${browserTexts().press} · ${names.join('+')}`;
    return this.inTurn(async () => {
      await this.tab.cursor.update({ action: 'press', label }, true);
      await this.noteShown();
      await this.tab.page.pressKey(key, modifiers);
      if (key === 'Enter') await this.noteSending();
    });
  }

  async performScroll(deltaX: number, deltaY: number): Promise<void> {
    const label = `${browserTexts().scroll} · (${Math.round(deltaX)}, ${Math.round(deltaY)})`;
    await this.tab.cursor.update({ action: 'scroll', label });
    await runInPage(this.tab.page, ({ page }, [x, y]) => page.scrollBy(x, y), [deltaX, deltaY] as const);
  }

  /** Agents send several requests at once, and each needs the page's focus for itself. */
  private inTurn<Answer>(act: () => Promise<Answer>): Promise<Answer> {
    const answer = this.earlier.then(act);
    this.earlier = answer.catch(() => undefined);
    return answer;
  }

  private async click(input: BrowserClickInput): Promise<ActionTarget> {
    const { tab } = this;
    const { x, y, hover = false } = input;
    const locators = {
      ref: trim(input.ref),
      needle: trim(input.text) || trim(input.name),
      role: trim(input.role),
      selector: trim(input.selector),
      exact: input.exact ?? false,
      hover,
    };
    const hasLocator = Boolean(locators.ref || locators.needle || locators.selector);
    const hasPoint = Number.isFinite(x) && Number.isFinite(y);
    if (!hasLocator && !hasPoint)
      throw new Error('[INVALID_ARGUMENT] ref, text, selector or numeric x/y is required');
    const target = hasLocator
      ? await this.locate(findClickTarget, locators, browserTexts().noClickTarget)
      : await this.describePoint({ x: Number(x), y: Number(y) });

    await tab.cursor.update({
      action: 'move',
      x: target.x,
      y: target.y,
      label: `${browserTexts()[hover ? 'hover' : 'move']} · ${target.label}`,
    });
    await this.noteShown();
    await tab.page.movePointer({ x: Math.round(target.x), y: Math.round(target.y) });
    const point = await this.aim(target, locators.needle);
    if (hover) return target;
    await Promise.all([
      tab.cursor.update({ action: 'click', label: `${browserTexts().click} · ${target.label}` }, true),
      // By then one sees what a row shows under the pointer.
      wait(50).then(() => this.noteShown()),
    ]);
    await tab.page.click(point);
    await wait(CLICK_PAUSE_MS);
    await this.noteSending();
    return target;
  }

  /** What comes later may be laid over the page. */
  private async noteShown(): Promise<void> {
    await runInPage(this.tab.page, noteShown, null).catch(() => undefined);
  }

  /** A press may have sent what the page was kept for. */
  private async noteSending(): Promise<void> {
    if (await runInPage(this.tab.page, hasSentAll, null).catch(() => false)) this.tab.page.noteWriting(false);
  }

  private async type({
    text,
    clear = true,
    submit = false,
    ...locators
  }: BrowserTypeInput): Promise<ActionTarget> {
    const { tab } = this;
    const { isPassword, isSelect, ...target } = await this.locate(
      findTypingTarget,
      {
        ref: trim(locators.ref),
        selector: trim(locators.selector),
        placeholder: trim(locators.placeholder),
        label: trim(locators.label),
        role: trim(locators.role),
        name: trim(locators.name),
      },
      browserTexts().noField,
    );
    const { x, y, label } = target;
    await tab.cursor.update({ action: 'move', x, y, label: `${browserTexts().locate} · ${label}` });
    const shown = text.slice(0, SHOWN_TEXT_LENGTH);
    const shownText = isPassword ? '•'.repeat(shown.length) : shown;
    await tab.cursor.update({ action: 'type', label: `${browserTexts().type} · ${shownText}` }, true);
    await this.noteShown();
    // A click would open its list in front of the user.
    if (!isSelect) await tab.page.click(await this.aim(target));
    const writing = { ref: target.ref ?? '', text, clear };
    let outcome = await runInPage(tab.page, writeIntoField, writing);
    if (outcome === 'editor' || outcome === 'part') {
      await tab.page.write(text, clear, outcome === 'part');
      outcome = await runInPage(tab.page, finishWriting, writing);
    }
    if (outcome === 'refused') throw new Error(`[BROWSER_TYPE_FAILED] ${browserTexts().notWritten(label)}`);
    // The words may have led to another page.
    const isKept = await runInPage(tab.page, keepsWords, { ...writing, submit }).catch(() => false);
    tab.page.noteWriting(isKept);
    if (submit) {
      await runInPage(tab.page, submitField, writing);
      await wait(CLICK_PAUSE_MS);
    }
    return target;
  }

  private async locate<Input, Target extends ActionTarget>(
    find: (tools: PageTools, input: Input) => Found<Target> | Promise<Found<Target>>,
    input: Input,
    failure: string,
  ): Promise<Target> {
    const found: Found<Target> = await this.names.runInPage(this.tab.page, find, input);
    if ('target' in found) return found.target;
    if ('rivals' in found)
      throw new Error(`[ELEMENT_NOT_FOUND] ${browserTexts().severalFields(found.needle)}${found.rivals}`);
    if ('disabled' in found)
      throw new Error(`[ELEMENT_NOT_FOUND] ${browserTexts().disabled(found.disabled)}`);
    if ('cover' in found)
      throw new Error(`[ELEMENT_NOT_FOUND] ${browserTexts().covered(found.label, found.cover)}`);
    throw new Error(`[ELEMENT_NOT_FOUND] ${failure}${found.candidates || browserTexts().none}`);
  }

  /** The page may have moved since, or laid something over the target. */
  private async aim({ x, y, ref, label }: ActionTarget, words = ''): Promise<ViewPoint> {
    if (!ref) return { x: Math.round(x), y: Math.round(y) };
    const aimed = await runInPage(this.tab.page, aimAtRef, { ref, words });
    if (aimed && 'x' in aimed) return aimed;
    const reason = browserTexts()[aimed ? 'covered' : 'vanished'](label, aimed?.cover ?? '');
    throw new Error(`[ELEMENT_NOT_FOUND] ${reason}`);
  }

  private async describePoint({ x, y }: ViewPoint): Promise<ActionTarget> {
    const label = await runInPage(this.tab.page, labelAt, { x, y }).catch(() => '');
    return { x, y, label: label || `(${Math.round(x)}, ${Math.round(y)})` };
  }
}

/** Forgets what is closed, so that it counts as new when it opens again. */
function noteShown({ page, document, listRoots }: PageTools): void {
  page.shownSince ??= new WeakMap();
  const { shownSince } = page;
  const now = page.performance.now();
  const right = document.documentElement?.clientWidth ?? 0;
  /** A menu may then be a box of no height, and a drawer stand outside the window. */
  function isClosed(element: PageElement): boolean {
    if (!/absolute|fixed/.test(page.getComputedStyle(element).position)) return false;
    const { left, top, bottom, width, height } = element.getBoundingClientRect();
    const isOutside = left + width <= 0 || left >= right || bottom <= 0 || top >= page.innerHeight;
    return width === 0 || height === 0 || (isOutside && element.offsetParent === null);
  }
  for (const element of listRoots().flatMap((root) => [...root.querySelectorAll('*')])) {
    const isDrawn = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    if (!isDrawn || isClosed(element)) shownSince.delete(element);
    else if (!shownSince.has(element)) shownSince.set(element, now);
  }
}

function aimAtRef({ resolveRef, aimAt }: PageTools, { ref, words }: { ref: string; words: string }) {
  const element = resolveRef(ref);
  return element && aimAt(element, words);
}

function labelAt({ findAt, clean, textOf }: PageTools, { x, y }: ViewPoint): string {
  const element = findAt(x, y);
  if (!element) return '';
  return (clean(textOf(element)) || clean(element.getAttribute('aria-label'))).slice(0, 24);
}

type FieldLocators = Required<Omit<BrowserTypeInput, 'text' | 'clear' | 'submit'>>;

function findTypingTarget(
  tools: PageTools,
  { ref, selector, placeholder, label, role, name }: FieldLocators,
): Found<ActionTarget & { isPassword: boolean; isSelect: boolean }> {
  const { queryDeep, isEditable, isVisible, isOverlay, isContentEditable, clean } = tools;
  const hasRole = (element: PageElement) =>
    !role || tools.roleOf(element).toLowerCase() === role.toLowerCase();
  const FIELDS =
    'input, textarea, [role="textbox"], [role="searchbox"], [role="combobox"], [contenteditable]';
  const findFields = (fields: string) =>
    queryDeep(fields).filter(
      (element) =>
        !isOverlay(element) && element.getAttribute('contenteditable') !== 'false' && isVisible(element),
    );

  function findByRef(): PageElement | undefined {
    const named = tools.resolveRef(ref);
    const element = named?.control ?? named;
    if (!element || isEditable(element)) return element;
    return tools.findEditableIn(element) ?? element;
  }

  const needle = placeholder || label || name;
  const bare = (words: string) => clean(words.toLowerCase()).replace(/^[*\s]+|[*:：\s]+$/g, '');
  /** Those that have the very same words for a name, or else all that contain them. */
  function findNamed(fields: PageElement[], namesOf: (field: PageElement) => string[]): PageElement[] {
    const isSame = (text: string) => bare(text) === bare(needle);
    const known = fields.map((field) => ({ field, names: namesOf(field) }));
    const findKnown = (isMeant: (name: string) => boolean) =>
      known.filter(({ names }) => names.some(isMeant)).map(({ field }) => field);
    const same = findKnown(isSame);
    const shown = same.filter((field) => [tools.labelOf(field), tools.fieldLabelOf(field)].some(isSame));
    return (
      [shown, same].find(({ length }) => length > 0) ??
      findKnown((text) => text.includes(needle.toLowerCase()))
    );
  }

  function findByLabel(): PageElement[] {
    if (!needle && !role) return [];
    const fields = findFields(`${FIELDS}, select`).filter(
      (element) => hasRole(element) && (isEditable(element) || element.localName === 'select'),
    );
    return needle ? findNamed(fields, tools.editableLabelsOf) : fields.slice(0, 1);
  }

  /** Some editors draw their placeholder as an element of its own. */
  function findByDrawnPlaceholder(): PageElement[] {
    if (!placeholder && !label) return [];
    const drawn = queryDeep('[data-slate-placeholder], [data-placeholder], [aria-placeholder]').filter(
      (element) => !isOverlay(element) && isVisible(element),
    );
    const named = findNamed(drawn, (element) => [
      (
        element.getAttribute('data-placeholder') ||
        element.getAttribute('aria-placeholder') ||
        tools.textOf(element)
      ).toLowerCase(),
    ]);
    const EDITORS = '[contenteditable], [role="textbox"], [role="searchbox"], [role="combobox"]';
    const editors = named.map((element) => (isEditable(element) ? element : element.closest(EDITORS)));
    return [...new Set(editors)].filter(
      (editor): editor is PageElement => editor !== null && hasRole(editor),
    );
  }

  /** The field that is meant where none is named: the focused one, the only one, or the only one for long texts. */
  function findObvious(): PageElement | undefined {
    if (ref || selector || placeholder || label || role || name) return undefined;
    const focused = tools.findFocusedEditable();
    if (focused) return focused;
    const fields = findFields(FIELDS).filter(isEditable);
    if (fields.length === 1) return fields[0];
    const rich = fields.filter(
      (element) =>
        element.localName === 'textarea' ||
        isContentEditable(element) ||
        (element.getAttribute('role') === 'textbox' && element.getBoundingClientRect().height >= 40),
    );
    return rich.length === 1 ? rich[0] : undefined;
  }

  const certain =
    findByRef() ?? (selector ? queryDeep(selector).find((match) => isVisible(match)) : undefined);
  const labelled = certain ? [certain] : findByLabel();
  const named = labelled.length > 0 ? labelled : findByDrawnPlaceholder();
  if (named.length > 1) return { rivals: tools.listCandidates(named), needle };
  const field = named[0] ?? findObvious();
  if (!field) return { candidates: tools.listCandidates() };
  const element = tools.findEditorOver(field) ?? field;
  const locators = [ref, selector, placeholder, label, name, role, 'input'];
  const target = {
    ...tools.revealCentre(element),
    label: tools.labelOf(field) || String(locators.find(Boolean)),
    ref: tools.refOf(element),
    isPassword: tools.isPassword(element),
    isSelect: element.localName === 'select',
  };
  return { target };
}

interface Writing {
  ref: string;
  text: string;
  clear: boolean;
}

/** The fate of a text; into an editor, or a part of one, it goes by keys. */
type WritingOutcome = 'written' | 'refused' | 'editor' | 'part';

function writeIntoField(tools: PageTools, { ref, text, clear }: Writing): WritingOutcome {
  const { page, clean } = tools;
  const element = tools.findWritten(ref);
  if (!element) return 'refused';
  // Date pickers read along with the keys, and would go on with the date that they know.
  const announce = (...names: string[]) => {
    for (const name of names) {
      const Event = name.startsWith('key') ? page.KeyboardEvent : page.Event;
      element.dispatchEvent(new Event(name, { bubbles: true, key: text.slice(-1) }));
    }
  };
  const focused = tools.findFocused();
  // A terminal would take it from the field that reads its keys.
  if (!focused || !tools.holds(element, focused)) element.focus();

  if (element.options) {
    const options = [...element.options];
    const wanted = clean(text).toLowerCase();
    const names = [
      ({ value }: { value: string }) => value === text,
      (option: { text: string }) => clean(option.text).toLowerCase() === wanted,
    ];
    const place = names
      .map((isNamed) => options.findIndex((option) => !option.disabled && isNamed(option)))
      .find((found) => found >= 0);
    if (place === undefined) return 'refused';
    element.selectedIndex = place;
    announce('input', 'change');
    return 'written';
  }

  if (tools.isContentEditable(element) || typeof element.value !== 'string') {
    const reader = tools.findFocused();
    // The keys would go nowhere, or into another field.
    if (!reader || !(tools.isEditable(reader) || reader.localName === 'iframe')) return 'refused';
    if (!tools.holds(element, reader) && !tools.holds(reader, element)) return 'refused';
    page.writingEvent = undefined;
    const note = (event: PageEvent) => {
      page.writingEvent = event;
    };
    page.addEventListener('beforeinput', note, { capture: true, once: true });
    return element.parentElement?.isContentEditable ? 'part' : 'editor';
  }
  // Buttons and boxes to tick have a value too.
  if (!tools.isEditable(element)) return 'refused';
  const before = element.value;
  announce('keydown');
  // Beside the page's scripts this reaches the field itself, whatever they have put around its value.
  element.value = clear ? text : before + text;
  announce('input', 'keyup', 'change');
  // Fields for cards, phones and colours write it in their own way.
  const bare = (words: string) => words.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');
  const sample = bare(text).slice(0, 48);
  const hasText = sample ? bare(String(element.value)).includes(sample) : element.value !== '' || text === '';
  if (hasText || tools.isPassword(element)) return 'written';
  // A date or number field takes nothing else, and would stand empty.
  element.value = before;
  announce('input', 'keyup', 'change');
  return 'refused';
}

/** Editors take the keys in their own time, and some only take a paste. */
async function finishWriting(tools: PageTools, { ref, text, clear }: Writing): Promise<WritingOutcome> {
  const { page } = tools;
  const element = tools.findWritten(ref);
  if (!element) return 'refused';
  /** Placeholders are no text of the field, but code editors draw theirs for nobody else than the eye. */
  const collectText = (node: PageNode, unwanted: string): string => {
    if (node.nodeType === 3) return node.textContent ?? '';
    if (node.nodeType === 1 && (node as PageElement).matches(unwanted)) return '';
    return [...node.childNodes].map((inner) => collectText(inner, unwanted)).join('');
  };
  // Between its lines an editor has elements, and it may draw only those in sight, in any order.
  const squeeze = (words: string) => words.replace(/[\s\u200B\uFEFF]+/g, '');
  const wanted = squeeze(text);
  const [longestLine = ''] = text
    .split('\n')
    .map(squeeze)
    .sort((first, second) => second.length - first.length);
  const samples = [wanted.slice(0, 48), wanted.slice(-48), longestLine];
  const PLACEHOLDER = '[data-slate-placeholder]';
  const hasText = () => {
    if (!wanted)
      return !clear || squeeze(collectText(element, `${PLACEHOLDER}, [aria-hidden="true"]`)) === '';
    const held = squeeze(collectText(element, PLACEHOLDER));
    return samples.some((sample) => held.includes(sample));
  };
  async function isThereSoon(): Promise<boolean> {
    for (let attempt = 0; attempt < 10; attempt += 1) {
      if (hasText()) return true;
      await new Promise<void>((resolve) => page.setTimeout(resolve, 50));
    }
    return hasText();
  }

  if (await isThereSoon()) return 'written';
  // Into a frame nobody can look from here, nor at words that are only painted.
  if (!tools.isEditable(element)) return collectText(element, PLACEHOLDER).trim() ? 'refused' : 'written';
  if (!wanted) return 'refused';
  const clipboardData = new page.DataTransfer();
  clipboardData.setData('text/plain', text);
  const paste = { bubbles: true, cancelable: true, clipboardData };
  const isTaken = !element.dispatchEvent(new page.ClipboardEvent('paste', paste));
  if (isTaken && (await isThereSoon())) return 'written';
  // An editor keeps a document of its own, which this wouldn't change.
  if (isTaken || page.writingEvent?.defaultPrevented) return 'refused';
  element.textContent = clear ? text : `${element.textContent ?? ''}${text}`;
  for (const name of ['input', 'change']) element.dispatchEvent(new page.Event(name, { bubbles: true }));
  return 'written';
}

/** Answers whether the page keeps words that are not sent along with these. */
function keepsWords(
  { page, findWritten, findForm }: PageTools,
  { ref, submit }: Writing & { submit: boolean },
): boolean {
  const written = findWritten(ref);
  page.unsentFields ??= new Set();
  const fields = page.unsentFields;
  if (written) fields.add(written);
  if (written) findForm(written)?.addEventListener('submit', () => fields.delete(written));
  for (const field of fields) {
    const isSent = submit && written && (findForm(field) ?? field) === (findForm(written) ?? written);
    if (isSent || !field.isConnected) fields.delete(field);
  }
  return fields.size > 0;
}

/** Answers whether agents have written in the page, and nothing of it is left to be sent. */
const hasSentAll = ({ page }: PageTools) =>
  page.unsentFields !== undefined && ![...page.unsentFields].some(({ isConnected }) => isConnected);

function submitField(tools: PageTools, { ref }: Writing): void {
  const { page } = tools;
  const element = tools.findWritten(ref);
  if (!element) return;
  const enter = { key: 'Enter', code: 'Enter', keyCode: 13, which: 13, bubbles: true, cancelable: true };
  const press = (name: string) => element.dispatchEvent(new page.KeyboardEvent(name, enter));
  // A page that takes the key for itself has sent the text already.
  const goesOn = press('keydown') && press('keypress');
  press('keyup');
  if (goesOn) tools.findForm(element)?.requestSubmit?.();
}
