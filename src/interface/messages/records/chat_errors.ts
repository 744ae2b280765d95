import {
  daemonFailures,
  type FailureDetails,
  failureDetails,
  hostFailures,
  isConnectionCode,
} from '../../../shared/api/failure';
import type { StreamFailure } from '../../../shared/api/sessions/types';
import { describeFailure, describeWriteFailure } from '../../texts/failure_text';
import type { FormatMessage } from '../../texts/message_formatter';

const MODEL_UNAVAILABLE_CODES: ReadonlySet<string> = new Set([
  'MODEL_NOT_AVAILABLE',
  'REMEMBERED_MODEL_NOT_AVAILABLE',
  'MODEL_NOT_CONFIGURED',
  'PROVIDER_NOT_FOUND',
  'MODEL_NOT_FOUND',
]);

/** How the daemon's hub begins the errors that it passes on. */
const HUB_PREFIX = /^(?:An error occurred on the server while streaming results\.\s*)?HubException:\s*/;

interface AssistantErrorInfo {
  code: string | null;
  friendlyMessage: string;
  rawError: string;
  /** A step that would help, and the label of its button. */
  action?: 'open_model_settings';
  actionLabel?: string;
}

/** An event and a stored message have the daemon's text alone; the host knows more of a stream that it served. */
type ChatFailure = string | StreamFailure;

function readFailure(failure: ChatFailure): FailureDetails {
  if (typeof failure === 'string') return failureDetails(failure.trim().replace(HUB_PREFIX, '').trim());
  const { error, code, explanation } = failure;
  return { ...readFailure(explanation ?? error), ...(code !== undefined && { code }) };
}

/** A text that the messages keep with its code, as the user reads it. */
export const plainChatError = (error: string): string =>
  describeWriteFailure(error) ?? (readFailure(error).explanation || error);

/** The text for errors in which the agent itself gave up, others only mention such a code, or its stream broke off. */
function explainEndOfTurn(failure: ChatFailure, t: FormatMessage): string | undefined {
  const { code } = readFailure(failure);
  if (code === 'MODEL_OUTPUT_LOOP') return t('chat.modelOutputLoop');
  if (code === 'MAX_STEPS_EXCEEDED') return t('chat.maxStepsExceeded');
  if (code === hostFailures.unfinished) return t('chat.incompleteStreamError');
  if (typeof failure === 'string') return describeWriteFailure(failure);
  const { error, explanation } = failure;
  const reason = describeWriteFailure(error) ?? (explanation && describeFailure(explanation));
  return reason ?? (isConnectionCode(code) ? t('chat.streamWatchdogInterrupted') : undefined);
}

/** The message for the user about a failed turn or stream. */
export function formatChatErrorText(failure: ChatFailure, t: FormatMessage): string {
  const text = typeof failure === 'string' ? failure : failure.error;
  return text === '' ? t('chat.error') : (explainEndOfTurn(failure, t) ?? text);
}

const codeIn = (text: string): string | null => /\[([A-Z0-9_]+)\]/.exec(text)?.[1] ?? null;

/** The model that the daemon names between the code and its reason. */
const modelIn = (text: string): string | undefined => /\[[A-Z0-9_]+\]\s*(\S.*?):\s/.exec(text)?.[1];

export function classifyAssistantError(
  failure: ChatFailure,
  modelLabel: string | null,
  t: FormatMessage,
): AssistantErrorInfo {
  const rawError = (typeof failure === 'string' ? failure : failure.error) || 'Unknown assistant error';
  const code = readFailure(failure).code ?? codeIn(rawError);
  if (code !== null && MODEL_UNAVAILABLE_CODES.has(code)) {
    return {
      code,
      friendlyMessage: t('daemonAssistant.modelUnavailable', {
        model: modelLabel?.trim() || modelIn(rawError) || t('common.unknown'),
      }),
      rawError,
      action: 'open_model_settings',
      actionLabel: t('daemonAssistant.openModelSettings'),
    };
  }
  const friendlyMessage =
    code === daemonFailures.sessionBusy ? t('daemonAssistant.sessionBusy') : explainEndOfTurn(failure, t);
  return { code, friendlyMessage: friendlyMessage ?? plainChatError(rawError), rawError };
}
