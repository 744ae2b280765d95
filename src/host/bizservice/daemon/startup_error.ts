import type { AppLocale } from '../../../shared/api/locale';
import type { TrialEnd } from '../../call/install/update_trial';
import { truncateDaemonLogTail } from '../../common/daemon_text_masking';
import { daemonTexts } from '../../common/texts/daemon_texts';

const MESSAGE_TAIL_CHARS = 512;

const DISK_FULL = /\bENOSPC\b|no space left on device/i;
/**
 * Without permission a port can't be had either, which is another matter. A folder that is to be made with all those
 * above it is “missing” for Node where the file system is read-only.
 */
const NOT_WRITABLE =
  /\bEROFS\b|read-only file system|\bE(?:ACCES|PERM)\b.*, (?:mkdir|open|link|rename|copyfile)\b|\bENOENT\b.*, mkdir\b/i;

type DaemonFailurePhase = 'resolve-endpoint' | 'connect-startup' | 'runtime-exit' | 'auto-restart';

type DaemonFailureMetadata =
  | {
      category:
        | 'KEEPS_ENDING'
        | 'LOCK_CONFLICT'
        | 'DISK_FULL'
        | 'FOLDER_NOT_WRITABLE'
        | 'LOCK_ERROR'
        | 'TIMEOUT'
        | 'STARTUP_OR_CONNECTION_FAILURE';
    }
  | { category: 'EXITED_PREMATURELY'; code: string; signal: string }
  | { category: 'MODULE_NOT_FOUND'; module: string };

interface DaemonFailureLog {
  phase?: DaemonFailurePhase;
  name?: string;
  category: DaemonFailureMetadata['category'];
  code?: string;
  signal?: string;
  module?: string;
  messageTail?: string;
  stderrTail?: string;
}

interface DaemonFailureLogOptions {
  phase?: DaemonFailurePhase;
  error?: unknown;
}

/** The first marker that the message holds decides, wherever in the message it stands. */
function resolveStartupFailureMetadata(rawMessage: string): DaemonFailureMetadata {
  if (rawMessage.startsWith('The daemon keeps ending.')) return { category: 'KEEPS_ENDING' };
  if (rawMessage.includes('TESSARIN_DAEMON_LOCK_CONFLICT')) return { category: 'LOCK_CONFLICT' };
  // These stop the daemon at whatever it does first, so they come before what that was.
  if (DISK_FULL.test(rawMessage)) return { category: 'DISK_FULL' };
  if (NOT_WRITABLE.test(rawMessage)) return { category: 'FOLDER_NOT_WRITABLE' };
  if (rawMessage.includes('TESSARIN_DAEMON_LOCK_ERROR')) return { category: 'LOCK_ERROR' };
  if (rawMessage.includes('timed out')) return { category: 'TIMEOUT' };
  if (/exited prematurely|Prematurely|terminated unexpectedly/.test(rawMessage)) {
    const [, code = 'unknown', signal = 'none'] = /code=(\d+|null)\s+signal=(\w+)/.exec(rawMessage) ?? [];
    return { category: 'EXITED_PREMATURELY', code, signal };
  }
  const module = /Cannot find module '([\w@./-]+)'/.exec(rawMessage)?.[1];
  return module ? { category: 'MODULE_NOT_FOUND', module } : { category: 'STARTUP_OR_CONNECTION_FAILURE' };
}

/** Splits a failure's own sentence from the daemon's output that it quotes. */
function extractDaemonStderrSummary(rawMessage: string): { message: string; summary: string } {
  const message = rawMessage.trim();
  const details = /(?:^|\s)Details:\s*/.exec(message);
  if (!details) return { message, summary: '' };
  return {
    message: message.slice(0, details.index).trim(),
    summary: truncateDaemonLogTail(message.slice(details.index + details[0].length)),
  };
}

function describe(failure: DaemonFailureMetadata, locale: AppLocale | undefined): string {
  const texts = daemonTexts(locale);
  switch (failure.category) {
    case 'KEEPS_ENDING':
      return texts.keepsEnding;
    case 'LOCK_CONFLICT':
      return texts.portTaken;
    case 'DISK_FULL':
      return texts.diskFull;
    case 'FOLDER_NOT_WRITABLE':
      return texts.folderNotWritable;
    case 'LOCK_ERROR':
      return texts.portUnusable;
    case 'TIMEOUT':
      return texts.startedTooSlowly;
    case 'EXITED_PREMATURELY':
      return texts.exited(failure.code, failure.signal);
    case 'MODULE_NOT_FOUND':
      return texts.lacksModule(failure.module);
    case 'STARTUP_OR_CONNECTION_FAILURE':
      return texts.notStarted;
  }
}

/** The text for the user: what happened, and the masked end of what the daemon printed. */
export function classifyDaemonStartupError(
  rawMessage: string | null | undefined,
  locale?: AppLocale,
): string {
  if (!rawMessage) return daemonTexts(locale).notStartedForUnknownReason;
  const failure = resolveStartupFailureMetadata(rawMessage);
  const { message, summary: details } = extractDaemonStderrSummary(rawMessage);
  const summary =
    details || failure.category !== 'STARTUP_OR_CONNECTION_FAILURE'
      ? details
      : truncateDaemonLogTail(message, MESSAGE_TAIL_CHARS);
  const text = describe(failure, locale);
  return summary ? `${text}\n${daemonTexts(locale).details}${summary}` : text;
}

/** The verdict of a failed start on the update that brought the daemon. */
export function judgeFailedDaemon(rawMessage: string): TrialEnd {
  switch (resolveStartupFailureMetadata(rawMessage).category) {
    case 'DISK_FULL':
    case 'FOLDER_NOT_WRITABLE':
    case 'LOCK_CONFLICT':
    case 'LOCK_ERROR':
      return 'unused'; // Any daemon would have failed there.
    case 'TIMEOUT':
      return 'doubtful';
    default:
      return 'failed';
  }
}

export function buildDaemonStartupFailureLog(
  rawMessage: string,
  options: DaemonFailureLogOptions = {},
): DaemonFailureLog {
  const { message, summary } = extractDaemonStderrSummary(rawMessage);
  const { category, ...fields } = resolveStartupFailureMetadata(rawMessage);
  const messageTail = truncateDaemonLogTail(message || rawMessage, MESSAGE_TAIL_CHARS);
  return {
    ...(options.phase && { phase: options.phase }),
    ...(options.error instanceof Error && { name: options.error.name }),
    category,
    ...fields,
    ...(messageTail && { messageTail }),
    ...(summary && { stderrTail: summary }),
  };
}

export function logDaemonStartupFailure(rawMessage: string, options?: DaemonFailureLogOptions): void {
  console.error('[DAEMON_STARTUP_FAILURE]', buildDaemonStartupFailureLog(rawMessage, options));
}
