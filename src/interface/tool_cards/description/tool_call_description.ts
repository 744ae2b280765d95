/*
 * Turns a tool call into the line, icons and flags that its card shows. The call is first
 * unwrapped and brought into one shape, then offered to several describers in turn, and the first
 * that knows it supplies verb, icon and target. A tool that none of them knows gets its label and
 * one of its arguments. The target is redacted and its control characters made visible in one
 * place afterwards, whichever describer it came from.
 */
import { recordOf } from '../../../shared/api/json_record';
import {
  argument,
  type CallSubject,
  type DescribedCall,
  firstArgumentSummary,
  isInternalRunId,
  pickArgument,
} from '../../messages/known_tools/call_arguments';
import { describeGeneralTool } from '../../messages/known_tools/general_tools';
import { describeLabelledTool } from '../../messages/known_tools/labelled_tools';
import type { ToolIconName } from '../../messages/names/tool_icons';
import {
  bareToolName,
  lookupToolCatalogEntry,
  toolDisplayName,
  unwrapToolInvoke,
} from '../../messages/names/tool_names';
import { truncateValue, uriTail } from '../../messages/tool_text';
import type { ToolUiPart, ToolUiState } from '../../messages/tools/tool_ui_part';
import { redactSecrets } from '../../stores/secret_redaction';
import { type BilingualText, inLocale } from '../../texts/bilingual_text';
import type { FormatMessage } from '../../texts/message_formatter';
import { showControls } from '../../texts/visible_controls';

export interface ToolCallDescription {
  /**
   * Tells of a failure itself, but not of a cancellation, which only the summary shows.
   */
  verb: string;
  /** The thing that the call acts on. */
  target?: string;
  /** The line that the card shows. */
  summary: string;
  /**
   * Stays the tool's own icon when the call failed.
   */
  iconName: ToolIconName;
  /** The icon, or a warning sign for a call that failed. */
  displayIcon: ToolIconName;
  isFailed: boolean;
  isBusy: boolean;
  isCanceled: boolean;
  statusClass: string;
}

/** Says in one line what a tool call does. */
export function describeToolCall(
  {
    type,
    input,
    state,
    output,
    isDenied,
  }: Pick<ToolUiPart, 'type' | 'input' | 'state' | 'output' | 'isDenied'>,
  translate: FormatMessage,
): ToolCallDescription {
  // At most one of the three flags is true; a call in the state output-available has none.
  const isFailed = state === 'output-error';
  const isBusy = state === 'input-streaming' || state === 'input-available';
  const isCanceled = state === 'canceled';
  const subject = describeSubject(readCall(type, input, output), type, state, translate);
  const { verb, iconName, joint = ' · ' } = subject;
  // Secrets are replaced first, while the text is still as the call gave it; marks such as
  // [U+000A] put in before could split what the redaction looks for.
  const target = showControls(redactSecrets(subject.target));
  const action = target ? `${verb}${joint}${target}` : verb;
  // Built for every call but used only in the state canceled, so isDenied has no effect on the
  // summary in other states.
  const canceled = isDenied
    ? `${translate('chat.approvalDenied')} · ${action}`
    : translate('chat.toolVerbCanceledPrefix', { summary: action });
  // Spreading an empty string adds no key, so a call without a target has no target member.
  return {
    verb,
    ...(target && { target }),
    summary: isCanceled ? canceled : action,
    iconName,
    displayIcon: isFailed ? 'alert-circle' : iconName,
    isFailed,
    isBusy,
    isCanceled,
    statusClass: statusClassOf(state),
  };
}

/** A call that waits for the user stands still: it may do so overnight. */
function statusClassOf(state: ToolUiState): string {
  if (state === 'output-error') return 'text-destructive-text';
  return state === 'input-streaming'
    ? 'text-muted-foreground animate-pulse motion-reduce:animate-none'
    : 'text-muted-foreground';
}

interface Subject extends CallSubject {
  verb: string;
  /** Between verb and target. */
  joint?: string;
}

/**
 * Brings a call into the shape that the describers share. A tool.invoke around file.read becomes a
 * file.read with the inner arguments, and its own type is gone from the result.
 */
function readCall(type: string, input: unknown, output: unknown): DescribedCall {
  const unwrapped = unwrapToolInvoke(type, input);
  const call = {
    name: bareToolName(unwrapped.type),
    type: unwrapped.type,
    input: recordOf(unwrapped.input),
    output,
  };
  // Without such an argument the operator is the empty string, which counts as none further on.
  const operator = String(pickArgument(call, 'operator op action method') ?? '')
    .trim()
    .toLowerCase();
  return { ...call, operator };
}

/** Whether an agent hands work to another one. */
export const isRequest = (type: string): boolean => bareToolName(type) === 'chat.send';

/** Of work handed to another agent, by how far the call has come. */
const requestVerbs: Readonly<Record<ToolUiState, BilingualText>> = {
  'input-streaming': { zh: '正在交给', en: 'Asking' },
  'input-available': { zh: '正在交给', en: 'Asking' },
  'output-available': { zh: '已交给', en: 'Asked' },
  'output-error': { zh: '未能交给', en: 'Couldn’t ask' },
  canceled: { zh: '交给', en: 'Ask' },
};

/**
 * Gives nothing when the recipient is missing or is an internal run id, so that such a call goes
 * on to the other describers.
 */
function describeRequest(call: DescribedCall, state: ToolUiState): Subject | undefined {
  const target = isRequest(call.type) ? argument('recipient')(call) : '';
  if (!target || isInternalRunId(target)) return undefined;
  return { verb: inLocale(requestVerbs[state]), joint: ' ', target, iconName: 'layers' };
}

/**
 * The order matters, since the first match ends the search. calledName is the type before
 * unwrapping and serves only the label of the last resort.
 */
function describeSubject(
  call: DescribedCall,
  calledName: string,
  state: ToolUiState,
  translate: FormatMessage,
): Subject {
  const request = describeRequest(call, state);
  if (request) return request;
  const failed = state === 'output-error';
  // Puts the name into the general failure text, for verbs that have no failure message of their
  // own.
  const failing = (name: string) => (failed ? translate('chat.toolVerbFailedGeneric', { name }) : name);
  const known = lookupToolCatalogEntry(call.type, call.input);
  if (known) {
    // The shell has a message for each case: a failed call uses the key
    // chat.toolVerbShellRunFailed.
    const verb =
      call.name === 'shell.run'
        ? translate(`chat.toolVerbShellRun${failed ? 'Failed' : ''}`)
        : failing(toolDisplayName(call.type, translate, call.input));
    return { verb, iconName: known.icon, target: known.readTarget(call) };
  }

  const general = describeGeneralTool(call);
  if (general) {
    // The verb is either the operator as given, such as chmod, or part of a message key. A new
    // name needs two messages, with and without Failed at the end.
    const verb =
      'operator' in general.verb
        ? failing(general.verb.operator)
        : translate(`chat.toolVerb${general.verb.name}${failed ? 'Failed' : ''}`);
    return { ...general, verb };
  }
  const labelled = describeLabelledTool(call, failed);
  if (labelled) return { ...labelled, verb: failing(labelled.verb) };

  const label = toolDisplayName(calledName, translate);
  const value = firstArgumentSummary(call);
  // An argument that is missing or is an internal run id gives way to the tail of a URI. An
  // operator joins the label, so crm.sync with the action pull names both.
  return {
    verb: failing(call.operator ? `${label}:${call.operator}` : label),
    iconName: 'wrench',
    target: value && !isInternalRunId(value) ? truncateValue(value) : uriTail(call.input),
  };
}
