import type { ViewPoint } from '../../../../platform/view_port';
import type { PageElement, PageNode, PageRange } from './page_dom';
import type { PageTools } from './page_tools';

/** Where an operation took place. */
export interface ActionTarget extends ViewPoint {
  label: string;
  ref?: string;
}

/** What a search in the page answers: the element's place, what lies over it or is there instead, or all that could be meant. */
export type Found<Target> =
  | { target: Target }
  | { candidates: string }
  | { label: string; cover: string }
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
  name: string;
  /** What a press there sets off; nothing for mere text. */
  pressed?: PageElement;
  isText: boolean;
}

export async function findClickTarget(
  tools: PageTools,
  { ref, needle, role, selector, exact, hover }: ClickLocators,
): Promise<Found<ActionTarget>> {
  const { page, document, clean, labelOf, holds } = tools;
  const wanted = clean(needle).toLowerCase();
  const LETTER = '(?:[^\\P{L}\\p{Script=Han}]|\\p{N})';
  const inWords = new RegExp(
    `(?<!${LETTER})${wanted.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&')}(?!${LETTER})`,
    'u',
  );
  const [WHOLE, WORDS, PIECE, NOTHING] = [0, 1, 2, 3];
  function fitOf(name: string): number {
    if (!wanted || name === wanted) return WHOLE;
    if (exact || !name.includes(wanted)) return NOTHING;
    return inWords.test(name) ? WORDS : PIECE;
  }

  /** The text with the words in it, and the rest of a word that goes on in the next one. */
  function readText({ startContainer, endContainer }: PageRange, element: PageElement): string {
    if (startContainer !== endContainer) return tools.textOf(element);
    const isInline = (node: PageNode) =>
      node.nodeType !== 1 || page.getComputedStyle(node as PageElement).display === 'inline';
    const readOn = (side: 'previousSibling' | 'nextSibling'): string => {
      let node: PageNode = startContainer;
      while (!node[side] && node.parentNode?.nodeType === 1 && isInline(node.parentNode))
        node = node.parentNode;
      const next = node[side];
      const text = next && isInline(next) ? (next.textContent ?? '') : '';
      return (side === 'nextSibling' ? /^\p{L}+/u : /\p{L}+$/u).exec(text)?.[0] ?? '';
    };
    const text = startContainer.textContent ?? '';
    return `${readOn('previousSibling')}${text}${readOn('nextSibling')}`;
  }

  function listTexts(): Bearer[] {
    if (!wanted || role) return [];
    return tools.listRoots().flatMap((root) =>
      tools.findWords(wanted, root).flatMap((range) => {
        const { startContainer, endContainer, commonAncestorContainer } = range;
        const element = (
          startContainer === endContainer ? startContainer.parentNode : commonAncestorContainer
        ) as PageElement;
        if (element.nodeType !== 1 || tools.isOverlay(element) || tools.linesOf(range).length === 0)
          return [];
        if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return [];
        const name = clean(readText(range, element)).toLowerCase();
        return [{ element, name, pressed: tools.findPressed(startContainer), isText: true }];
      }),
    );
  }

  function listControls(): Bearer[] {
    const ATTRIBUTES = ['aria-label', 'aria-placeholder', 'placeholder', 'data-placeholder', 'title'];
    const squeezed = wanted.replace(/\s+/g, '');
    /** Saves reading the names of all controls of a large page. */
    const mayBear = (control: PageElement) => {
      if (!wanted || tools.isField(control) || control.getRootNode() !== document) return true;
      if (control.localName === 'label' || control.hasAttribute('aria-labelledby')) return true;
      const text = (control.textContent ?? '').trim();
      const written = [text, ...ATTRIBUTES.map((name) => control.getAttribute(name) ?? '')].join(' ');
      return !text || written.replace(/\s+/g, '').toLowerCase().includes(squeezed);
    };
    return (
      tools
        .findInteractive(
          (control) =>
            (!role || tools.roleOf(control).toLowerCase() === role.toLowerCase()) && mayBear(control),
          // What takes the presses may be transparent, over what one sees of it.
          role ? tools.isLarge : tools.isVisible,
        )
        .flatMap((element) =>
          [element, element.control].flatMap((named) =>
            named
              ? [labelOf(named), tools.fieldLabelOf(named), tools.shownValueOf(named)].map((name, index) => ({
                  element,
                  name: name.toLowerCase(),
                  pressed: element.control ?? element,
                  isText: false,
                  index,
                }))
              : [],
          ),
        )
        // Of what stands in a field, a piece is no name for it.
        .filter(({ name, index }) => index === 0 || (index === 1 ? name : name === wanted && name))
    );
  }

  const focused = tools.findFocused();
  const form = focused && tools.findForm(focused);
  const BUTTON = 'button, [role="button"], input';
  /** What lies over other parts of the page, as an open list does. */
  function isOnTop(element: PageElement): boolean {
    const { left, top, width, height } = element.getBoundingClientRect();
    const stack = document.elementsFromPoint(left + width / 2, top + height / 2);
    const place = stack.findIndex((laid) => holds(laid, element));
    return (
      place >= 0 &&
      stack.slice(place).some((under) => !holds(under, element) && !tools.isOneThing(element, under))
    );
  }
  function isLaid(element: PageElement): boolean {
    const around = element.parentElement;
    if (!around) return false;
    const { position } = page.getComputedStyle(around);
    return (
      position === 'fixed' ||
      (position === 'absolute' && around.offsetParent === document.body) ||
      isLaid(around)
    );
  }
  function rank({ element, name, pressed }: Bearer, index: number): number[] {
    const isReady = pressed && !pressed.matches(':disabled, [aria-disabled="true"]');
    const isSending =
      form &&
      pressed &&
      tools.findForm(pressed) === form &&
      pressed.matches('button:not([type="button"]), [type="submit"]');
    const isWritten = pressed && (tools.isEditable(pressed) || pressed.localName === 'select');
    return [
      fitOf(name),
      isReady ? 0 : 1,
      isSending ? 0 : 1,
      isOnTop(element) ? 0 : isLaid(element) ? 1 : 2,
      isWritten ? 2 : pressed?.matches(BUTTON) ? 0 : 1,
      name.length,
      index,
    ];
  }
  function listBearers(): (Bearer & { ranks: number[] })[] {
    const ranked = [...listControls(), ...listTexts()]
      .filter(({ name }) => fitOf(name) !== NOTHING)
      .map((bearer, index) => ({ bearer, ranks: rank(bearer, index) }));
    ranked.sort((first, second) => {
      const place = first.ranks.findIndex((value, at) => value !== second.ranks[at]);
      return (first.ranks[place] ?? 0) - (second.ranks[place] ?? 0);
    });
    return ranked.map(({ bearer, ranks }) => ({ ...bearer, ranks }));
  }

  function isOutOfSight(element: PageElement, { x, y }: ViewPoint): boolean {
    for (
      let around = element.parentElement;
      around && around !== document.body;
      around = around.parentElement
    ) {
      const { left, top, width, height } = around.getBoundingClientRect();
      const isIn = x >= left && y >= top && x <= left + width && y <= top + height;
      if (!isIn && page.getComputedStyle(around).overflow !== 'visible') return true;
    }
    return !tools.findAt(x, y);
  }

  const answer = (element: PageElement, point: ViewPoint): Found<ActionTarget> => ({
    target: { ...point, label: labelOf(element) || ref || selector || 'element', ref: tools.refOf(element) },
  });

  function search(): Found<ActionTarget> | undefined {
    let covered: { label: string; cover: string } | undefined;
    let fitOfCovered: number[] = [];
    for (const { element, pressed, isText, ranks } of listBearers()) {
      const [fit = 0, readiness = 0, , , kind] = ranks;
      const fits = [fit, readiness, kind === 2 ? 1 : 0];
      if (covered && fits.some((value, at) => value > (fitOfCovered[at] ?? 0))) break;
      const isMere = isText && !pressed;
      const point = tools.findPoint(element, wanted);
      const hit = point && tools.findHit(point.x, point.y);
      const isPressed =
        !isMere || hover || (hit && tools.findPressed(hit)) || element.closest('tr, [role="row"]');
      if (point && isPressed) return answer(element, point);
      if (point || covered || isMere) continue;
      const centre = tools.revealCentre(element);
      const cover = tools.findAt(centre.x, centre.y);
      if (!cover || isOutOfSight(element, centre)) continue;
      covered = { label: labelOf(element), cover: labelOf(cover) };
      fitOfCovered = fits;
    }
    return covered;
  }

  const known = tools.resolveRef(ref);
  if (known) return answer(known, tools.findPoint(known) ?? tools.revealCentre(known));
  let found: Found<ActionTarget> | undefined;
  const end = page.performance.now() + 500;
  while (wanted || role) {
    found = search();
    if ((found && 'target' in found) || page.performance.now() > end) break;
    await new Promise<void>((resolve) => page.setTimeout(resolve, 100));
  }
  if (found && 'target' in found) return found;
  const selected = selector ? tools.queryDeep(selector).find((match) => tools.isVisible(match)) : undefined;
  if (selected) return answer(selected, tools.findPoint(selected) ?? tools.revealCentre(selected));
  return found ?? { candidates: tools.listCandidates() };
}
