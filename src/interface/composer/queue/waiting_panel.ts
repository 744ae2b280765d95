/** The look of what waits above the composer. */
export const waitingPanelClass = `mb-item-gap grid min-w-none grid-cols-1 gap-stack rounded-xl border border-border-subtle bg-card px-card-compact
  py-card-pad-sm`;
