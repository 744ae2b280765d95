interface FiguresTableProps {
  caption: string;
  /** The head of the first column, and of one for each series. */
  columns: readonly string[];
  rows: readonly { key: string | number; cells: readonly string[] }[];
}

/** A chart's figures, for those who can't see it. */
export function FiguresTable({ caption, columns, rows }: FiguresTableProps) {
  return (
    // A table keeps its own size, so it has to be hidden in a box.
    <div className="sr-only">
      <table>
        <caption>{caption}</caption>
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column} scope="col">
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ key, cells: [head, ...cells] }) => (
            <tr key={key}>
              <th scope="row">{head}</th>
              {cells.map((cell, index) => (
                <td key={columns[index + 1]}>{cell}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
