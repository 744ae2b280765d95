const pad = (value: number) => String(value).padStart(2, '0');

/** As much of the date as today leaves open; empty when there is no such time. */
export function formatVersionTime(unixMs: number | undefined, now = new Date()): string {
  const time = new Date(unixMs ?? Number.NaN);
  if (Number.isNaN(time.getTime())) return '';
  const clock = `${pad(time.getHours())}:${pad(time.getMinutes())}`;
  const day = `${pad(time.getMonth() + 1)}/${pad(time.getDate())}`;
  if (time.toDateString() === now.toDateString()) return clock;
  const year = String(time.getFullYear()).padStart(4, '0');
  return time.getFullYear() === now.getFullYear() ? `${day} ${clock}` : `${year}/${day} ${clock}`;
}
