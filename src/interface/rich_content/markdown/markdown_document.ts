import { BlockSplitter, type Continuation, isData } from './block_splitter';
import { type LinkDefinitions, parseMarkdown, readDefinitions } from './markdown_parser';
import { ANY_NOTE, NOTE, type Writing } from './markdown_syntax';
import {
  asContinuation,
  asWritten,
  type MarkdownNode,
  type MarkdownNodes,
  reuseUnchanged,
} from './markdown_tree';
import { completeOpenCode, completeOpenSyntax, withoutOpenFormula } from './open_syntax';

/** Each block has to know them. */
const DEFINITIONS_OF_TEXT = 1000;
const DEFINITION = /^ {0,3}\[[^\]]+\]:/m;

export interface MarkdownBlock {
  readonly source: string;
  readonly nodes: MarkdownNodes;
}

/** Is read when it is first drawn: the page has no time for a long text at once. */
class CompletedBlock implements MarkdownBlock {
  #nodes: MarkdownNodes | undefined;

  constructor(
    readonly source: string,
    /** Those that it brings for the whole text. */
    readonly definitions: LinkDefinitions,
    private readonly read: () => MarkdownNodes,
  ) {}

  get nodes(): MarkdownNodes {
    this.#nodes ??= this.read();
    return this.#nodes;
  }

  /** Nothing as long as nobody has asked for them. */
  get readNodes(): MarkdownNodes | undefined {
    return this.#nodes;
  }
}

/** The same tree with its last text marked as the one that is being written. */
function markFreshText(nodes: MarkdownNodes): MarkdownNodes {
  const last = nodes.at(-1);
  if (last === undefined) return nodes;
  let marked: MarkdownNode = last;
  if (typeof last === 'string') {
    marked = { type: 'freshText', text: last };
  } else if (last.type === 'list') {
    const item = last.items.at(-1);
    if (item) {
      const items = [...last.items.slice(0, -1), { ...item, children: markFreshText(item.children) }];
      marked = { ...last, items };
    }
  } else if ('children' in last && last.type !== 'link') {
    marked = { ...last, children: markFreshText(last.children) };
  }
  return [...nodes.slice(0, -1), marked];
}

/**
 * A markdown text that grows. Of each new version only the last block is read again; all that is still the same keeps
 * its identity.
 */
export class MarkdownDocument {
  readonly #splitter = new BlockSplitter();
  #sources: readonly string[] = [];
  #blocks: readonly CompletedBlock[] = [];
  #definitions: LinkDefinitions = {};
  /** The definitions that each block is read with. */
  #known: LinkDefinitions = {};
  #activeNodes: MarkdownNodes = [];
  /** The notes that a growing text refers to may still come. */
  #awaitsNotes = false;

  /** A typed text shows every character that the person meant. */
  constructor(private readonly isTyped = false) {}

  read(text: string, isStreaming: boolean): readonly MarkdownBlock[] {
    const { completed, active, continuations } = this.#splitter.split(text);
    if (!isStreaming) {
      this.#complete(active.trim() === '' ? completed : [...completed, active], continuations, false);
      return this.#blocks;
    }
    this.#complete(completed, continuations, true);
    if (active.trim() === '') return this.#blocks;

    const source = this.#completeOpen(active);
    const nodes = this.#parse(source, continuations.at(-1), 'growing');
    this.#activeNodes = reuseUnchanged(this.#activeNodes, markFreshText(nodes));
    return [...this.#blocks, { source, nodes: this.#activeNodes }];
  }

  #completeOpen(active: string): string {
    if (isData(active)) return active;
    const whole = withoutOpenFormula(active);
    return this.#splitter.isInsideOpening ? completeOpenCode(whole) : completeOpenSyntax(whole);
  }

  #complete(sources: readonly string[], continuations: readonly Continuation[], awaitsNotes: boolean): void {
    const hasEnded = this.#awaitsNotes && !awaitsNotes;
    if (sources === this.#sources && !hasEnded) return;
    this.#awaitsNotes = awaitsNotes;
    this.#sources = sources;
    this.#blocks = this.#update(sources, continuations, (block, source) => block.source === source);
    const definitions: LinkDefinitions = {};
    for (const block of this.#blocks.toReversed()) Object.assign(definitions, block.definitions);
    const known = reuseUnchanged(this.#definitions, definitions);
    const concerned = known === this.#definitions ? hasEnded && '[^' : ']';
    this.#definitions = known;
    this.#known = awaitsNotes ? { ...known, [ANY_NOTE]: NOTE } : known;
    if (concerned)
      this.#blocks = this.#update(sources, continuations, (_, source) => !source.includes(concerned));
  }

  #update(
    sources: readonly string[],
    continuations: readonly Continuation[],
    isCurrent: (block: CompletedBlock, source: string) => boolean,
  ): readonly CompletedBlock[] {
    let definitionCount = 0;
    return sources.map((source, index) => {
      const block = this.#blocks[index];
      if (block && isCurrent(block, source)) return block;
      const previous = block ? (block.readNodes ?? []) : this.#activeNodes;
      const mayDefine = !this.isTyped && !isData(source) && definitionCount < DEFINITIONS_OF_TEXT;
      const known = block?.source === source ? block.definitions : undefined;
      const definitions = known ?? (mayDefine && DEFINITION.test(source) ? readDefinitions(source) : {});
      definitionCount += Object.keys(definitions).length;
      return new CompletedBlock(source, definitions, () =>
        reuseUnchanged(previous, this.#parse(source, continuations[index])),
      );
    });
  }

  #parse(source: string, continuation: Continuation = null, writing: Writing = 'whole'): MarkdownNodes {
    if (isData(source)) return asWritten(source.trimEnd());
    const head = typeof continuation === 'string' ? '' : (continuation?.tableHead ?? '');
    const nodes = parseMarkdown(head + source, this.#known, this.isTyped ? 'typed' : writing);
    return asContinuation(nodes, continuation);
  }
}
