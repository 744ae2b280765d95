/** Runs at most so many works at once; the others wait in the order in which they came. */
export function createConcurrencyLimit(slots: number) {
  const waiting: (() => void)[] = [];
  let freeSlots = slots;

  return async <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (freeSlots > 0) freeSlots -= 1;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await work();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else freeSlots += 1;
    }
  };
}
