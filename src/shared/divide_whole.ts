import { sum } from './sum';

/** Divides a whole number in proportion to the weights, so that the parts are whole and add up to it. */
export function divideWhole(whole: number, weights: readonly number[]): number[] {
  const total = sum(weights);
  const exact = weights.map((weight) => (weight * whole) / total);
  const parts = exact.map(Math.floor);
  // The rest goes to the largest remainders.
  const byRemainder = exact
    .map((part, index) => ({ index, remainder: part - Math.floor(part) }))
    .sort((left, right) => right.remainder - left.remainder);
  for (const { index } of byRemainder.slice(0, whole - sum(parts))) parts[index] = (parts[index] ?? 0) + 1;
  return parts;
}
