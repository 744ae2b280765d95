import { BlockSplitter } from './block_splitter';
import { type LinkDefinitions, parseMarkdown } from './markdown_parser';
import { type MarkdownNode, type MarkdownNodes, reuseUnchanged } from './markdown_tree';
import { completeOpenCode, completeOpenSyntax, withoutOpenFormula } from './open_syntax';

interface Block {
  source: string;
  nodes: MarkdownNodes;
  definitions: LinkDefinitions;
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
  #blocks: readonly Block[] = [];
  #definitions: LinkDefinitions = {};
  #shown: readonly MarkdownNodes[] = [];
  #activeNodes: MarkdownNodes = [];

  /** A typed text shows every character that the person meant. */
  constructor(private readonly isTyped = false) {}

  /** One list of nodes for each block. */
  read(text: string, isStreaming: boolean): readonly MarkdownNodes[] {
    const { completed, active } = this.#splitter.split(text);
    if (!isStreaming) {
      this.#complete(active.trim() === '' ? completed : [...completed, active]);
      return this.#shown;
    }
    this.#complete(completed);
    if (active.trim() === '') return this.#shown;

    const whole = withoutOpenFormula(active);
    const source = this.#splitter.isInsideOpening ? completeOpenCode(whole) : completeOpenSyntax(whole);
    const { nodes } = parseMarkdown(source, this.#definitions, this.isTyped ? 'typed' : 'growing');
    this.#activeNodes = reuseUnchanged(this.#activeNodes, markFreshText(nodes));
    return [...this.#shown, this.#activeNodes];
  }

  #complete(sources: readonly string[]): void {
    if (sources === this.#sources) return;
    this.#sources = sources;
    this.#blocks = this.#parse(sources, (block, source) => block.source === source);
    const definitions: LinkDefinitions = Object.assign(
      {},
      ...this.#blocks.map((block) => block.definitions).reverse(),
    );
    const known = reuseUnchanged(this.#definitions, definitions);
    if (known !== this.#definitions) {
      this.#definitions = known;
      this.#blocks = this.#parse(sources, (_, source) => !source.includes(']'));
    }
    this.#shown = this.#blocks.map(({ nodes }) => nodes);
  }

  #parse(sources: readonly string[], isCurrent: (block: Block, source: string) => boolean): readonly Block[] {
    return sources.map((source, index) => {
      const block = this.#blocks[index];
      if (block && isCurrent(block, source)) return block;
      const writing = this.isTyped ? 'typed' : 'whole';
      const { nodes, definitions } = parseMarkdown(source, this.#definitions, writing);
      return { source, definitions, nodes: reuseUnchanged(block?.nodes ?? this.#activeNodes, nodes) };
    });
  }
}
