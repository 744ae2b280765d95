/*
 * Checks, through the toasts that sonner still holds, which notices `tellDownload` leaves standing
 * after two beginnings and two endings.
 */
import { toast } from 'sonner';
import { expect, it } from 'vitest';
import { tellDownload } from './download_news';

it('lets the notice of a beginning go when that file is there, and no other one', () => {
  for (const name of ['a.txt', 'b.txt']) tellDownload({ kind: 'saving', name });
  tellDownload({ kind: 'saved', path: '/downloads/a (1).txt', name: 'a.txt' });
  // Without a name this looks up the empty one, so b.txt keeps its notice.
  tellDownload({ kind: 'saved', path: '/downloads/c.txt' });
  const shown = toast.getToasts().map((one) => 'description' in one && one.description);
  expect(shown.sort()).toEqual(['/downloads/a (1).txt', '/downloads/c.txt', 'b.txt']);
});
