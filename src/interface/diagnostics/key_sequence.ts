import { isEditableTarget } from '../design/editable_target';

/** Switches debug mode, typed anywhere outside a text field. */
const DEBUG_KEY_SEQUENCE: readonly string[] = [
  'ArrowRight',
  'ArrowLeft',
  'ArrowDown',
  'ArrowUp',
  'ArrowRight',
  'ArrowLeft',
  'ArrowDown',
  'ArrowUp',
];

function isPlainKeydown(event: KeyboardEvent): boolean {
  return !(
    event.defaultPrevented ||
    event.isComposing ||
    event.repeat ||
    event.ctrlKey ||
    event.metaKey ||
    event.altKey ||
    event.shiftKey ||
    isEditableTarget(event.target)
  );
}

export class KeySequenceMatcher {
  private matched = 0;

  constructor(readonly sequence: readonly string[] = DEBUG_KEY_SEQUENCE) {}

  get progress(): number {
    return this.matched;
  }

  reset(): void {
    this.matched = 0;
  }

  /** Whether this key completes the sequence. Keys that are not meant for it change nothing. */
  push(event: KeyboardEvent): boolean {
    if (this.sequence.length === 0 || !isPlainKeydown(event)) return false;
    if (event.key === this.sequence[this.matched]) this.matched += 1;
    else this.matched = event.key === this.sequence[0] ? 1 : 0;
    if (this.matched < this.sequence.length) return false;
    this.reset();
    return true;
  }
}
