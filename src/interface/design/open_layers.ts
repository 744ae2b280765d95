const DIALOG = '[role="dialog"][aria-modal="true"], [role="alertdialog"], [data-slot="dialog-content"]';
const LAYER = '[data-radix-popper-content-wrapper] [data-state="open"]';

export const isDialogOpen = (): boolean => document.querySelector(DIALOG) !== null;
/** A menu, a popover or the like. */
export const isLayerOpen = (): boolean => document.querySelector(LAYER) !== null;
