import { restOfAddress } from '../links/link_target';
import { withInnerLines, withInnerLinesInText } from './copied_formulas';
import { portableSource } from './copied_pictures';

/** Tags that mean the same in any program. */
const KEPT_TAGS = new Set(
  `b blockquote br code del dd dl dt em h1 h2 h3 h4 h5 h6 hr i ins kbd li mark ol p pre q rt ruby s small strong sub sup
  table tbody td tfoot th thead tr u ul var`.split(/\s+/),
);
const BLOCK_TAGS = new Set('blockquote div dl h1 h2 h3 h4 h5 h6 hr ol p pre table ul'.split(' '));
const EMPTY_TAGS = new Set(['br', 'hr', 'td', 'th']);
const KEPT_ATTRIBUTES: Record<string, readonly string[]> = {
  li: ['value'],
  ol: ['start'],
  td: ['align', 'colspan', 'rowspan'],
  th: ['align', 'colspan', 'rowspan'],
};
/** Controls, and what only those see or hear who use the page. */
const LEFT_OUT =
  '.code-card-header, button + .resource-bar, .sr-only, [aria-hidden="true"], [hidden], details:not([open]) > :not(summary), audio, canvas, datalist, iframe, object, script, select, style, svg, template, textarea, video';
const BUTTON = 'button, [role="button"]';
/** The words and pictures of an answer that are pressed to see more. */
const BUTTON_CONTENT = '.markdown-chip-label, img, .resource-file b';
/** Selected as a whole, or their marks would be gone. */
const MARKS = 'a, b, code, del, em, i, pre, ruby, strong, sub, sup';
const LISTS = 'ol, ul, table, thead, tbody, tr';

const isBlockElement = (node: Node) => node instanceof Element && BLOCK_TAGS.has(node.localName);

const elementOf = (node: Node): Element | null => (node instanceof Element ? node : node.parentElement);

/** One by one: a long text has more of them than a call can take. */
function appendAll(parent: Element, nodes: Iterable<Node>): void {
  for (const node of nodes) parent.append(node);
}

/** A formula is letters over letters: part of it means nothing. */
function includeFormulas(selected: Range): Range {
  const range = selected.cloneRange();
  const first = elementOf(range.startContainer)?.closest('[data-formula-source]');
  const last = elementOf(range.endContainer)?.closest('[data-formula-source]');
  if (first) range.setStartBefore(first);
  if (last) range.setEndAfter(last);
  return range;
}

/** The element of which the selection is to be copied: its marks belong to the words, and single entries to their list. */
function findRoot(element: Element): Element {
  const parent = element.parentElement;
  const isPart = parent?.matches(MARKS) || (element.matches(LISTS) && parent?.matches(LISTS));
  return parent && isPart ? findRoot(parent) : element;
}

/**
 * The selected part of the page as other programs take it: the words and what they are, without the page's styles and
 * controls. It lies in a document of its own, where nothing is loaded.
 */
export function copyContent(selected: Range): HTMLElement {
  const target = document.implementation.createHTMLDocument('');
  const range = includeFormulas(selected);

  function copyText(node: Text): Node[] {
    const start = node === range.startContainer ? range.startOffset : 0;
    const end = node === range.endContainer ? range.endOffset : node.length;
    const text = node.data.slice(start, end);
    const parent = node.parentElement;
    if (!parent || text === '') return [];
    if (parent.closest('pre')) return [target.createTextNode(text)];
    const keepsLines = /pre|break/.test(getComputedStyle(parent).whiteSpace);
    if (!keepsLines) return [target.createTextNode(text.replace(/\s+/g, ' '))];
    return text.split('\n').flatMap((line, index) => [
      ...(index > 0 ? [target.createElement('br')] : []),
      // Other programs, too, would else draw blanks together, and flatten code.
      target.createTextNode(line.replace(/^ +| {2,}/g, (blanks) => '\u00a0'.repeat(blanks.length))),
    ]);
  }

  /** The page shows a few words of an address: whoever selects these up to their end means all that follows. */
  function writtenAddress(link: Element, selected: string): string {
    const address = link.getAttribute('href') ?? '';
    const label = link.textContent;
    if (selected === label) return address;
    const isPart = link.contains(range.endContainer) && address.includes(selected);
    if (isPart || !label.endsWith(selected)) return selected;
    return restOfAddress(address, label, label.length - selected.length);
  }

  function copyPicture(image: HTMLImageElement): Node[] {
    const source = portableSource(image);
    if (!source) return [target.createTextNode(image.alt)];
    const copy = target.createElement('img');
    copy.src = source;
    copy.alt = image.alt;
    if (image.width > 0) copy.width = image.width;
    return [copy];
  }

  function copyElement(element: Element): Node[] {
    if (element.matches(LEFT_OUT)) return [];
    if (element instanceof HTMLImageElement) return copyPicture(element);
    if (element instanceof HTMLInputElement)
      return element.type === 'checkbox' ? [target.createTextNode(element.checked ? '☑ ' : '☐ ')] : [];
    if (element.matches('.web-media')) {
      // Nobody has let the page load it, so no other program may, either.
      const link = target.createElement('a');
      link.href = element.getAttribute('title') ?? '';
      link.textContent = link.href;
      return [link];
    }
    if (element.matches(BUTTON)) {
      const words = [...element.querySelectorAll(BUTTON_CONTENT)];
      return words.filter((word) => range.intersectsNode(word)).flatMap(copyNode);
    }
    const formula = element.getAttribute('data-formula-source');
    if (formula !== null) {
      if (!element.hasAttribute('data-display')) return [target.createTextNode(`$${formula}$`)];
      const line = target.createElement('div');
      line.textContent = `$$${withInnerLines(formula)}$$`;
      return [line];
    }
    const undrawn = element.getAttribute('data-undrawn');
    if (undrawn !== null) {
      const lines = target.createElement('pre');
      lines.textContent = withInnerLinesInText(undrawn);
      return [lines];
    }
    const { display, userSelect } = getComputedStyle(element);
    if (display === 'none' || userSelect === 'none') return [];

    const content = copyChildren(element);
    const tag = element.localName;
    if (content.length === 0 && !EMPTY_TAGS.has(tag)) return [];
    if (element instanceof HTMLAnchorElement) {
      // Others lead somewhere only here.
      if (!/^(?:https?|mailto|tel):/.test(element.href)) return content;
      const link = target.createElement('a');
      link.href = element.href;
      appendAll(link, content);
      if (element.hasAttribute('data-short-address'))
        link.textContent = writtenAddress(element, link.textContent);
      return [link];
    }
    // An element that stands in a row counts as a block, too.
    const isBlock = tag !== 'span' && !/^(?:inline|contents)/.test(display);
    if (!KEPT_TAGS.has(tag) && (!isBlock || content.every(isBlockElement))) return content;
    // Office programs strike through only the other one.
    const keptTag = tag === 'del' ? 's' : tag;
    const copy = target.createElement(KEPT_TAGS.has(tag) ? keptTag : 'div');
    for (const name of KEPT_ATTRIBUTES[tag] ?? []) {
      const value = element.getAttribute(name);
      if (value !== null) copy.setAttribute(name, value);
    }
    if (tag === 'pre') copy.textContent = content.map(({ textContent }) => textContent).join('');
    else appendAll(copy, content);
    if (tag === 'ruby') addBrackets(copy);
    if (element instanceof HTMLOListElement) copy.setAttribute('start', String(findFirstNumber(element)));
    return [copy];
  }

  /** They show wherever a reading doesn't stand above its word. */
  function addBrackets(ruby: Element): void {
    for (const reading of ruby.querySelectorAll('rt')) {
      if (!reading.previousSibling) continue;
      const [opening, closing] = [target.createElement('rp'), target.createElement('rp')];
      opening.textContent = '(';
      closing.textContent = ')';
      reading.before(opening);
      reading.after(closing);
    }
  }

  /** The selection may begin in the middle of a list. */
  function findFirstNumber(list: HTMLOListElement): number {
    const skipped = [...list.children].findIndex((item) => range.intersectsNode(item));
    return list.start + Math.max(skipped, 0);
  }

  /** The selected ones. The range itself would count through all of them for each. */
  function selectedChildren(parent: Node): readonly Node[] {
    const children = [...parent.childNodes];
    const { startContainer, startOffset, endContainer, endOffset } = range;
    const indexOf = (place: Node) => children.findIndex((child) => child.contains(place));
    const first = startContainer === parent ? startOffset : Math.max(indexOf(startContainer), 0);
    const end = endContainer === parent ? endOffset : indexOf(endContainer) + 1 || children.length;
    return children.slice(first, end);
  }

  /** What the page has cut to draw it in parts is one paragraph, or one list. */
  function copyChildren(parent: Node): Node[] {
    const copies: Node[] = [];
    for (const node of selectedChildren(parent)) {
      const before = copies.at(-1);
      const added = copyNode(node);
      const [rest] = added;
      const isContinued = node instanceof Element && node.hasAttribute('data-continued');
      if (
        isContinued &&
        before instanceof Element &&
        rest instanceof Element &&
        before.localName === rest.localName
      ) {
        if (rest.localName === 'p') before.append(target.createElement('br'));
        appendAll(before, [...rest.childNodes]);
      } else for (const copy of added) copies.push(copy);
    }
    return copies;
  }

  function copyNode(node: Node): Node[] {
    if (node instanceof Text) return copyText(node);
    return node instanceof Element ? copyElement(node) : [];
  }

  const place = elementOf(range.commonAncestorContainer);
  if (!place) return target.body;
  const root = findRoot(place);
  // A word of a heading is no heading, and a single entry no list.
  const isWhole = range.toString().trim() === root.textContent.trim() && !root.matches('li, td, th');
  const isKept = isWhole || root.matches(`${MARKS}, ${LISTS}`);
  appendAll(target.body, isKept ? copyElement(root) : copyChildren(root));
  return target.body;
}
