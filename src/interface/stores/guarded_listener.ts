import { warnInDebugMode } from './debug_mode';

/** A listener whose failure stays its own, so that the others are still told. */
export function guardListener<Values extends unknown[]>(
  listener: (...values: Values) => void,
): (...values: Values) => void {
  return (...values) => {
    try {
      listener(...values);
    } catch (error) {
      warnInDebugMode('[stores] a listener failed', error);
    }
  };
}
