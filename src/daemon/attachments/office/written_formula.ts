/*
 * Turns the nested elements of a formula into LaTeX from the inside out. `begin` puts an element
 * on a stack, `add` gives text to the innermost one, and `end` takes it off, has `writePart` write
 * it and hands the result to the element around it, under its name. Properties go to their owner
 * as soon as they begin, so they must come before the owner ends. `begin` and `end` must pair up;
 * WrittenText therefore passes over `oMath` itself in both.
 */
import { isOn } from './read_xml';

/** A part of a formula, in LaTeX. */
interface Part {
  /**
   * The element it was written from, by which `writePart` finds it; empty for plain text.
   */
  name: string;
  text: string;
  /** Two parts above each other without a line: in brackets they are a binomial. */
  pair?: string;
}

interface OpenPart {
  name: string;
  properties: Map<string, string>;
  parts: Part[];
}

const NAMED_FUNCTION =
  /^(?:arc)?(?:cos|sin|tan)$|^(?:arg|cosh|cot|coth|csc|det|dim|exp|gcd|inf|ker|lg|lim|ln|log|max|min|sec|sinh|sup|tanh)$/;
const LARGE_SIGNS: Partial<Record<string, string>> = {
  '∑': '\\sum',
  '∏': '\\prod',
  '∫': '\\int',
  '∬': '\\iint',
  '∭': '\\iiint',
  '∮': '\\oint',
  '⋃': '\\bigcup',
  '⋂': '\\bigcap',
};
const ACCENTS: Partial<Record<string, string>> = {
  '\u0300': '\\grave',
  '\u0301': '\\acute',
  '\u0302': '\\hat',
  '\u0303': '\\tilde',
  '\u0304': '\\bar',
  '\u0305': '\\overline',
  '\u0306': '\\breve',
  '\u0307': '\\dot',
  '\u0308': '\\ddot',
  '\u030c': '\\check',
  '\u20d6': '\\overleftarrow',
  '\u20d7': '\\vec',
  '⏞': '\\overbrace',
  '⏟': '\\underbrace',
};

/** Letters, a number or a command as they are, and all else held together. */
const asOne = (text: string): string =>
  /^(?:[\p{L}\p{N}.]{1,50}|\\[a-z]+ ?)$/iu.test(text) ? text : `{${text}}`;

/**
 * Nothing at all for an empty script, so one case can serve elements with either script or both.
 */
const raise = (mark: '^' | '_', text = ''): string => (text === '' ? '' : `${mark}{${text.trim()}}`);

/**
 * These signs come from properties, which `add` never escapes.
 */
const asBracket = (sign: string): string => sign.replace(/[{}]/, '\\$&');

/** Limits stand beside a command, which knows where they belong, and right above or below anything else. */
const addLimit = (base: string, limit: string, mark: '^' | '_'): string =>
  base.startsWith('\\')
    ? base.trim() + raise(mark, limit)
    : `\\${mark === '^' ? 'over' : 'under'}set{${limit}}{${base}}`;

/** Signs without a width fill places that are empty, or say what is a function. */
const UNSEEN = /[\u200b\u2061-\u2064]/g;

function writeRun(text: string, isWords: boolean): string {
  const name = text.trim();
  // The space ends the command: without it, sin before x would become \sinx.
  if (NAMED_FUNCTION.test(name)) return `\\${name} `;
  return isWords && /\p{L}/u.test(text) ? `\\text{${text}}` : text;
}

/** One part of a formula out of those in it. */
function writePart({ name, properties, parts }: OpenPart): Omit<Part, 'name'> {
  const all = parts.map(({ text }) => text).join('');
  const find = (wanted: string) => parts.find((part) => part.name === wanted)?.text ?? '';
  const list = (wanted: string) => parts.flatMap((part) => (part.name === wanted ? part.text : []));
  const [base, above, below] = [find('e'), find('sup'), find('sub')];
  const has = (property: string) => isOn(properties.get(property));
  switch (name) {
    case 'r':
      return { text: writeRun(all, has('nor')) };
    case 'f': {
      const [numerator, denominator] = [find('num'), find('den')];
      const pair = `{${numerator}}{${denominator}}`;
      // The outer braces keep \atop from splitting what stands beside the fraction.
      if (properties.get('type') === 'noBar') return { text: `{${numerator} \\atop ${denominator}}`, pair };
      return { text: `\\frac${pair}` };
    }
    case 'sSup':
    case 'sSub':
    case 'sSubSup':
      // For x+1 with 2 above, `asOne` gives {x+1}^{2}; without its braces just the 1 would be
      // raised.
      return { text: asOne(base) + raise('_', below) + raise('^', above) };
    case 'sPre':
      // The empty group carries the scripts, which would otherwise hang on whatever comes before.
      return { text: `{}${raise('_', below)}${raise('^', above)}${base}` };
    case 'rad': {
      const degree = has('degHide') ? '' : find('deg');
      return { text: `\\sqrt${degree && `[${degree}]`}{${base}}` };
    }
    case 'nary': {
      const sign = properties.get('chr') ?? '∫';
      return { text: `${LARGE_SIGNS[sign] ?? sign}${raise('_', below)}${raise('^', above)} ${base}` };
    }
    case 'd': {
      // Only an absent sign becomes a parenthesis; an empty one stays empty, so a bracket can be
      // open on one side.
      const [open, close] = [properties.get('begChr') ?? '(', properties.get('endChr') ?? ')'];
      const [first, ...others] = parts.filter((part) => part.name === 'e');
      // \binom{n}{k} draws its own parentheses, so this returns before any are added.
      if (first?.pair && others.length === 0 && open + close === '()')
        return { text: `\\binom${first.pair}` };
      const inner = list('e').join(properties.get('sepChr') ?? '|');
      return { text: asBracket(open) + inner + asBracket(close) };
    }
    case 'func':
      return { text: `${find('fName').trim()} ${base}` };
    case 'limLow':
      return { text: addLimit(base, find('lim'), '_') };
    case 'limUpp':
      return { text: addLimit(base, find('lim'), '^') };
    case 'bar':
      return { text: `\\${properties.get('pos') === 'top' ? 'over' : 'under'}line{${base}}` };
    case 'acc':
    case 'groupChr': {
      const sign = properties.get('chr') ?? (name === 'acc' ? '\u0302' : '⏟');
      const accent = ACCENTS[sign];
      return {
        text: accent
          ? `${accent}{${base}}`
          : addLimit(base, sign, properties.get('pos') === 'top' ? '^' : '_'),
      };
    }
    case 'mr':
      // Typed ones were already escaped as \& in `add`, so this & still separates columns.
      return { text: list('e').join(' & ') };
    case 'm':
      return { text: `\\begin{matrix}${list('mr').join(' \\\\ ')}\\end{matrix}` };
    case 'eqArr':
      // In these lines the signs only say what stands below each other.
      return { text: `\\begin{gathered}${list('e').join(' \\\\ ').replaceAll('\\&', '')}\\end{gathered}` };
    default: {
      const [only, ...others] = parts;
      // Passes the pair up through an `e` for the brackets around it, unless something stands
      // beside it that \binom would drop.
      return { text: all, ...(only?.pair && others.length === 0 && { pair: only.pair }) };
    }
  }
}

/** A formula of Word as LaTeX, which models write themselves. */
export class WrittenFormula {
  private readonly open: OpenPart[] = [{ name: '', properties: new Map(), parts: [] }];
  /**
   * Counts the escaped text without the commands around it, so that WrittenText can check its
   * limit without writing the formula.
   */
  length = 0;

  begin(name: string, value = 'on'): void {
    // Properties stand in an element of their own within their part.
    const [owner, around] = [this.open.at(-2), this.open.at(-1)];
    // Has to come before the push: for a `type` in `fPr`, the last two are then `f` and `fPr`.
    if (around?.name.endsWith('Pr')) owner?.properties.set(name, value);
    this.open.push({ name, properties: new Map(), parts: [] });
  }

  add(text: string): void {
    const written = text.replace(UNSEEN, '').replace(/[{}$%&#]/g, '\\$&');
    if (written === '') return;
    this.length += written.length;
    this.open.at(-1)?.parts.push({ name: '', text: written });
  }

  end(): void {
    const part = this.open.pop();
    // Property elements leave no part behind, since their values are already with the owner.
    if (part && !part.name.endsWith('Pr'))
      this.open.at(-1)?.parts.push({ name: part.name, ...writePart(part) });
  }

  get text(): string {
    return this.open.flatMap(({ parts }) => parts.map(({ text }) => text)).join('');
  }
}
