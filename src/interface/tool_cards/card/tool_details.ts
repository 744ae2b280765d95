/*
 * Works out what an open tool card shows for a part: output, error, input or a placeholder. Error
 * and output are read first, because whether there is a result decides if the input is folded, if
 * a diff is looked for and if a placeholder is needed. The input is redacted before any text is
 * made from it.
 */
import { isRecord, recordOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { readTerminalText } from '../../messages/terminal_text';
import {
  argumentsText,
  extractSearchSources,
  type FormattedValue,
  formatToolValue,
  isSameToolText,
  type SearchSource,
} from '../../messages/tool_text';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { redactArguments } from '../../stores/secret_redaction';
import { foldBlankLines } from '../../texts/visible_controls';
import { extractToolDiff, type ToolDiffModel } from '../diff/tool_diff';
import { isBusyCall } from './call_execution';
import { getToolCallFacts } from './tool_call_facts';

/** The content of an open card. Expensive to read, so only for open cards. */
interface ToolDetails {
  output: (FormattedValue & { sources: readonly SearchSource[]; diff?: ToolDiffModel }) | null;
  errorText: string;
  /** Behind a button when there is a result to see first. */
  input: (FormattedValue & { isFolded: boolean }) | null;
  /** The reason why there is nothing to show. */
  placeholder: 'running' | 'empty' | null;
}

/**
 * Stands in for a missing output, so that the code below can read its fields without a null check.
 */
const noText: FormattedValue = { text: '', truncated: false };

export function readToolDetails(part: ToolUiPart): ToolDetails {
  const { state } = part;
  const errorText = readTerminalText(part.errorText ?? '');
  // The text 'null' counts as no output, just like an empty one.
  const hasOutput = part.output !== undefined && part.output !== '' && part.output !== 'null';
  const output = hasOutput
    ? formatToolValue(part.output, state === 'output-error' || errorText !== '')
    : noText;
  const hasResult = output.text !== '' || errorText !== '';
  const input = readInput(part, hasResult);
  // The name has to be whole: 'x/http.search' and 'x:http.search' match, 'myhttp.search' doesn't.
  const isSearch = /(?:^|[/:])http\.search$/.test(part.type) && state === 'output-available';
  const sources = isSearch ? extractSearchSources(part.output) : [];
  const diff = hasResult ? readDiff(part) : undefined;
  // An output that only says the same as the error is dropped, unless a diff or sources give it
  // something to add.
  const isRepeated = !diff && sources.length === 0 && isSameToolText(output.text, errorText);
  const truncated = output.truncated || part.truncated === true;
  return {
    output:
      diff || (output.text !== '' && !isRepeated) ? { text: output.text, truncated, sources, diff } : null,
    errorText,
    input,
    placeholder: hasResult || input ? null : isBusyCall(part) ? 'running' : 'empty',
  };
}

function readDiff(part: ToolUiPart): ToolDiffModel | undefined {
  const { state, errorText } = part;
  const { envelope } = getToolCallFacts(part).execution;
  const diff = extractToolDiff(part.type, part.input, part.output, { state, errorText, envelope });
  // Without a diff the card falls back to the plain output text, so a diff that can't be parsed
  // hides nothing.
  return diff?.status === 'parse-error' ? undefined : diff;
}

function readInput(part: ToolUiPart, isFolded: boolean): ToolDetails['input'] {
  const input = isRecord(part.input) ? redactArguments(part.input) : part.input;
  // Object() turns undefined and null into an empty object, so a missing input, {} and '' all end
  // here.
  if (Object.keys(Object(input)).length === 0) return null;
  const { command } = recordOf(input);
  // While there is no result, a shell call shows its bare command: { command: 'ls', timeout: 5 }
  // reads as 'ls'. Once a result folds the input, all its arguments are shown.
  const isCommand = !isFolded && getToolCallFacts(part).category === 'shell' && isNonBlankText(command);
  const text = isRecord(input) ? argumentsText(input) : input;
  const shown = isCommand ? command : text;
  return { ...formatToolValue(typeof shown === 'string' ? foldBlankLines(shown) : shown), isFolded };
}
