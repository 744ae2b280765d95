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

/** What the host, or the system below it, says of a stream that broke off with the daemon's connection. */
const CONNECTION_LOST =
  /^(?:aborted|terminated|socket hang up|Daemon process exited unexpectedly|Connection lost .*)$|\bECONN(?:RESET|REFUSED)\b/;
const UNFINISHED = 'Stream completed prematurely without turn_completed event';

export interface AssistantErrorInfo {
  code: string | null;
  friendlyMessage: string;
  rawError: string;
  /** What would help, and the label of its button. */
  action?: 'open_model_settings';
  actionLabel?: string;
}

const codeOf = (text: string): string | null => /\[([A-Z0-9_]+)\]/.exec(text)?.[1] ?? null;

/** The text for errors in which the agent itself gave up, others only mention such a code, or its stream broke off. */
function explainEndOfTurn(text: string, t: FormatMessage): string | undefined {
  const error = text.trim().replace(HUB_PREFIX, '').trim();
  if (error.startsWith('[MODEL_OUTPUT_LOOP]')) return t('chat.modelOutputLoop');
  if (error.startsWith('[MAX_STEPS_EXCEEDED]')) return t('chat.maxStepsExceeded');
  if (CONNECTION_LOST.test(error)) return t('chat.streamWatchdogInterrupted');
  return error === UNFINISHED ? t('chat.incompleteStreamError') : undefined;
}

/** What the user reads of an error of the daemon. */
export function formatChatErrorText(text: string, t: FormatMessage): string {
  return text === '' ? t('chat.error') : (explainEndOfTurn(text, t) ?? text);
}

export function classifyAssistantError(
  text: string,
  modelLabel: string | null,
  t: FormatMessage,
): AssistantErrorInfo {
  const rawError = text || 'Unknown assistant error';
  const code = codeOf(rawError);
  if (code !== null && MODEL_UNAVAILABLE_CODES.has(code)) {
    return {
      code,
      friendlyMessage: t('daemonAssistant.modelUnavailable', {
        model: modelLabel?.trim() || t('common.unknown'),
      }),
      rawError,
      action: 'open_model_settings',
      actionLabel: t('daemonAssistant.openModelSettings'),
    };
  }
  const friendlyMessage =
    code === 'SESSION_BUSY' ? t('daemonAssistant.sessionBusy') : explainEndOfTurn(rawError, t);
  return { code, friendlyMessage: friendlyMessage ?? rawError, rawError };
}
