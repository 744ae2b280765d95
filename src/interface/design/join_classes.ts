import { clsx } from 'clsx';

/**
 * One class text of classes that never set the same thing. What the window's first picture shows takes this one:
 * `mergeClasses` costs more time than all its buttons together.
 */
export const joinClasses = clsx;
