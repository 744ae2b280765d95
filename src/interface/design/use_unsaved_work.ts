import { createContext, use, useEffect, useRef } from 'react';
import { type UnsavedWork, unsavedWork } from './unsaved_work';

/**
 * The screen around a form, by its route, where that screen stays alive behind others. Any other one is gone with its
 * route.
 */
export const UnsavedWorkArea = createContext('page');

/** For as long as the component is there, the window asks before it takes away what stands in it. */
export function useUnsavedWork(work: Omit<UnsavedWork, 'area'> & Partial<Pick<UnsavedWork, 'area'>>): void {
  const areaAround = use(UnsavedWorkArea);
  const { area = areaAround } = work;
  const latest = useRef(work);
  latest.current = work;
  useEffect(
    () =>
      unsavedWork.report({
        area,
        getName: () => latest.current.getName(),
        hasChanges: () => latest.current.hasChanges(),
        isSaving: () => latest.current.isSaving?.() ?? false,
      }),
    [area],
  );
}
