/*
 * Renders any list of rows as a table whose columns say how to draw their cells, and offers a
 * two-line cell for them. Only the first rows are drawn; a button below raises the limit step by
 * step until none are hidden. The rows are shown in the order given, so sorting and filtering are
 * up to the caller. The table scrolls sideways inside its own focusable section.
 */
import { type ComponentProps, type ReactNode, useState } from 'react';
import { Button } from '../../design/button';
import { mergeClasses } from '../../design/merge_classes';
import { useAnalyticsTexts } from '../analytics_texts';

export interface TableColumn<Row> {
  /**
   * Also the React key of the header and of each cell in a row, so two columns of one table need
   * different titles.
   */
  title: string;
  cell(row: Row): ReactNode;
  /** Figures stand below each other by their last digit. */
  isFigure?: boolean;
  /**
   * Applies to the body cells only; the header cell doesn't get it.
   */
  className?: string;
}

/**
 * The template key lets callers pass data attributes in an object literal, which the plain props
 * of a row would reject. Children and ref are left out, as the table fills the rows itself.
 */
type RowProps = Omit<ComponentProps<'tr'>, 'children' | 'ref'> & { [name: `data-${string}`]: unknown };

interface DataTableProps<Row> {
  /** The table's subject, for those who don't see the heading above it. */
  label: string;
  columns: readonly TableColumn<Row>[];
  rows: readonly Row[];
  /**
   * Should stay with its row when the order changes; a key made of the index alone would tie
   * React's state to the place instead.
   */
  rowKey(row: Row, index: number): string;
  rowProps?(row: Row): RowProps;
  emptyText: string;
  testid?: string;
}

/** Thousands of rows would hold up the page, and nobody reads them at once. */
const FIRST_ROWS = 100;
/**
 * Added with each press. Of 750 rows 100 are shown, then 600, then all.
 */
const MORE_ROWS = 500;

export function DataTable<Row>({
  label,
  columns,
  rows,
  rowKey,
  rowProps,
  emptyText,
  testid,
}: DataTableProps<Row>) {
  const texts = useAnalyticsTexts();
  // The limit belongs to the mounted table and not to its rows: new rows keep a limit that was
  // raised before.
  const [rowLimit, setRowLimit] = useState(FIRST_ROWS);
  // Zero or negative once all rows fit, which hides the button.
  const hiddenCount = rows.length - rowLimit;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no pointer scrolls with the keyboard.
    <section aria-label={label} tabIndex={0} className="overflow-x-auto outline-offset-[-2px]">
      <table data-testid={testid} className="w-full border-collapse text-left text-xs">
        <thead className="border-border-subtle border-b bg-muted/subtle text-muted-foreground">
          <tr>
            {columns.map(({ title, isFigure }) => (
              <th
                key={title}
                scope="col"
                className={mergeClasses(
                  'whitespace-nowrap px-card-pad-sm py-control-tight font-medium first:pl-panel last:pr-panel',
                  isFigure && 'text-right',
                )}
              >
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="divide-y divide-border-subtle">
          {rows.slice(0, rowLimit).map((row, index) => {
            // The class is taken out because the rest is spread after className; left in, it would
            // replace the merged classes, hover colour included.
            const { className, ...props } = rowProps?.(row) ?? {};
            return (
              <tr
                key={rowKey(row, index)}
                className={mergeClasses('transition-colors hover:bg-muted/subtle', className)}
                {...props}
              >
                {columns.map(({ title, cell, isFigure, className: cellClass }) => (
                  <td
                    key={title}
                    className={mergeClasses(
                      'px-card-pad-sm py-card-pad-sm align-middle first:pl-panel last:pr-panel',
                      isFigure && 'whitespace-nowrap text-right tabular-nums',
                      cellClass,
                    )}
                  >
                    {cell(row)}
                  </td>
                ))}
              </tr>
            );
          })}
          {rows.length === 0 && (
            <tr>
              <td colSpan={columns.length} className="px-panel py-section text-center text-muted-foreground">
                {emptyText}
              </td>
            </tr>
          )}
        </tbody>
      </table>
      {hiddenCount > 0 && (
        <Button
          variant="ghost"
          size="sm"
          testid="data-table-more"
          className="sticky left-0 w-full"
          onClick={() => setRowLimit(rowLimit + MORE_ROWS)}
        >
          {texts.moreRows(Math.min(hiddenCount, MORE_ROWS), rows.length)}
        </Button>
      )}
    </section>
  );
}

/** Two lines in one cell: a name and what it belongs to. */
export function TwoLines({ first, second }: { first: ReactNode; second: ReactNode }) {
  // Both lines are cut off when too long, so plain text is repeated as a tooltip. Other nodes get
  // none, since a title attribute can hold only text.
  return (
    <div className="flex max-w-[max(15rem,25vw)] flex-col">
      <span className="truncate font-medium" title={typeof first === 'string' ? first : undefined}>
        {first}
      </span>
      <span
        className="truncate text-2xs text-muted-foreground"
        title={typeof second === 'string' ? second : undefined}
      >
        {second}
      </span>
    </div>
  );
}
