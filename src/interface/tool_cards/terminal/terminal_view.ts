/*
 * Derives what a terminal card shows from a tool call and, if there is one, a newer answer to the
 * user's input. One function yields the facts around the screen, the other the text on it; both
 * depend on their arguments alone. In both, an envelope read from the live answer goes before the
 * call's own, and the facts fall back on the call's execution where it is missing.
 */
import { recordOf } from '../../../shared/api/json_record';
import { finiteOrNull } from '../../../shared/api/json_value';
import { parseExecutionResultEnvelope } from '../../messages/executions/execution_records';
import { pickArgument } from '../../messages/known_tools/call_arguments';
import { executionEnvelopeText, type FormattedValue, formatToolValue } from '../../messages/tool_text';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { isBusyCall, isEndedCall } from '../card/call_execution';
import { getToolCallFacts } from '../card/tool_call_facts';

/** The command's answer to the user's last input; newer than the part until that changes. */
export interface LiveAnswer {
  output: unknown;
}

export interface TerminalView {
  /** Its kind and size. */
  title: string;
  state: 'working' | 'awaiting_input' | 'idle';
  exitCode: number | null;
  command: string;
  execId: string;
  takesInput: boolean;
}

export function readTerminal(part: ToolUiPart, live?: LiveAnswer): TerminalView {
  const { execution } = getToolCallFacts(part);
  const liveEnvelope = live && parseExecutionResultEnvelope(live.output);
  const envelope = liveEnvelope ?? execution.envelope;
  const data = recordOf(envelope?.data);
  const mode = envelope?.mode ?? execution.mode;
  // The call's output only tells how the execution began.
  const state = stateOf(part, (liveEnvelope?.status || execution.status).toLowerCase());
  // A code found in the data is held back until the state is idle. The ?? passes over null and
  // undefined only, so an exit code of 0 isn't replaced.
  const exitCode = state === 'idle' ? (finiteOrNull(data.exit_code) ?? finiteOrNull(data.exitCode)) : null;
  const command = pickArgument({ input: recordOf(part.input) }, 'command cmd script');
  const execId = (part.execId || envelope?.execId || '').trim();
  // An interactive command without an exit code stays open even when idle; once it has one, 0
  // included, it takes no more input.
  const isOpen = state !== 'idle' || (mode === 'interactive' && exitCode === null);
  return {
    title: `${mode === 'interactive' ? 'pty' : 'bash'} — ${sizeOf(data.cols, 80)}×${sizeOf(data.rows, 24)}`,
    state,
    exitCode,
    command: typeof command === 'string' ? command : '',
    execId,
    takesInput: isOpen && execId !== '' && !isEndedCall(part),
  };
}

/**
 * Expects a lower-case status. The order matters: an ended call is idle even if its last status
 * was 'running'.
 */
function stateOf(part: ToolUiPart, status: string): TerminalView['state'] {
  const isYetToStart = part.state === 'input-available' && status === '';
  if (isEndedCall(part) || isYetToStart) return 'idle';
  if (status === 'awaiting_input') return 'awaiting_input';
  const isWorking = isBusyCall(part) || ['running', 'starting', 'queued'].includes(status);
  return isWorking ? 'working' : 'idle';
}

/**
 * Zero, negative numbers and NaN give way to the usual size; 79.6 becomes 80.
 */
const sizeOf = (value: unknown, usual: number): number =>
  typeof value === 'number' && value > 0 ? Math.round(value) : usual;

/**
 * A live answer rules out both previews, so older text can't stand in for a newer answer that is
 * empty.
 */
export function readScreen(part: ToolUiPart, live?: LiveAnswer): FormattedValue {
  const source = live ? live.output : part.output;
  const envelope = parseExecutionResultEnvelope(source);
  // The call's own answer may have come before the command's first word.
  const shown =
    (!live && part.executionPreview) ||
    (envelope && executionEnvelopeText(envelope)) ||
    (live ? '' : getToolCallFacts(part).execution.preview);
  const failed = part.state === 'output-error' || Boolean(part.errorText);
  const output = formatToolValue(shown || source, failed);
  // A command that never ran has only its error to show.
  const screen = output.text.trim() || live ? output : formatToolValue(part.errorText, failed);
  return { ...screen, truncated: screen.truncated || part.truncated === true };
}
