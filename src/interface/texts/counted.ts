/** "1 file", "2 files": English needs two forms where Chinese has one. */
export const counted = (count: number | string, one: string, many = `${one}s`): string =>
  `${count} ${String(count) === '1' ? one : many}`;
