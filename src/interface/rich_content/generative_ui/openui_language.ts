/** The markup of a model: statements that give names to values, and calls of components with arguments in order. */
export type Expression =
  | string
  | number
  | boolean
  | null
  | readonly Expression[]
  | { readonly call: string; readonly arguments: readonly Expression[] }
  | { readonly reference: string };

export type Statements = ReadonlyMap<string, Expression>;

type Token = { kind: 'text' | 'name' | 'number' | 'mark'; text: string };

/**
 * The pattern is sticky: each match has to begin at `lastIndex`, where the last one ended, so no
 * character is skipped unseen. Comments match without filling a group and give no token. The
 * second group is the closing quote, or empty where the source ends inside a text.
 */
const TOKEN =
  /\s*(?:(?:#|\/\/)[^\n]*|"((?:[^"\\]|\\.)*)("|$)|([a-z_][\w-]*)|(-?\d+(?:\.\d+)?)|([=()[\],;]))/iy;
const ESCAPES: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '' };
const WORDS: ReadonlyMap<string, Expression> = new Map<string, Expression>([
  ['true', true],
  ['false', false],
  ['null', null],
]);

/**
 * Pairs are taken from left to right, so an escaped backslash before `n` gives a backslash and the
 * letter, not a line break. A character that `ESCAPES` doesn't list stands for itself.
 */
const readEscapes = (text: string) =>
  text.replace(/\\(.)/gs, (_, character: string) => ESCAPES[character] ?? character).replace(/\\$/, '');

/** Null when there is something that the language doesn't know. */
function readTokens(source: string, isOpen: boolean): Token[] | null {
  const tokens: Token[] = [];
  TOKEN.lastIndex = 0;
  // Blanks at the end match no token, so they have to end the loop here; otherwise a finished text
  // with a last line break would count as wrong.
  while (source.slice(TOKEN.lastIndex).trim() !== '') {
    const [whole, text, quote, name, number, mark] = TOKEN.exec(source) ?? [];
    if (whole === undefined) return isOpen ? tokens : null;
    // Compared with undefined, because a text of no characters is a token too.
    if (text !== undefined) {
      if (quote === '' && !isOpen) return null;
      tokens.push({ kind: 'text', text: readEscapes(text) });
    } else if (name) tokens.push({ kind: 'name', text: name });
    else if (number) tokens.push({ kind: 'number', text: number });
    else if (mark) tokens.push({ kind: 'mark', text: mark });
  }
  return tokens;
}

class StatementReader {
  #next = 0;

  constructor(
    private readonly tokens: readonly Token[],
    /** More is to come: what the text leaves open counts as closed. */
    private readonly isOpen: boolean,
  ) {}

  /**
   * Line breaks are mere blanks, so a statement ends where its expression does, and semicolons may
   * stand between statements. A name that is given twice keeps its later value. An error in any
   * statement discards them all, since `parseOpenUi` then returns an empty map.
   */
  readAll(): Statements {
    const statements = new Map<string, Expression>();
    while (this.#next < this.tokens.length) {
      if (this.#take(';')) continue;
      const name = this.tokens[this.#next];
      this.#next += 1;
      if (name?.kind !== 'name') throw new SyntaxError('A statement begins with a name.');
      if (!this.#take('=')) throw new SyntaxError(`"${name.text}" has no value.`);
      // An open text can stop right behind the equals sign. Reading on would throw and lose the
      // statements before it.
      if (this.#isAtEnd()) break;
      statements.set(name.text, this.#readExpression());
    }
    return statements;
  }

  #isAtEnd(): boolean {
    return this.isOpen && this.#next >= this.tokens.length;
  }

  #take(mark: string): boolean {
    const token = this.tokens[this.#next];
    if (token?.kind !== 'mark' || token.text !== mark) return false;
    this.#next += 1;
    return true;
  }

  /**
   * A comma before the end is accepted: `[1, 2,]` gives two items. In an open text each level
   * closes where the tokens run out, so `[[1, 2` gives `[[1, 2]]`.
   */
  #readList(end: string): Expression[] {
    const items: Expression[] = [];
    while (!this.#take(end) && !this.#isAtEnd()) {
      items.push(this.#readExpression());
      if (!this.#take(',') && !this.#isAtEnd() && this.tokens[this.#next]?.text !== end) {
        throw new SyntaxError(`A comma or "${end}" is missing.`);
      }
    }
    return items;
  }

  #readExpression(): Expression {
    if (this.#take('[')) return this.#readList(']');
    const token = this.tokens[this.#next];
    this.#next += 1;
    if (token?.kind === 'text') return token.text;
    if (token?.kind === 'number') return Number(token.text);
    if (token?.kind !== 'name') throw new SyntaxError('A value is missing.');
    if (this.#take('(')) return { call: token.text, arguments: this.#readList(')') };
    const word = WORDS.get(token.text);
    // `null` is itself a value in `WORDS`, so only undefined makes the name a reference.
    return word === undefined ? { reference: token.text } : word;
  }
}

/** Reads a markup text; none when it is wrong. With `isOpen`, as far as it has come. */
export function parseOpenUi(source: string, isOpen: boolean): Statements {
  const tokens = readTokens(source, isOpen);
  try {
    return new StatementReader(tokens ?? [], isOpen).readAll();
  } catch {
    return new Map();
  }
}
