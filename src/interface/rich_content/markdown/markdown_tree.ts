import type { Continuation } from './block_splitter';
import type { HtmlAttributes } from './html_attributes';
import type { AlertKind } from './markdown_syntax';

export type MarkdownNode = string | MarkdownElement;
export type MarkdownNodes = readonly MarkdownNode[];
type CellAlignment = 'left' | 'center' | 'right' | null;

export interface TableCell {
  align: CellAlignment;
  children: MarkdownNodes;
}

export interface ListItem {
  /** Only a task has it. */
  isDone?: boolean;
  /** The entry's number, where it isn't the one after the last entry's. */
  number?: number;
  children: MarkdownNodes;
}

interface Footnote {
  label: string;
  children: MarkdownNodes;
}

/** An element of a message as the page draws it: plain data that has passed every filter. */
export type MarkdownElement =
  | { type: 'strong' | 'emphasis' | 'deletion' | 'quote'; children: MarkdownNodes }
  /** With a resource in it, it holds more than text. `isContinued`: it goes on where the block above was cut. */
  | { type: 'paragraph'; hasResource: boolean; isContinued?: boolean; children: MarkdownNodes }
  /** `isRuled`: a text with a line of dashes right below it, which may be meant as a rule. */
  | { type: 'heading'; depth: number; id: string; isRuled: boolean; children: MarkdownNodes }
  | { type: 'alert'; alertKind: AlertKind; children: MarkdownNodes }
  | {
      type: 'list';
      start: number | null;
      isLoose: boolean;
      isContinued?: boolean;
      items: readonly ListItem[];
    }
  | {
      type: 'table';
      /** One that is continued has it only for the widths. */
      header: readonly TableCell[];
      isContinued?: boolean;
      rows: readonly (readonly TableCell[])[];
    }
  | { type: 'break' | 'rule' }
  | { type: 'code'; language: string; text: string; isOpen: boolean }
  | { type: 'codespan' | 'identifier' | 'freshText'; text: string }
  /** Too long for the rules: each line and sign stands where it was written. */
  | { type: 'asWritten'; text: string }
  | { type: 'math'; text: string; isDisplay: boolean }
  | { type: 'openui'; text: string; isOpen: boolean }
  | { type: 'link'; href: string; title: string; text: string; children: MarkdownNodes }
  | { type: 'image'; href: string; title: string; alt: string }
  | { type: 'footnoteReference'; label: string }
  | { type: 'footnotes'; definitions: readonly Footnote[] }
  | { type: 'html'; tag: string; attributes: HtmlAttributes; children: MarkdownNodes }
  | { type: 'htmlMedia'; tag: 'audio' | 'video'; src: string; alt: string };

export const asWritten = (text: string): MarkdownNodes => [
  { type: 'paragraph', hasResource: false, children: [{ type: 'asWritten', text }] },
];

/**
 * What stands in place of a link or picture whose address no browser can open, such as `http://localhost:$PORT`: its name and, as
 * it was written, the address. Nothing for any other.
 */
export function withUnopenable(address: string, name: MarkdownNodes): MarkdownNodes | null {
  if (!/^https?:/i.test(address) || URL.canParse(address)) return null;
  const text = plainText(name).trim();
  if (text === '') return [address];
  return text === address || `http://${text}` === address ? name : [...name, ` (${address})`];
}

/** The blocks of a text that goes on where a paragraph, a list or a table was cut. */
export function asContinuation(nodes: MarkdownNodes, continuation: Continuation): MarkdownNodes {
  const [first, ...others] = nodes;
  if (!continuation || typeof first !== 'object') return nodes;
  if (typeof continuation === 'object')
    return first.type === 'table' ? [{ ...first, isContinued: true }, ...others] : nodes;
  if (first.type === 'paragraph') return [{ ...first, isContinued: true }, ...others];
  const isLoose = first.type === 'list' && (first.isLoose || continuation === 'loose');
  return first.type === 'list' ? [{ ...first, isLoose, isContinued: true }, ...others] : nodes;
}

/** The text in a tree, without its marks. */
export function plainText(nodes: MarkdownNodes): string {
  return nodes
    .map((node) => {
      if (typeof node === 'string') return node;
      if ('children' in node) return plainText(node.children);
      if ('alt' in node) return node.alt;
      return 'text' in node ? node.text : '';
    })
    .join('');
}

/**
 * The next value, with every part taken from the previous one that is still the same, so that only what changed is
 * drawn again.
 */
export function reuseUnchanged<Value>(previous: Value, next: Value): Value {
  if (Object.is(previous, next) || !previous || !next) return next;
  if (typeof previous !== 'object' || typeof next !== 'object') return next;
  const known = new Map<string, unknown>(Object.entries(previous));
  const parts: [string, unknown][] = Object.entries(next);
  let isSame = known.size === parts.length && Array.isArray(previous) === Array.isArray(next);
  for (const [name, part] of parts) {
    const reused = reuseUnchanged(known.get(name), part);
    Object.assign(next, { [name]: reused });
    isSame &&= known.has(name) && Object.is(reused, known.get(name));
  }
  return isSame ? previous : next;
}
