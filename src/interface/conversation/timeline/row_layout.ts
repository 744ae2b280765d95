/** A row's place in the list. */
export interface VirtualItem {
  index: number;
  key: string;
  start: number;
  size: number;
  end: number;
}

/** Rows from `first` to `last`, both included; none when `last` is smaller. */
export interface RowRange {
  first: number;
  last: number;
}

export const rowsWithin = ({ first, last }: RowRange): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, place) => first + place);

/** Row `i` reaches from offset `i` to offset `i + 1`, so the last one is the height of them all. */
export function stackRows(sizes: readonly number[]): Float64Array {
  const offsets = new Float64Array(sizes.length + 1);
  let end = 0;
  sizes.forEach((size, index) => {
    end += size;
    offsets[index + 1] = end;
  });
  return offsets;
}

/** The first index in a sorted list whose value is greater. */
function indexAbove(values: Float64Array, value: number): number {
  let low = 0;
  let high = values.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if ((values[middle] ?? 0) > value) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** The rows between two heights. */
export function findRows(offsets: Float64Array, top: number, bottom: number): RowRange {
  const end = offsets.length - 2;
  const first = Math.min(Math.max(0, indexAbove(offsets, top) - 1), Math.max(0, end));
  return { first, last: Math.min(end, Math.max(first, indexAbove(offsets, bottom) - 1)) };
}
