/** Nothing has happened at a time that lies ahead: it was written down by a clock that has been put right since. */
export const pastTime = (unixMs: number | null | undefined): number =>
  unixMs && unixMs <= Date.now() ? unixMs : 0;
