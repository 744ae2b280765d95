/*
 * Takes the console lines that a page reports and hands them to the log. Errors are written at
 * once, other lines wait in a short queue where equal neighbours merge. Each call has its own
 * queue and timer, and the page's end empties the queue.
 */
import type { ConsoleLine, PagePort } from '../../platform/page_port';
import { writeLine } from './logger';

const RENDERER_CONSOLE_COALESCE_MS = 24;

type WriteLine = typeof writeLine;

/** Writes a page's console into the log; consecutive repeats become one line with a count. */
export function captureRendererConsole(
  page: Pick<PagePort, 'consoleLine' | 'destroyed'>,
  write: WriteLine = writeLine,
): void {
  let queue: { line: ConsoleLine; count: number }[] = [];
  let mergeTimer: NodeJS.Timeout | undefined;

  const record = (line: ConsoleLine, count: number) =>
    write(line.level, 'renderer', count > 1 ? `${line.message} (×${count})` : line.message, {
      line: line.line,
      source: line.sourceUrl || undefined,
    });

  const flush = () => {
    clearTimeout(mergeTimer);
    mergeTimer = undefined;
    // The queue is exchanged before anything is written, so a line that a write sets off lands in
    // the new one.
    const items = queue;
    queue = [];
    for (const { line, count } of items) record(line, count);
  };

  page.consoleLine.subscribe((line) => {
    if (line.level === 'error') {
      // What waits goes first, so the log keeps the page's own order.
      flush();
      record(line, 1);
      return;
    }
    const last = queue.at(-1);
    if (last && isSameLine(last.line, line)) last.count += 1;
    else queue.push({ line, count: 1 });
    // Later lines don't restart the timer, so steady output can't put off the writing.
    mergeTimer ??= setTimeout(flush, RENDERER_CONSOLE_COALESCE_MS).unref();
  });
  page.destroyed.subscribe(flush);
}

function isSameLine(first: ConsoleLine, second: ConsoleLine): boolean {
  return (
    first.level === second.level &&
    first.message === second.message &&
    first.line === second.line &&
    first.sourceUrl === second.sourceUrl
  );
}
