import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';
import { designTokens, opacitySteps, sizeTokens, stackingLayers } from './design_tokens';

// Without the names of our own sizes the merger would keep `h-control-md` beside `h-control-sm`.
const mergeUtilities = extendTailwindMerge({
  extend: {
    theme: designTokens,
    classGroups: {
      w: [{ w: sizeTokens.width }],
      'min-w': [{ 'min-w': sizeTokens['min-width'] }],
      'max-w': [{ 'max-w': sizeTokens['max-width'] }],
      h: [{ h: sizeTokens.height }],
      'min-h': [{ 'min-h': sizeTokens['min-height'] }],
      'max-h': [{ 'max-h': sizeTokens['max-height'] }],
      opacity: [{ opacity: opacitySteps }],
      z: [{ z: stackingLayers }],
    },
  },
});

/** One class text; of classes that set the same thing, the last one stays. */
export function mergeClasses(...values: ClassValue[]): string {
  return mergeUtilities(clsx(values));
}
