import type { ViewPoint } from '../../../../platform/view_port';
import type { PageElement, PageNode, PageRange } from './page_dom';
import type { PageTools } from './page_tools';

/** The element on which an operation took place, and the point in it. */
export interface ActionTarget extends ViewPoint {
  label: string;
  ref?: string;
}

/**
 * The outcome of a search in the page: the element's place, why it takes no press, what is there instead, or all that
 * could be meant.
 */
export type Found<Target> =
  | { target: Target }
  | { candidates: string }
  | { label: string; cover: string }
  | { disabled: string }
  | { rivals: string; needle: string };

interface ClickLocators {
  ref: string;
  /** A name, or words that the page shows. */
  needle: string;
  role: string;
  selector: string;
  /** The words have to be the whole name. */
  exact: boolean;
  /** Only points there. */
  hover: boolean;
}

/** Something that bears the name: a control, or the smallest element in which the words stand. */
interface Bearer {
  element: PageElement;
  /** In lower case. */
  name: string;
  /** The place of the words in the element; absent for a control, which may go by others than one sees. */
  range?: PageRange;
}

/** How well a name fits, and how well its bearer does in further respects; of two, the first difference counts. */
type Ranks = [isIdle: boolean, isElsewhere: boolean, layer: number, kind: number, length: number];

/** Which element a name means: all that bears it is one list, and down that list the first one in reach wins. */
export async function findClickTarget(
  tools: PageTools,
  { ref, needle, role, selector, exact, hover }: ClickLocators,
): Promise<Found<ActionTarget>> {
  const { page, document, clean, labelOf, holds, findPressed } = tools;
  const wanted = clean(needle).toLowerCase();

  // Chinese has no blanks between its words.
  const LETTER = '(?:[^\\P{L}\\p{Script=Han}]|\\p{N})';
  const quoted = wanted.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  const inWords = new RegExp(`(?<!${LETTER})${quoted}(?!${LETTER})`, 'u');
  // Signs that stand apart beside a name, such as an arrow, are no part of it.
  const SIGNS = '[^\\p{L}\\p{N}]+';
  const whole = new RegExp(`^(${SIGNS} )?${quoted}( ${SIGNS})?$`, 'u');
  const isWhole = (name: string) => !wanted || whole.test(name);
  const FITS = [
    isWhole,
    (name: string) => !exact && inWords.test(name),
    (name: string) => !exact && name.includes(wanted),
  ];

  /** The text with the words in it, and the rest of a word that goes on in the next one. */
  function readText({ startContainer, endContainer }: PageRange, element: PageElement): string {
    if (startContainer !== endContainer) return tools.textOf(element);
    const isInline = (node: PageNode) =>
      node.nodeType !== 1 || page.getComputedStyle(node as PageElement).display === 'inline';
    const readOn = (side: 'previousSibling' | 'nextSibling', letters: RegExp): string => {
      let node: PageNode = startContainer;
      while (!node[side] && node.parentNode?.nodeType === 1 && isInline(node.parentNode))
        node = node.parentNode;
      const next = node[side];
      return (next && isInline(next) && letters.exec(next.textContent ?? '')?.[0]) || '';
    };
    return `${readOn('previousSibling', /\p{L}+$/u)}${startContainer.textContent}${readOn('nextSibling', /^\p{L}+/u)}`;
  }
  function listTexts(): Bearer[] {
    if (!wanted || role) return [];
    const ranges = tools.listRoots().flatMap((root) => tools.findWords(needle, root));
    return ranges.flatMap((range) => {
      const { startContainer, endContainer, commonAncestorContainer } = range;
      const node = startContainer === endContainer ? startContainer.parentNode : commonAncestorContainer;
      if (node?.nodeType !== 1) return [];
      const element = node as PageElement;
      return { element, range, name: clean(readText(range, element)).toLowerCase() };
    });
  }

  function listControls(): Bearer[] {
    const ATTRIBUTES = ['aria-label', 'aria-placeholder', 'placeholder', 'data-placeholder', 'title', 'alt'];
    const bare = tools.squeeze(needle);
    /** Saves reading the names of all controls of a large page. */
    function mayBear(control: PageElement): boolean {
      if (role && tools.roleOf(control).toLowerCase() !== role.toLowerCase()) return false;
      if (control.localName === 'label') return control.control !== null;
      const isNative = /^(input|textarea)$/.test(control.localName) || !tools.isEditable(control);
      const isPlain = isNative && !control.shadowRoot && control.getRootNode() === document;
      if (!wanted || !isPlain || control.hasAttribute('aria-labelledby')) return true;
      const naming = [control, ...tools.labelsOf(control), ...control.querySelectorAll('img')];
      const names = naming.flatMap((one) => [
        one.textContent,
        ...ATTRIBUTES.map((name) => one.getAttribute(name)),
      ]);
      return tools.squeeze([...names, control.value].join(' ')).includes(bare);
    }
    // The element that takes the presses may be transparent, over what one sees of it.
    const controls = tools.findInteractive(mayBear, role ? tools.isLarge : tools.isVisible);
    return controls.flatMap((element) => {
      const named = element.control ? [element, element.control] : [element];
      const names = named.flatMap((one) => {
        const value = tools.shownValueOf(one);
        // Of what stands in a field, a piece is no name for it.
        const isNamedByValue = wanted && value.toLowerCase() === wanted;
        return [labelOf(one), tools.fieldLabelOf(one), isNamedByValue ? value : ''];
      });
      return names
        .filter((name, index) => name || index === 0)
        .map((name) => ({ element, name: name.toLowerCase() }));
    });
  }

  /** The element that a press sets off; nothing for mere text. */
  function findWanted({ element, range }: Bearer): PageElement | undefined {
    if (!range) return element.control ?? element;
    return findPressed(range.startContainer) ?? tools.findFieldOf(element);
  }
  /** Not so in a menu that is only transparent while it is closed. */
  function isSeen({ element, range }: Bearer): boolean {
    if (range && (tools.isOverlay(element) || tools.linesOf(range).length === 0)) return false;
    const drawn = range ? element : element.parentElement;
    return drawn?.checkVisibility({ opacityProperty: true, visibilityProperty: true }) !== false;
  }

  /** Only for presses: a disabled element can still be pointed at, as to read why it is. */
  const isDisabled = (pressed: PageElement) => !hover && pressed.matches(':disabled, [aria-disabled="true"]');
  const focused = tools.findFocused();
  const form = focused && tools.findForm(focused);
  /** Later than all others for what has come since the last action. */
  const sinceOf = (element: PageElement) => page.shownSince?.get(element) ?? Number.POSITIVE_INFINITY;
  /** That on which it is placed. Many pages keep an unseen part for all that they lay over themselves. */
  function findGround({ offsetParent }: PageElement): PageElement | null {
    if (!offsetParent || offsetParent === document.body) return document.body;
    const isSeen = page.getComputedStyle(offsetParent).pointerEvents !== 'none' && tools.hasBox(offsetParent);
    return isSeen ? offsetParent : findGround(offsetParent);
  }
  const isPlaced = (element: PageElement) => /absolute|fixed/.test(page.getComputedStyle(element).position);
  const placed = new Map<string, PageElement[]>();
  /** All of these in view that are placed. */
  function listPlaced(localName: string): PageElement[] {
    const options = { opacityProperty: true, visibilityProperty: true };
    const isInView = (element: PageElement) =>
      isPlaced(element) && tools.hasBox(element) && element.checkVisibility(options);
    const found = placed.get(localName) ?? tools.queryDeep(localName).filter(isInView);
    placed.set(localName, found);
    return found;
  }
  const kindOf = (one: PageElement) =>
    [one.localName, page.getComputedStyle(one).position, String(one.className).split(' ')[0]].join();
  /** As rows of long lists are, pictures that take turns, and buttons that come onto all of them. */
  function isAmongOthers(part: PageElement): boolean {
    const first = part.parentElement?.firstElementChild;
    const other = first === part ? part.nextElementSibling : first;
    if (other && kindOf(other) === kindOf(part)) return true;
    const buildOf = (one: PageElement) => [one.className, [...one.querySelectorAll('*')].length].join();
    return listPlaced(part.localName).some(
      (one) => buildOf(one) === buildOf(part) && !holds(one, part) && !holds(part, one),
    );
  }
  /** Whether a row shows it inside itself under the pointer. */
  function isOfRow(part: PageElement): boolean {
    const around = part.closest(':hover');
    const row = around && tools.findCard(part, around);
    return Boolean(row && tools.isWithin(tools.centreOf(part.getBoundingClientRect()), row));
  }
  /** The same where it hangs on the page's body. What the pointer opens otherwise, as a menu, isn't beside it in the row. */
  function isOverRow(part: PageElement): boolean {
    const box = part.getBoundingClientRect();
    const pointed = tools.queryDeep(':hover');
    const at = pointed.at(-1)?.getBoundingClientRect();
    const isRow = (one: PageElement) =>
      [one.previousElementSibling, one.nextElementSibling].some(
        (next) => next && kindOf(next) === kindOf(one),
      );
    return (
      at !== undefined &&
      at.top < box.bottom &&
      at.bottom > box.top &&
      pointed.some((one) => isRow(one) && tools.isWithin(tools.centreOf(box), one))
    );
  }
  const written = focused && tools.isEditable(focused) ? focused : undefined;
  /** One who writes in a window, such as that of a chat, means its buttons, and not those of another one. */
  const isWrittenIn = (part: PageElement) => written && holds(part, written);
  /** Later than any time in the page, and yet before what has come since the last action, as a list of the field does. */
  const WRITTEN = 1e15;
  /** Whether it is placed over something that was in view before it. */
  function isLaidOver(part: PageElement): boolean {
    if (!isPlaced(part)) return false;
    if (isWrittenIn(part)) return tools.hasBox(part);
    const ground = findGround(part);
    if (!ground || sinceOf(ground) >= sinceOf(part) || !tools.hasBox(part)) return false;
    const isLeft = page.shownSince?.has(part) && !part.matches(':hover');
    if (isLeft && written && tools.findEditableIn(part)) return false;
    if (isLeft && !written && (isOfRow(part) || isOverRow(part))) return false;
    return ground === document.body || !isAmongOthers(part);
  }
  const layers = new Map<PageNode, number>();
  /** Since when there is what lies over the page here; 0 for the page itself. */
  function findLayer(node: PageNode): number {
    const outer = tools.outerOf(node);
    let layer = layers.get(node) ?? (outer ? findLayer(outer) : 0);
    const part = node as PageElement;
    if (!layers.has(node) && node.nodeType === 1 && isLaidOver(part))
      layer = Math.max(layer + 1, isWrittenIn(part) ? WRITTEN : sinceOf(part));
    layers.set(node, layer);
    return layer;
  }
  const [BUTTON, OTHER, FIELD] = [0, 1, 2];
  function rank({ element, name }: Bearer, pressed?: PageElement): Ranks {
    const isSending =
      form && pressed?.matches('button:not([type]), [type="submit"]') && tools.findForm(pressed) === form;
    const isWritten = pressed && (tools.isEditable(pressed) || pressed.localName === 'select');
    const isButton = pressed?.matches('button, [role="button"], input');
    return [
      !pressed || isDisabled(pressed),
      !isSending,
      -findLayer(element.control ?? element),
      isWritten ? FIELD : isButton ? BUTTON : OTHER,
      name.length,
    ];
  }

  function answer(element: PageElement, point = tools.findPoint(element)): Found<ActionTarget> {
    const label = labelOf(element) || ref || selector || 'element';
    if (isDisabled(findPressed(element) ?? element)) return { disabled: label };
    return { target: { ...(point ?? tools.revealCentre(element)), label, ref: tools.refOf(element) } };
  }
  /** The element that lies over this one, unless this one is cut off or outside the page. */
  function findCover(element: PageElement): PageElement | undefined {
    const centre = tools.revealCentre(element);
    for (let around = element.parentElement; around; around = around.parentElement)
      if (!tools.isWithin(centre, around) && page.getComputedStyle(around).overflow !== 'visible')
        return undefined;
    return tools.findAt(centre.x, centre.y);
  }
  /** Mere text takes a press only under what is laid over it, and in the rows of a table by all of its words. */
  function isForPress({ element, name }: Bearer, { x, y }: ViewPoint): boolean {
    const hit = tools.findHit(x, y);
    const isInRow = isWhole(name) && element.closest('tr, [role="row"]') !== null;
    return hover || isInRow || (hit && findPressed(hit)) !== undefined;
  }

  function findFirst(bearers: Bearer[]): Found<ActionTarget> | undefined {
    const known = new Set<PageElement>();
    const ranked = bearers.flatMap((bearer) => {
      const pressed = findWanted(bearer);
      // The words in a button are no other than the button.
      if ((bearer.range && pressed && known.has(pressed)) || !isSeen(bearer)) return [];
      if (pressed === bearer.element) known.add(pressed);
      return { bearer, pressed, ranks: rank(bearer, pressed) };
    });
    ranked.sort(({ ranks: first }, { ranks: second }) => {
      const place = first.findIndex((value, at) => value !== second[at]);
      return Number(first[place] ?? 0) - Number(second[place] ?? 0);
    });
    let covered: { ranks: Ranks; found: Found<ActionTarget> } | undefined;
    for (const { bearer, pressed, ranks } of ranked) {
      const { element } = bearer;
      // A covered element gives way to nothing that fits less well.
      const isLess =
        covered && (ranks[0] > covered.ranks[0] || (ranks[3] === FIELD && covered.ranks[3] !== FIELD));
      if (isLess) break;
      const point = tools.findPoint(element, needle);
      if (point && (pressed || isForPress(bearer, point))) return answer(element, point);
      const cover = !point && !covered && pressed && findCover(element);
      // Some of them let every press through to what is behind.
      if (cover && isDisabled(pressed)) return answer(element);
      if (cover) covered = { ranks, found: { label: labelOf(element), cover: labelOf(cover) } };
    }
    return covered?.found;
  }
  function search(): Found<ActionTarget> | undefined {
    let bearers = [...listControls(), ...listTexts()];
    for (const isFit of FITS) {
      const found = findFirst(bearers.filter(({ name }) => isFit(name)));
      if (found) return found;
      bearers = bearers.filter(({ name }) => !isFit(name));
    }
    return undefined;
  }

  const known = tools.resolveRef(ref);
  let found: Found<ActionTarget> | undefined;
  // The page may be about to open its list or dialog, or to let the button be pressed.
  const end = page.performance.now() + 500;
  while (known || wanted || role) {
    found = known ? answer(known) : search();
    if ((found && 'target' in found) || page.performance.now() > end) break;
    await tools.pause();
  }
  if (found && (known || 'target' in found)) return found;
  const selected = selector ? tools.queryDeep(selector).find((match) => tools.isVisible(match)) : undefined;
  if (selected) return answer(selected);
  return found ?? { candidates: tools.listCandidates() };
}
