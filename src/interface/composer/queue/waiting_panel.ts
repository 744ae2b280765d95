/** The look of what waits above the composer. */
export const waitingPanelClass = `mb-item-gap grid min-w-none gap-stack rounded-xl border border-border-subtle bg-card px-card-compact
  py-card-pad-sm`;
