import { useEffect, useState } from 'react';
import { inLocale } from '../texts/bilingual_text';
import { notify } from './notify';

/** So long nobody wonders whether anything happens. */
const PATIENCE_MS = 4000;

/** Says of a save that hangs that it does, until it has ended. */
export function useSlowSaveNotice(isSaving: boolean): void {
  useEffect(() => {
    if (!isSaving) return;
    let notice: string | number | undefined;
    const timer = setTimeout(() => {
      notice = notify.lasting(
        inLocale({
          zh: '仍在保存：守护进程尚未回应。',
          en: 'Still saving: the daemon hasn’t answered yet.',
        }),
      );
    }, PATIENCE_MS);
    return () => {
      clearTimeout(timer);
      if (notice !== undefined) notify.dismiss(notice);
    };
  }, [isSaving]);
}

/** Whether what a control has begun is still being saved. */
export function useSaving(): [isSaving: boolean, follow: (work: unknown) => void] {
  const [running, setRunning] = useState(0);
  const isSaving = running > 0;
  useSlowSaveNotice(isSaving);
  const follow = (work: unknown) => {
    if (!(work instanceof Promise)) return;
    setRunning((count) => count + 1);
    const end = () => setRunning((count) => count - 1);
    work.then(end, end);
  };
  return [isSaving, follow];
}
