/**
 * Whether it is the second click of a double click, or a later one. That was meant for what stood here at the first:
 * it must not answer the question that the first has brought up, close what it has opened, or make one more.
 */
export const isRepeatedClick = ({ detail }: { detail: number }): boolean => detail > 1;
