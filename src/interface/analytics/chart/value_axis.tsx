interface ValueAxisProps {
  plot: { left: number; right: number };
  /** The lowest one, the ground of the chart, is drawn through. */
  values: readonly number[];
  yOf(value: number): number;
  labelOf(value: number): string;
}

/** A line across the chart for each value, with the value before it. */
export function ValueAxis({ plot, values, yOf, labelOf }: ValueAxisProps) {
  return values.map((value) => {
    const y = Math.round(yOf(value)) + 0.5;
    return (
      <g key={value}>
        <line
          x1={plot.left}
          x2={plot.right}
          y1={y}
          y2={y}
          className={value === 0 ? 'stroke-border' : 'stroke-border-subtle'}
          strokeDasharray={value === 0 ? undefined : '3 3'}
        />
        <text x={plot.left - 8} y={y} dy="0.32em" textAnchor="end" className="fill-muted-foreground">
          {labelOf(value)}
        </text>
      </g>
    );
  });
}
