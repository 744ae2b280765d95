import { setTimeout as wait } from 'node:timers/promises';
import type { ViewPoint } from '../../../platform/view_port';
import { browserTexts } from '../../common/texts/browser_texts';
import type { PageElement, PageEvent, PageNode } from './page/page_dom';
import { runInPage } from './page/page_script';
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

/** Where an operation took place. */
interface ActionTarget extends ViewPoint {
  label: string;
  ref?: string;
}

const MODIFIER_NAMES = ['alt', 'control', 'meta', 'shift'];
const CLICK_PAUSE_MS = 280;
const LONGEST_WAIT_MS = 10_000;
const SHOWN_TEXT_LENGTH = 18;

const trim = (text = ''): string => text.trim();

/** What a search in the page answers: the element's place, or what there is instead. */
type Found<Target> = { target: Target } | { candidates: string };

/** Uses a tab's page as a user would, and lets the user see where. */
export class PageActor {
  constructor(private readonly tab: TabViewAdapter) {}

  async performClick(input: BrowserClickInput): Promise<ActionTarget> {
    const { tab } = this;
    const { x, y, hover = false, waitMs = 0 } = input;
    const waitForSelector = trim(input.waitForSelector);
    const locators = {
      ref: trim(input.ref),
      needle: trim(input.text) || trim(input.name),
      role: trim(input.role),
      selector: trim(input.selector),
      exact: input.exact ?? false,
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
    await tab.view.movePointer({ x: Math.round(target.x), y: Math.round(target.y) });
    const point = await this.aim(target);
    if (!hover) {
      await tab.cursor.update({ action: 'click', label: `${browserTexts().click} · ${target.label}` }, true);
      await tab.view.click(point);
      await wait(CLICK_PAUSE_MS);
    }
    if (waitForSelector) await tab.waitForElement(waitForSelector);
    if (waitMs > 0) await wait(Math.min(waitMs, LONGEST_WAIT_MS));
    await tab.waitForIdle(4000);
    return target;
  }

  async performType({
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
    // A click would open its list in front of the user.
    if (!isSelect) await tab.view.click(await this.aim(target));
    const writing = { ref: target.ref ?? '', text, clear };
    let outcome = await runInPage(tab.view, writeIntoField, writing);
    if (outcome === 'editor') {
      await tab.view.write(text, clear);
      outcome = await runInPage(tab.view, finishWriting, writing);
    }
    if (outcome === 'refused') throw new Error(`[BROWSER_TYPE_FAILED] ${browserTexts().notWritten(label)}`);
    if (submit) {
      await runInPage(tab.view, submitField, writing);
      await wait(CLICK_PAUSE_MS);
    }
    await tab.waitForIdle(2000);
    return target;
  }

  async performPress({ key, modifiers = 0 }: BrowserKeySpec): Promise<void> {
    const names = [...MODIFIER_NAMES.filter((_name, bit) => modifiers & (1 << bit)), key];
    await this.tab.cursor.update(
      { action: 'press', label: `${browserTexts().press} · ${names.join('+')}` },
      true,
    );
    await this.tab.view.pressKey(key, modifiers);
  }

  async performScroll(deltaX: number, deltaY: number): Promise<void> {
    const label = `${browserTexts().scroll} · (${Math.round(deltaX)}, ${Math.round(deltaY)})`;
    await this.tab.cursor.update({ action: 'scroll', label });
    await runInPage(this.tab.view, ({ page }, [x, y]) => page.scrollBy(x, y), [deltaX, deltaY] as const);
  }

  private async locate<Input, Target extends ActionTarget>(
    find: (tools: PageTools, input: Input) => Found<Target>,
    input: Input,
    failure: string,
  ): Promise<Target> {
    const found: Found<Target> = await runInPage(this.tab.view, find, input);
    if ('target' in found) return found.target;
    throw new Error(`[ELEMENT_NOT_FOUND] ${failure}${found.candidates || browserTexts().none}`);
  }

  /** The page may have moved since, or laid something over the target. */
  private async aim({ x, y, ref, label }: ActionTarget): Promise<ViewPoint> {
    if (!ref) return { x: Math.round(x), y: Math.round(y) };
    const aimed = await runInPage(this.tab.view, aimAtRef, ref);
    if (aimed && 'x' in aimed) return aimed;
    const reason = browserTexts()[aimed ? 'covered' : 'vanished'](label, aimed?.cover ?? '');
    throw new Error(`[ELEMENT_NOT_FOUND] ${reason}`);
  }

  private async describePoint({ x, y }: ViewPoint): Promise<ActionTarget> {
    const label = await runInPage(this.tab.view, labelAt, { x, y }).catch(() => '');
    return { x, y, label: label || `(${Math.round(x)}, ${Math.round(y)})` };
  }
}

function aimAtRef({ resolveRef, aimAt }: PageTools, ref: string) {
  const element = resolveRef(ref);
  return element && aimAt(element);
}

function labelAt({ findAt, clean, textOf }: PageTools, { x, y }: ViewPoint): string {
  const element = findAt(x, y);
  if (!element) return '';
  return (clean(textOf(element)) || clean(element.getAttribute('aria-label'))).slice(0, 24);
}

interface ClickLocators {
  ref: string;
  /** A label, or a text on something that can be clicked. */
  needle: string;
  role: string;
  selector: string;
  exact: boolean;
}

function findClickTarget(tools: PageTools, locators: ClickLocators): Found<ActionTarget> {
  const { ref, role, selector, exact } = locators;
  const { labelOf, clean, textOf, queryDeep } = tools;
  const needle = locators.needle.toLowerCase();
  const matches = (text: string) => (exact ? text === needle : text.includes(needle));
  const isBetter = (first: string, second: string) =>
    Number(second === needle) - Number(first === needle) || first.length - second.length;

  function findByLabel(): PageElement | undefined {
    if (!needle && !role) return undefined;
    return tools
      .findInteractive()
      .filter((element) => !role || tools.roleOf(element).toLowerCase() === role.toLowerCase())
      .map((element) => ({ element, label: labelOf(element).toLowerCase() }))
      .filter(({ label }) => !needle || matches(label))
      .sort((first, second) => isBetter(first.label, second.label))[0]?.element;
  }

  const CLICKABLE = 'a, button, li, [role="tab"], [role="option"], [role="menuitem"], [role="button"]';
  function findByText(): PageElement | undefined {
    if (!needle || role) return undefined;
    return queryDeep('button, a, li, [role], label, span, div, p, h1, h2, h3, h4')
      .map((element) => ({ element, text: clean(textOf(element)).toLowerCase() }))
      .filter(
        ({ element, text }) =>
          matches(text) &&
          !tools.isOverlay(element) &&
          tools.isVisible(element) &&
          (tools.page.getComputedStyle(element).cursor === 'pointer' ||
            element.hasAttribute('onclick') ||
            element.closest(CLICKABLE) !== null),
      )
      .sort(
        (first, second) =>
          isBetter(first.text, second.text) ||
          Number(first.element.contains(second.element)) - Number(second.element.contains(first.element)),
      )[0]?.element;
  }

  const element =
    tools.resolveRef(ref) ??
    findByLabel() ??
    findByText() ??
    (selector ? queryDeep(selector).find((match) => tools.isVisible(match)) : undefined);
  if (!element) return { candidates: tools.listCandidates() };
  const target = {
    ...tools.revealCentre(element),
    label: labelOf(element) || ref || selector || 'element',
    ref: tools.getRef(element) || tools.bindRef(element, 'e-click'),
  };
  return { target };
}

type FieldLocators = Required<Omit<BrowserTypeInput, 'text' | 'clear' | 'submit'>>;

function findTypingTarget(
  tools: PageTools,
  { ref, selector, placeholder, label, role, name }: FieldLocators,
): Found<ActionTarget & { isPassword: boolean; isSelect: boolean }> {
  const { queryDeep, isEditable, isVisible, isOverlay, isContentEditable } = tools;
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
    const element = tools.resolveRef(ref);
    if (!element || isEditable(element)) return element;
    return tools.findEditableIn(element) ?? element;
  }

  function findByLabel(): PageElement | undefined {
    const needle = (placeholder || label || name).toLowerCase();
    if (!needle && !role) return undefined;
    return findFields(`${FIELDS}, select`).find(
      (element) =>
        hasRole(element) &&
        (!needle || tools.editableLabelsOf(element).some((text) => text.includes(needle))),
    );
  }

  /** Some editors draw their placeholder as an element of its own. */
  function findByDrawnPlaceholder(): PageElement | undefined {
    const needle = (placeholder || label).toLowerCase();
    if (!needle) return undefined;
    const drawn = queryDeep('[data-slate-placeholder], [data-placeholder], [aria-placeholder]').find(
      (element) => {
        const text =
          element.getAttribute('data-placeholder') ||
          element.getAttribute('aria-placeholder') ||
          tools.textOf(element);
        return !isOverlay(element) && isVisible(element) && text.toLowerCase().includes(needle);
      },
    );
    if (!drawn || isEditable(drawn)) return drawn;
    const around = drawn.closest(
      '[contenteditable], [role="textbox"], [role="searchbox"], [role="combobox"]',
    );
    return around && hasRole(around) ? around : undefined;
  }

  /** Where else the user could mean: the focused field, the only one, or the only one for long texts. */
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

  const element =
    findByRef() ??
    (selector ? queryDeep(selector).find((match) => isVisible(match)) : undefined) ??
    findByLabel() ??
    findByDrawnPlaceholder() ??
    findObvious();
  if (!element) return { candidates: tools.listCandidates() };
  const locators = [ref, selector, placeholder, label, name, role, 'input'];
  const target = {
    ...tools.revealCentre(element),
    label: tools.labelOf(element) || String(locators.find(Boolean)),
    ref: tools.getRef(element) || tools.bindRef(element, 'e-focus'),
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

/** What has become of a text; into an editor it goes by keys. */
type WritingOutcome = 'written' | 'refused' | 'editor';

function writeIntoField(tools: PageTools, { ref, text, clear }: Writing): WritingOutcome {
  const { page, clean } = tools;
  const element = tools.resolveRef(ref);
  if (!element) return 'refused';
  const announce = () => {
    for (const name of ['input', 'change']) element.dispatchEvent(new page.Event(name, { bubbles: true }));
  };
  element.focus();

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
    announce();
    return 'written';
  }

  if (tools.isContentEditable(element) || typeof element.value !== 'string') {
    page.writingEvent = undefined;
    const note = (event: PageEvent) => {
      page.writingEvent = event;
    };
    page.addEventListener('beforeinput', note, { capture: true, once: true });
    return 'editor';
  }
  const before = element.value;
  // Beside the page's scripts this reaches the field itself, whatever they have put around its value.
  element.value = clear ? text : before + text;
  announce();
  // Fields for cards, phones and colours write it in their own way.
  const bare = (words: string) => words.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');
  const sample = bare(text).slice(0, 48);
  const hasText = sample ? bare(String(element.value)).includes(sample) : element.value !== '' || text === '';
  if (hasText || tools.isPassword(element)) return 'written';
  // A date or number field takes nothing else, and would stand empty.
  element.value = before;
  announce();
  return 'refused';
}

/** Editors take the keys in their own time, and some only take a paste. */
async function finishWriting(tools: PageTools, { ref, text, clear }: Writing): Promise<WritingOutcome> {
  const { page } = tools;
  const element = tools.resolveRef(ref);
  if (!element) return 'refused';
  function collectText(node: PageNode): string {
    if (node.nodeType === 3) return node.textContent ?? '';
    const inner = node as PageElement;
    if (node.nodeType === 1 && inner.matches('[data-slate-placeholder], [aria-hidden="true"]')) return '';
    return [...node.childNodes].map(collectText).join('');
  }
  // Between its lines an editor has elements, and it may draw only those in sight.
  const squeeze = (words: string) => words.replace(/[\s\u200B\uFEFF]+/g, '');
  const wanted = squeeze(text);
  const hasText = () => {
    const held = squeeze(collectText(element));
    if (!wanted) return !clear || held === '';
    return held.includes(wanted.slice(0, 48)) || held.includes(wanted.slice(-48));
  };
  async function isThereSoon(): Promise<boolean> {
    for (let attempt = 0; attempt < 10; attempt += 1) {
      if (hasText()) return true;
      await new Promise<void>((resolve) => page.setTimeout(resolve, 50));
    }
    return hasText();
  }

  if (await isThereSoon()) return 'written';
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

function submitField(tools: PageTools, { ref }: Writing): void {
  const { page } = tools;
  const element = tools.resolveRef(ref);
  if (!element) return;
  const enter = { key: 'Enter', code: 'Enter', keyCode: 13, which: 13, bubbles: true, cancelable: true };
  const press = (name: string) => element.dispatchEvent(new page.KeyboardEvent(name, enter));
  // A page that takes the key for itself has sent the text already.
  const goesOn = press('keydown') && press('keypress');
  press('keyup');
  if (goesOn) element.form?.requestSubmit();
}
