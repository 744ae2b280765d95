import { beginningOf } from '../limited_text';
import { isRecord, type JsonRecord } from './json_record';

/**
 * A failure's details beside its message. The message is for people and logs; whatever has to tell failures apart
 * reads the details, which cross the bridge with it.
 */
export interface FailureDetails {
  /** The most exact name that the failure has: `SESSION_BUSY`, `failed_precondition` or `ECONNRESET`. */
  code?: string;
  /** The HTTP status with which the daemon or another server refused. */
  status?: number;
  /** The message without what stands before it for the log, as the call, the status and the code. */
  explanation?: string;
}

/** Names that the host itself gives; the others are the daemon's and the system's. */
export const hostFailures = {
  /** There is no link to the daemon. */
  notConnected: 'DAEMON_NOT_CONNECTED',
  /** The daemon runs, but has let the time for its answer go by. */
  notAnswering: 'DAEMON_NOT_ANSWERING',
  /** A call was given up when its time was over. */
  timedOut: 'TIMED_OUT',
  /** A stream ended because its link, its daemon or its window has gone. */
  connectionLost: 'CONNECTION_LOST',
  /** The page runs outside the desktop, or in an older one. */
  noBridge: 'BRIDGE_UNAVAILABLE',
  missingFeature: 'MISSING_FEATURE',
  /** This version comes without the extension for the user's own browser. */
  noRelayExtension: 'RELAY_EXTENSION_SOURCE_NOT_FOUND',
  /** The system has no program that lets the user choose a folder. */
  noFolderDialog: 'NO_FOLDER_DIALOG',
  /** A stream ended in the middle of its turn, and nobody knows why. */
  unfinished: 'STREAM_UNFINISHED',
} as const;

/** Refusals of the daemon to which a screen has an answer of its own. */
export const daemonFailures = {
  noActiveTurn: 'NO_ACTIVE_TURN',
  sessionBusy: 'SESSION_BUSY',
  groupDisabled: 'GROUP_DISABLED',
  agentTaken: 'AGENT_TAKEN',
  folderNotThere: 'ASSET_FOLDER_NOT_THERE',
  folderNotAbsolute: 'ASSET_FOLDER_NOT_ABSOLUTE',
  folderMissing: 'ASSET_FOLDER_MISSING',
  folderUnavailable: 'ASSET_FOLDER_UNAVAILABLE',
  folderSilent: 'FOLDER_NOT_ANSWERING',
  versionConflict: 'CONFLICT',
} as const;

/** Daemons name these refusals by their sentence alone. */
const CODE_OF_SENTENCE: readonly (readonly [sentence: string, code: string])[] = [
  ['session has no active model turn', daemonFailures.noActiveTurn],
  ['already has an active turn', daemonFailures.sessionBusy],
  ['project group is disabled', daemonFailures.groupDisabled],
  ['agent already serves in a project group in this space', daemonFailures.agentTaken],
  ['assetFolder must be an existing directory', daemonFailures.folderNotThere],
  ['assetFolder must be a directory', daemonFailures.folderNotThere],
  ['assetFolder must be an absolute path', daemonFailures.folderNotAbsolute],
  ['assetFolder is required', daemonFailures.folderMissing],
  ['assetFolder is unavailable', daemonFailures.folderUnavailable],
  ['version conflict', daemonFailures.versionConflict],
];

export const codeOfSentence = (text: string): string | undefined =>
  CODE_OF_SENTENCE.find(([sentence]) => text.includes(sentence))?.[1];

/** An error that says more than its message. */
export class Failure extends Error implements FailureDetails {
  readonly code?: string;
  readonly status?: number;
  readonly explanation?: string;

  constructor(message: string, { code, status, explanation }: FailureDetails, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
    this.status = status;
    this.explanation = explanation;
  }
}

/** The system's numbers for a quota that is used up, on Linux and on a Mac. Node has no name for it. */
const QUOTA_ERRORS: readonly unknown[] = [-122, -69];

export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const isOverQuota = 'errno' in error && QUOTA_ERRORS.includes(error.errno);
  return isOverQuota ? 'ENOSPC: disk quota exceeded' : error.message;
}

/** Messages of the daemon's tools and of the host's browser begin with their code. */
const NAMED_MESSAGE = /^\s*\[([A-Z][A-Z0-9_]*)\]\s*/;

function causeOf(error: JsonRecord): unknown {
  // An address with several numbers fails with one error for each, and no text of its own.
  return error.cause ?? (Array.isArray(error.errors) ? error.errors[0] : undefined);
}

/** Whether a call failed because its signal's time was over. */
export const isTimeOut = (error: unknown): boolean => error instanceof Error && error.name === 'TimeoutError';

/** The details of any thrown value, from the host's own failures to a text. Only those that there are. */
export function failureDetails(error: unknown): FailureDetails {
  const known: JsonRecord = isRecord(error) ? error : {};
  const told = typeof known.explanation === 'string' ? known.explanation : messageOf(error);
  const [mark, name] = NAMED_MESSAGE.exec(told) ?? [];
  const cause = causeOf(known);
  const inner = cause === undefined ? {} : failureDetails(cause);
  const ownCode = typeof known.code === 'string' && known.code !== '' ? known.code : undefined;
  const code = name ?? ownCode ?? (isTimeOut(error) ? hostFailures.timedOut : inner.code);
  const status = typeof known.status === 'number' ? known.status : inner.status;
  const explanation = mark === undefined ? known.explanation : told.slice(mark.length);
  return {
    ...(code !== undefined && { code }),
    ...(status !== undefined && { status }),
    ...(typeof explanation === 'string' && { explanation }),
  };
}

/** A failure as a page is told of it: some servers put a whole document into their reason. */
export function tellFailure(error: unknown): { message: string; details: FailureDetails } {
  const details = failureDetails(error);
  const { explanation } = details;
  return {
    message: beginningOf(messageOf(error)),
    details: explanation === undefined ? details : { ...details, explanation: beginningOf(explanation) },
  };
}

/** The words for people in a message that was kept or passed on with its code. */
export const withoutCode = (text: string): string => failureDetails(text).explanation || text;

const CONNECTION_CODES: ReadonlySet<string> = new Set([
  hostFailures.notConnected,
  hostFailures.connectionLost,
  'EAI_AGAIN',
  'ECONNABORTED',
  'ECONNREFUSED',
  'ECONNRESET',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'ENOTFOUND',
  'EPIPE',
  'ETIMEDOUT',
  'UND_ERR_CONNECT_TIMEOUT',
  'UND_ERR_SOCKET',
]);

/** There was no connection, or it broke: nobody has refused anything. */
export const isConnectionCode = (code: string | undefined): boolean =>
  code !== undefined && CONNECTION_CODES.has(code);

/** How some daemons put it, who have no code for it. */
const CLOSED_CONNECTION =
  /OPERATION_CANCELED|OperationCanceledException|TaskCanceledException|ConnectionAborted|underlying connection being closed|not in the 'Connected' State/;

/** The call itself was all right, so a read may be tried again. */
export const isClosedConnection = (failure: unknown): boolean =>
  isConnectionCode(failureDetails(failure).code) || CLOSED_CONNECTION.test(messageOf(failure));
