/** Tells whether a line ends what an earlier one opened. */
type ClosingTest = (line: string) => boolean;

/** Elements that go on over blank lines until their closing tag. */
const HTML_CONTAINER =
  /^<(details|div|section|article|aside|blockquote|center|dl|fieldset|figure|footer|form|header|main|menu|nav|ol|pre|script|style|table|textarea|ul)(?=[\s>])/i;
/** The same for those that mostly stand in a line, when they have one of their own. */
const LONE_TAG = /^<(a|h[1-6]|p|picture|span)(?=[\s>])[^>]*>$/i;
const LIST_MARKER = /^\s*(?:[-*+]|\d{1,9}[.)])(?=\s|$)/;
const FOOTNOTE_DEFINITION = /^\[\^[^\]]+\]:/;
/** A line begun like this may still become a list's entry or a footnote. */
const UNDECIDED_LINE = /^(?:[-*+]|\d{1,9}[.)]?|\[\^?[^\]]*\]?)$/;

/** Longer than any sentence: such a line is data, and stands for itself. */
const LONGEST_LINE = 10_000;
/** As many as a window shows. A log is a single paragraph of thousands, which no page can draw at once. */
export const LINES_AT_ONCE = 50;
/** A block that has no end in sight by then, such as an open element, has none. */
const LINES_OF_BLOCK = 2000;
/** Lines that hang together but could be parted, as notes, formulas or a quote: a page can draw no more at once. */
const LINES_OF_RUN = 500;
/** Neither inside of something, nor an entry that is counted from the one before. */
const OWN_LINE = /^(?!1[.)]\s)\S/;
/** An entry whose number is its own: before each of its entries a list may also say "1.". */
const NUMBERED_ENTRY = /^(?:[-*+]|(?!1[.)])\d{1,9}[.)])\s/;
/** Neither begins nor ends anything but a paragraph. */
const TEXT_LINE = /^(?!\d{1,9}[.)]\s)[^\s\-*+=_#>|`~<\\:]/;
/** The line below a table's head. Like HTML, a table ends at a blank line alone. */
const TABLE_RULE = /^(?=.*\|)[\s|:-]+$/;
const HTML = /^\s*<[a-z/!]/i;

/** The beginning of what only programs read, in lines of any length. */
const CODE = /^(?:(?:[-*+]|\d+[.)])\s+)*(?:`{3,}|~{3,})|^:::openui(?:\s|$)/;

const CHARACTERS_A_LINE = 64;

/** About how many lines a text takes in the page. */
export const countLines = (text: string): number =>
  text
    .split('\n')
    .reduce((lines, line) => lines + Math.max(line ? 1 : 0.5, line.length / CHARACTERS_A_LINE), 0);

/** Whether a block is a single line of data. */
export const isData = (block: string): boolean =>
  block.length > LONGEST_LINE && block.search(/\n|$/) > LONGEST_LINE;

/** The page takes as long for a few cells of a table as for a line. */
const CELLS_A_LINE = 5;
const countCells = (line: string): number => line.split('|').length / CELLS_A_LINE;

const endsWith =
  (mark: string): ClosingTest =>
  (line) =>
    line.includes(mark);

function closingOfHtml(name: string, firstLine: string): ClosingTest | null {
  const tags = new RegExp(`<(/?)${name}(?=[\\s>])`, 'gi');
  let depth = 0;
  const closes: ClosingTest = (line) => {
    for (const [, slash] of line.matchAll(tags)) depth += slash ? -1 : 1;
    return depth <= 0;
  };
  return closes(firstLine) ? null : closes;
}

/** Such a line has an escaped bracket, and begins no formula: "\[1, 2] is a range". */
const endsBrackets = (line: string): boolean => line.split('[').length <= line.split(']').length;

/** The beginning of every line that opens something; most lines need no closer look. */
const MAY_OPEN = /^[-*+\d`~$\\<:]/;

/** How the thing ends that a line opens and that may hold blank lines; null when it opens none. */
function closingOf(line: string): ClosingTest | null {
  if (!MAY_OPEN.test(line)) return null;
  // A list's entry can begin with a fence.
  const [, fence, info = ''] = /^(?:(?:[-*+]|\d+[.)])\s+)*(`{3,}|~{3,})(.*)$/.exec(line) ?? [];
  if (fence && !(fence.startsWith('`') && info.includes('`'))) {
    return (next) => next.startsWith(fence) && next === next[0]?.repeat(next.length);
  }
  if (line.startsWith('$$') && !line.includes('$$', 2)) return endsWith('$$');
  if (line.startsWith('\\[') && !line.includes('\\]') && !endsBrackets(line)) return endsWith('\\]');
  if (line.startsWith('<!--') && !line.includes('-->')) return endsWith('-->');
  if (/^:::openui(?:\s|$)/.test(line)) return (next) => next === ':::';
  const environment = /^\\begin\{(\w+\*?)\}/.exec(line)?.[1];
  if (environment && !line.includes(`\\end{${environment}}`)) return endsWith(`\\end{${environment}}`);
  const element = (HTML_CONTAINER.exec(line) ?? LONE_TAG.exec(line))?.[1];
  return element ? closingOfHtml(element, line) : null;
}

/**
 * How a block goes on with the one before it, as whose piece it was cut: a loose list has room between its entries, and a
 * table has its head again.
 */
export type Continuation = 'loose' | 'tight' | { tableHead: string } | null;

interface SplitText {
  /** Blocks, or pieces of long ones, that no later text can change. The same list until there is one more. */
  completed: readonly string[];
  /** The text that follows them and may still grow. */
  active: string;
  /** One for each of them, and one for what follows. */
  continuations: readonly Continuation[];
}

/**
 * Cuts a growing markdown text into blocks. Each line is read once, however long the text gets; a text that is no
 * continuation of the last one is read anew.
 */
export class BlockSplitter {
  #text = '';
  #completed: readonly string[] = [];
  /** Those that the last reading has brought. */
  #added: string[] = [];
  /** The start of the active block, and of its first line that is not read yet. */
  #blockStart = 0;
  #lineStart = 0;
  #isAfterBlankLine = false;
  #closes: ClosingTest | null = null;
  #isInCode = false;
  #holdsList = false;
  #holdsFootnotes = false;
  #isIndivisible = false;
  /** Of the table that is being read, with the line below it. */
  #tableHead = '';
  #lineBefore = '';
  #lineCount = 0;
  #continuations: Continuation[] = [null];

  /** Whether the active block ends inside a fence, a formula or an element that is still open. */
  get isInsideOpening(): boolean {
    return this.#closes !== null;
  }

  split(text: string): SplitText {
    if (!text.startsWith(this.#text)) {
      this.#completed = [];
      this.#continuations = [null];
      this.#lineStart = 0;
      this.#startBlock(0);
    }
    this.#text = text;
    this.#added = [];
    while (this.#readLine()) {}
    if (this.#added.length > 0) this.#completed = this.#completed.concat(this.#added);
    const active = text.slice(this.#blockStart);
    return { completed: this.#completed, active, continuations: this.#continuations };
  }

  /** Answers whether there was a whole line to read. */
  #readLine(): boolean {
    const end = this.#text.indexOf('\n', this.#lineStart);
    const written = this.#text.slice(this.#lineStart, end === -1 ? undefined : end);
    if (!this.#isInCode && written.length > LONGEST_LINE) {
      this.#completeBlock();
      if (end === -1) return false;
      this.#lineStart = end + 1;
      this.#completeBlock();
      return true;
    }
    const line = written.trim();
    if (this.#isAfterBlankLine && line !== '') {
      if (end === -1 && UNDECIDED_LINE.test(written)) return false;
      if (!this.#continuesBlock(written)) this.#completeBlock();
      this.#isAfterBlankLine = false;
    }
    if (end === -1) return false;
    if (!written.includes('|')) this.#tableHead = '';
    if (this.#mayCutBefore(written)) this.#completeBlock(true);
    this.#lineStart = end + 1;
    this.#lineCount += Math.max(countLines(written), this.#isIndivisible ? countCells(written) : 0);
    if (!this.#isIndivisible && !this.#closes && TABLE_RULE.test(written))
      this.#tableHead = `${this.#lineBefore}\n${written}\n`;
    this.#isIndivisible ||= TABLE_RULE.test(written) || HTML.test(written);
    this.#lineBefore = written;

    if (this.#closes) {
      if (this.#closes(line)) this.#closes = null;
      this.#isInCode &&= this.#closes !== null;
    } else if (line === '') {
      this.#isAfterBlankLine = true;
    } else {
      this.#closes = closingOf(line);
      this.#isInCode = this.#closes !== null && CODE.test(line);
      this.#holdsList ||= LIST_MARKER.test(written);
      this.#holdsFootnotes ||= FOOTNOTE_DEFINITION.test(written);
    }
    return true;
  }

  #mayCutBefore(line: string): boolean {
    if (this.#lineCount >= LINES_OF_BLOCK && !this.#isInCode) return true;
    if (this.#lineCount < LINES_AT_ONCE || this.#closes || this.#isIndivisible) return false;
    if (this.#lineCount >= LINES_OF_RUN && OWN_LINE.test(line)) return true;
    if (this.#holdsFootnotes) return false;
    if (this.#holdsList && NUMBERED_ENTRY.test(line)) return true;
    // A list's entry may go on without being indented.
    return TEXT_LINE.test(line) && (!this.#holdsList || this.#lineCount >= 2 * LINES_AT_ONCE);
  }

  #continuesBlock(line: string): boolean {
    if (/^[ \t]/.test(line)) return true;
    return (this.#holdsList && LIST_MARKER.test(line)) || (this.#holdsFootnotes && line.startsWith('[^'));
  }

  #completeBlock(isCut = false): void {
    const block = this.#text.slice(this.#blockStart, this.#lineStart);
    const tableHead = isCut ? this.#tableHead : '';
    if (block.trim() !== '') {
      const isLoose = this.#continuations.at(-1) === 'loose' || /\n[ \t]*\n/.test(block);
      const continuation = tableHead ? { tableHead } : isLoose ? 'loose' : 'tight';
      this.#continuations.push(isCut ? continuation : null);
      this.#added.push(block);
    }
    this.#startBlock(this.#lineStart);
    this.#tableHead = tableHead;
    this.#isIndivisible = tableHead !== '';
  }

  #startBlock(start: number): void {
    this.#blockStart = start;
    this.#isAfterBlankLine = false;
    this.#closes = null;
    this.#isInCode = false;
    this.#holdsList = false;
    this.#holdsFootnotes = false;
    this.#isIndivisible = false;
    this.#tableHead = '';
    this.#lineCount = 0;
  }
}
