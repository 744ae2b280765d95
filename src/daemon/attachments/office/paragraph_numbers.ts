import { isOn, readXml, valueIn } from './read_xml';
import { showCount } from './shown_count';

/** Word knows no more levels, and no longer texts around a number. */
const [MOST_LEVELS, LONGEST_TEXT] = [9, 255];
/** Each style may be based on another one; in odd files they are so in a circle. */
const MOST_STYLES = 20;

class Level {
  start = 0;
  form = 'decimal';
  /** In it `%1` stands for the number of the first level. */
  text = '';
  /** Paragraphs of this style have this level. */
  style: string | null = null;
  /** It begins anew after a paragraph of one of so many first levels. */
  restartsAfter: number;
  hasDigitsOnly = false;
  end = ' ';

  constructor(index: number) {
    this.restartsAfter = index;
  }

  note(name: string, value: string | undefined): void {
    if (name === 'start') this.start = Number(value) || 0;
    if (name === 'numFmt') this.form = value ?? '';
    if (name === 'lvlText') this.text = (value ?? '').slice(0, LONGEST_TEXT);
    if (name === 'pStyle') this.style = value ?? null;
    if (name === 'lvlRestart') this.restartsAfter = Math.min(this.restartsAfter, Number(value) || 0);
    if (name === 'isLgl') this.hasDigitsOnly = isOn(value ?? 'on');
    if (name === 'suff' && value === 'nothing') this.end = '';
  }
}

/** Lists of one kind go on counting where the one before has ended. */
class Kind {
  readonly levels = new Map<number, Level>();
  readonly counts = new Map<number, number>();
  /** The style whose levels it has. */
  link = '';
}

class List {
  kind = new Kind();
  /** Where they differ from those of its kind. */
  readonly levels = new Map<number, Level>();
  /** What its own first paragraphs begin with. */
  readonly starts = new Map<number, number>();
  readonly begun = new Set<number>();

  levelAt(index: number): Level | undefined {
    return this.levels.get(index) ?? this.kind.levels.get(index);
  }

  startAt(index: number): number {
    return this.starts.get(index) ?? this.levelAt(index)?.start ?? 0;
  }

  /** The level that paragraphs of a style have in this list. */
  findLevel(style = ''): number | undefined {
    return [...Array(MOST_LEVELS).keys()].find((index) => this.levelAt(index)?.style === style);
  }
}

function readLists(part: Uint8Array | undefined): Map<string, List> {
  const [kinds, kindsOfStyles] = [new Map<string, Kind>(), new Map<string, Kind>()];
  const lists = new Map<string, List>();
  let kind = new Kind();
  let list: List | null = null;
  let index = 0;
  let level = new Level(index);
  readXml(part, {
    open(name, attributes) {
      const value = valueIn(attributes, 'val');
      if (name === 'abstractNum') {
        kind = new Kind();
        kinds.set(valueIn(attributes, 'abstractNumId') ?? '', kind);
      } else if (name === 'num') {
        list = new List();
        lists.set(valueIn(attributes, 'numId') ?? '', list);
      } else if (name === 'lvlOverride') index = Number(valueIn(attributes, 'ilvl'));
      else if (name === 'lvl') {
        index = Number(valueIn(attributes, 'ilvl'));
        level = new Level(index);
        if (index < MOST_LEVELS) (list ?? kind).levels.set(index, level);
      } else if (name === 'abstractNumId' && list) list.kind = kinds.get(value ?? '') ?? kind;
      else if (name === 'startOverride') list?.starts.set(index, Number(value) || 0);
      else if (name === 'styleLink') kindsOfStyles.set(value ?? '', kind);
      else if (name === 'numStyleLink') kind.link = value ?? '';
      else level.note(name, value);
    },
  });
  for (const each of lists.values()) each.kind = kindsOfStyles.get(each.kind.link) ?? each.kind;
  return lists;
}

/** What the properties of a paragraph or a style say of its number. */
export class Numbered {
  /** That of a paragraph, or the one that a style is based on. */
  style: string | undefined;
  list: string | undefined;
  level: number | undefined;
  /** The end of the paragraph was deleted or moved away: the next one goes on with its text, and has the number. */
  runsOn = false;
  /** Its end is hidden, and it isn't counted when all of it is. */
  isHidden = false;

  note(name: string, value: string | undefined): void {
    if (name === 'pStyle' || name === 'basedOn') this.style = value;
    if (name === 'numId') this.list = value;
    if (name === 'ilvl') this.level = Number(value);
    if (name === 'del' || name === 'moveFrom') this.runsOn = true;
    if (name === 'vanish') this.isHidden = isOn(value ?? 'on');
  }
}

function readStyles(part: Uint8Array | undefined): Map<string, Numbered> {
  const styles = new Map<string, Numbered>();
  let style = new Numbered();
  readXml(part, {
    open(name, attributes) {
      if (name === 'style') {
        style = new Numbered();
        styles.set(valueIn(attributes, 'styleId') ?? '', style);
      }
      style.note(name, valueIn(attributes, 'val'));
    },
  });
  return styles;
}

/** The numbers of the paragraphs in a Word file, which doesn't hold them: whoever shows it counts. */
export class ParagraphNumbers {
  private readonly lists: ReadonlyMap<string, List>;
  private readonly styles: ReadonlyMap<string, Numbered>;

  constructor(numbering: Uint8Array | undefined, styles: Uint8Array | undefined) {
    this.lists = readLists(numbering);
    this.styles = readStyles(styles);
  }

  /** What stands before the next paragraph. */
  next(paragraph: Numbered): string {
    const sources = [paragraph];
    for (let { style } = paragraph; style !== undefined && sources.length < MOST_STYLES; ) {
      const source = this.styles.get(style);
      if (source) sources.push(source);
      style = source?.style;
    }
    const list = this.lists.get(sources.find((source) => source.list !== undefined)?.list ?? '');
    if (!list) return '';
    const indexes = sources.map((source) => source.level ?? list.findLevel(source.style));
    const index = indexes.find((known) => known !== undefined) ?? 0;
    const level = list.levelAt(index);
    return level ? this.count(list, level, index) : '';
  }

  private count(list: List, level: Level, index: number): string {
    const { counts } = list.kind;
    for (let above = 0; above < index; above += 1)
      if (!counts.has(above)) counts.set(above, list.startAt(above));
    const isFirst = list.starts.has(index) && !list.begun.has(index);
    const before = isFirst ? undefined : counts.get(index);
    list.begun.add(index);
    counts.set(index, before === undefined ? list.startAt(index) : before + 1);
    for (let below = index + 1; below < MOST_LEVELS; below += 1)
      if (index < (list.levelAt(below)?.restartsAfter ?? 0)) counts.delete(below);
    if (level.form === 'bullet') return '';
    let isKnown = true;
    const text = level.text.replace(/%([1-9])/g, (_, digit) => {
      const shown = Number(digit) - 1;
      const form = list.levelAt(shown)?.form ?? 'decimal';
      const isInDigits = level.hasDigitsOnly && form !== 'decimalZero';
      const count = showCount(counts.get(shown) ?? 0, isInDigits ? 'decimal' : form);
      isKnown &&= count !== null;
      return count ?? '';
    });
    // A number that the reader doesn't see would mislead.
    return isKnown && text !== '' ? text + level.end : '';
  }
}
