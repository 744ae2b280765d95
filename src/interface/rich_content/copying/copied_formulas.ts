import { BlockSplitter, isData } from '../markdown/block_splitter';
import { CODE_OR_FORMULA } from '../markdown/preprocess_markdown';

const NUMBERED_LINES = /(\\(?:begin|end)\{)(align|alignat|equation|gather)\*?(?=\})/g;

/** The same formula with the names that LaTeX, too, takes between dollar signs. */
export function withInnerLines(formula: string): string {
  const inner = formula.replace(
    NUMBERED_LINES,
    (_, mark: string, name: string) =>
      mark + (name.startsWith('align') ? name.replace('align', 'aligned') : 'gathered'),
  );
  if (inner === formula) return formula;
  return inner.replace(
    /\\tag(\*?)\{([^{}]*)\}/g,
    (_, star: string, label: string) => `\\quad\\text{${star ? label : `(${label})`}}`,
  );
}

function withInnerLinesInBlock(block: string): string {
  if (isData(block)) return block;
  return block.replace(CODE_OR_FORMULA, (found: string) => {
    const inner = /^(?:\$\$|\\)/.test(found) ? withInnerLines(found) : found;
    if (inner === found) return found;
    return inner.startsWith('\\begin') ? `$$${inner}$$` : inner.replace(/^\\\[|\\\]$/g, () => '$$');
  });
}

/** The same for all formulas of a text that the page hasn't drawn. */
export function withInnerLinesInText(text: string): string {
  if (!text.includes('\\begin{')) return text;
  const { completed, active } = new BlockSplitter().split(text);
  return [...completed, active].map(withInnerLinesInBlock).join('');
}
