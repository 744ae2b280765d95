const TEXT_FIELDS = `textarea, input:not([type='button'], [type='checkbox'], [type='color'], [type='file'],
  [type='image'], [type='radio'], [type='range'], [type='reset'], [type='submit'])`;

/** Whether keys pressed there belong to a text that the user writes, and to no shortcut. */
export function isEditableTarget(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches(TEXT_FIELDS));
}
