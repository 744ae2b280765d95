import { readXml, valueIn } from './read_xml';

/** What the properties of a text say of its height and size, in half points. */
type Height = Map<string, string>;

const PROPERTIES = new Set(['vertAlign', 'position', 'sz']);
/** Words that stand higher do so beside a picture, and their digits are ordinary ones. */
const RAISED_BY_HAND = /^[-–−+()\dn]+$/;

function readStyles(part: Uint8Array | undefined): Map<string, Height> {
  const styles = new Map<string, Height>();
  let height: Height = new Map();
  readXml(part, {
    open(name, attributes) {
      const value = valueIn(attributes, 'val') ?? '';
      if (name === 'basedOn') for (const property of styles.get(value) ?? []) height.set(...property);
      if (PROPERTIES.has(name)) height.set(name, value);
      if (name !== 'style') return;
      height = new Map();
      styles.set(valueIn(attributes, 'styleId') ?? '', height);
    },
  });
  return styles;
}

/** Tells of the pieces that a text consists of which ones are raised: as such, by a style, or by hand. */
export class RaisedRuns {
  private readonly styles: ReadonlyMap<string, Height>;
  private run: Height = new Map();
  /** What the next ones are raised above. */
  private line: Height | null = null;

  constructor(styles?: Uint8Array) {
    this.styles = readStyles(styles);
  }

  note(name: string, value = ''): void {
    if (name === 'p') this.line = null;
    if (name === 'r') this.run = new Map();
    if (name === 'rStyle') this.run = new Map(this.styles.get(value));
    if (PROPERTIES.has(name)) this.run.set(name, value);
  }

  isRaised(text: string): boolean {
    const { run, line } = this;
    if (run.get('vertAlign') === 'superscript') return true;
    const rise = Number(run.get('position') ?? 0) - Number(line?.get('position') ?? 0);
    const size = Number(run.get('sz'));
    const isSmaller = size < Number(line?.get('sz') ?? Number.POSITIVE_INFINITY);
    if (line && isSmaller && rise >= size / 4 && RAISED_BY_HAND.test(text)) return true;
    if (!line || rise >= 0) this.line = run;
    return false;
  }
}
