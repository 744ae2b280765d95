/*
 * Turns three streams of DevTools events from a page, console calls, uncaught exceptions and log
 * entries, into console lines of one shape, and gives each to a callback as it arrives. Levels
 * outside the table count as info. The browser counts lines from zero, so one is added, which
 * leaves 0 to mean that the line is unknown.
 */
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { ConsoleLine } from '../../page_port';

const LEVELS: Partial<Record<string, ConsoleLine['level']>> = {
  debug: 'debug',
  verbose: 'debug',
  warning: 'warn',
  error: 'error',
  assert: 'error',
};
/** The browser keeps what was logged, with every object in it, until it is told to let go. */
const KEPT_LINES = 100;

function textOf(value: Protocol.Runtime.RemoteObject): string {
  if (value.type === 'string') return value.value;
  // An undefined value has neither preview nor description, so String makes it "undefined".
  if (value.subtype === 'error' || !value.preview) return value.description ?? String(value.value);
  const { properties, subtype, overflow } = value.preview;
  const members = properties.map(({ name, value: text }) =>
    subtype === 'array' ? text : `${name}: ${text}`,
  );
  // The preview holds only some of the members, so an array may read [1, 2, …].
  if (overflow) members.push('…');
  return subtype === 'array' ? `[${members.join(', ')}]` : `{${members.join(', ')}}`;
}

/** Hands every line of a page's console on, its uncaught errors and the browser's own complaints included. */
export function watchConsole(session: CDPSession, onLine: (line: ConsoleLine) => void): void {
  let keptLines = 0;
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const frame = stackTrace?.callFrames[0];
    onLine({
      level: LEVELS[type] ?? 'info',
      message: args.map(textOf).join(' '),
      sourceUrl: frame?.url ?? '',
      line: frame ? frame.lineNumber + 1 : 0,
    });
    // Only console calls count here: the hundredth sets the count back to zero and has the browser
    // drop its entries, after its own line was handed on.
    keptLines += 1;
    if (keptLines < KEPT_LINES) return;
    keptLines = 0;
    session.send('Runtime.discardConsoleEntries').catch(() => undefined);
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    const { exception, text, url, lineNumber } = exceptionDetails;
    onLine({
      level: 'error',
      message: exception?.description ?? `${text} ${exception ? textOf(exception) : ''}`.trim(),
      sourceUrl: url ?? '',
      line: lineNumber + 1,
    });
  });
  session.on('Log.entryAdded', ({ entry }) => {
    onLine({
      level: LEVELS[entry.level] ?? 'info',
      message: entry.text,
      sourceUrl: entry.url ?? '',
      line: entry.lineNumber === undefined ? 0 : entry.lineNumber + 1,
    });
  });
}
