/** Word has no more columns. */
const MOST_COLUMNS = 63;
/** Stands behind a cell for each further column that it takes, as long as the table isn't whole. No file holds this sign. */
const JOINED = '\0';

/** The lines of a table, in which a cell may take several columns. */
export class WrittenTable {
  private lines = '';
  /** How many the open cell takes. */
  private span = 1;
  private row: string[] = [];
  private columnsOfRow = 0;
  private columns = 0;
  private mostCells = 0;

  get length(): number {
    return this.lines.length;
  }

  joinColumns(count: number): void {
    this.span = Math.min(Math.max(count, 1), MOST_COLUMNS + 1) || 1;
  }

  addCell(text: string): void {
    this.row.push(text + JOINED.repeat(this.span - 1));
    this.columnsOfRow += this.span;
    this.span = 1;
  }

  endRow(): void {
    this.lines += `${this.row.join(' | ')}\n`;
    this.columns = Math.max(this.columns, this.columnsOfRow);
    this.mostCells = Math.max(this.mostCells, this.row.length);
    this.row = [];
    this.columnsOfRow = 0;
  }

  /** Forms are often drawn on a fine grid, whose columns say nothing: no row has a cell in each of them. */
  end(): string {
    return this.lines.replaceAll(JOINED, this.mostCells === this.columns ? ' | ' : '');
  }
}
