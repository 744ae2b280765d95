import type { KeyboardEvent } from 'react';
import { isComposingKey } from '../composer/draft/text_fields';

interface FieldKeyActions {
  onEnter?: (field: HTMLElement) => void;
  onEscape?: (field: HTMLElement) => void;
}

/**
 * Handles Enter and Escape in a field. Neither reaches the page around it, where Escape stops whoever is at work;
 * an input method keeps its own.
 */
export const fieldKeys =
  ({ onEnter, onEscape }: FieldKeyActions) =>
  (event: KeyboardEvent<HTMLElement>): void => {
    if (isComposingKey(event.nativeEvent)) return;
    const act = { Enter: onEnter, Escape: onEscape }[event.key];
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    act(event.currentTarget);
  };
