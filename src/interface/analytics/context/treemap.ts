interface TreemapEntry {
  id: string;
  tokens: number;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

const nowhere: Rectangle = { x: 0, y: 0, width: 0, height: 0 };

interface Area<Entry> {
  entry: Entry;
  size: number;
}

const sizeOf = (row: readonly Area<unknown>[]): number => row.reduce((total, { size }) => total + size, 0);

/** How far the most stretched tile of a row is from a square. */
function worstRatio(row: readonly Area<unknown>[], side: number): number {
  const total = sizeOf(row);
  const sizes = row.map(({ size }) => size);
  return Math.max(
    (side ** 2 * Math.max(...sizes)) / total ** 2,
    total ** 2 / (side ** 2 * Math.min(...sizes)),
  );
}

/**
 * Tiles as large as their tokens and as square as they get. The placed ones come first, the largest before the
 * others; entries without tokens have no place.
 */
export function layoutContextTreemap<Entry extends TreemapEntry>(
  entries: readonly Entry[],
  width: number,
  height: number,
): { entry: Entry; place: Rectangle }[] {
  const total = entries.reduce((tokens, entry) => tokens + entry.tokens, 0);
  const areas = entries
    .filter(({ tokens }) => tokens > 0)
    .map((entry) => ({ entry, size: (entry.tokens / total) * width * height }))
    .sort((left, right) => right.size - left.size || (left.entry.id < right.entry.id ? -1 : 1));
  const placed: { entry: Entry; place: Rectangle }[] = [];
  let free: Rectangle = { x: 0, y: 0, width, height };

  /** Cuts a strip off the free rectangle along its shorter side and divides it. */
  function place(row: readonly Area<Entry>[]): void {
    const isAcross = free.width < free.height;
    const [along, depth] = isAcross ? [free.width, free.height] : [free.height, free.width];
    // Rounding can leave nothing of the free rectangle for the last hair.
    const thickness = along > 0 ? Math.min(depth, sizeOf(row) / along) : 0;
    let offset = 0;
    for (const { entry, size } of row) {
      const length = thickness > 0 ? size / thickness : 0;
      placed.push({
        entry,
        place: isAcross
          ? { x: free.x + offset, y: free.y, width: length, height: thickness }
          : { x: free.x, y: free.y + offset, width: thickness, height: length },
      });
      offset += length;
    }
    free = isAcross
      ? { ...free, y: free.y + thickness, height: free.height - thickness }
      : { ...free, x: free.x + thickness, width: free.width - thickness };
  }

  let row: Area<Entry>[] = [];
  for (const area of areas) {
    const side = Math.min(free.width, free.height);
    if (row.length > 0 && worstRatio([...row, area], side) > worstRatio(row, side)) {
      place(row);
      row = [];
    }
    row.push(area);
  }
  if (row.length > 0) place(row);
  const unplaced = entries.filter(({ tokens }) => tokens <= 0).map((entry) => ({ entry, place: nowhere }));
  return [...placed, ...unplaced];
}

const GAP = 0.6;

/** Leaves a thin gap between neighbours; a tiny tile keeps most of its size. Everything in percent. */
export function insetTreemapTile({ x, y, width, height }: Rectangle): Rectangle {
  const [across, down] = [Math.min(GAP, width / 4), Math.min(GAP, height / 4)];
  return { x: x + across / 2, y: y + down / 2, width: width - across, height: height - down };
}
