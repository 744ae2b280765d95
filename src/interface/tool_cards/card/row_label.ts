/*
 * Decides what the line of a call says, without drawing it. An agent or project task named in the
 * input comes first, then the name of an unknown tool set apart within its summary, and last the
 * summary split into verb and target. Each attempt gives up with undefined when something it needs
 * is absent, which lets the next one try.
 */
import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import type { ToolCategory } from '../../messages/known_tools/tool_families';
import { toolBilingualName, toolDisplayName } from '../../messages/names/tool_names';
import { truncateValue } from '../../messages/tool_text';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import type { FormatMessage } from '../../texts/message_formatter';
import type { ToolCallDescription } from '../description/tool_call_description';

/** The label of the row: a text with a part set apart, or something that the user can open. */
export type RowLabel =
  | { kind: 'text'; before: string; name: string; after: string }
  | { kind: 'summary'; verb: string; target: string }
  | { kind: 'agent' | 'task'; verb: string; id: string; title: string; comment: string };

export function readRowLabel(
  part: ToolUiPart,
  category: ToolCategory,
  { verb, target = '', summary, isCanceled }: ToolCallDescription,
  translate: FormatMessage,
): RowLabel {
  const input = recordOf(part.input);
  // The order of the two readers does not matter, as they accept different tool types.
  const entity = readAssignment(part.type, input) ?? readProjectTask(part.type, input);
  if (entity) return { ...entity, verb };
  // A tool without a name of its own counts as unknown only if its category is generic or the call
  // was canceled.
  const isUnknown = !toolBilingualName(part.type) && (category === 'generic' || isCanceled);
  const named = isUnknown && splitAroundName(summary, toolDisplayName(part.type, translate));
  if (named) return { kind: 'text', ...named };
  // `读取文件 · a` with target `a` splits into `读取文件 · ` and `a`. An empty target, or one that does
  // not end the summary, leaves everything in `verb`.
  const verbEnd = summary.endsWith(target) ? summary.length - target.length : summary.length;
  return { kind: 'summary', verb: summary.slice(0, verbEnd), target: summary.slice(verbEnd) };
}

/**
 * Missing values become an empty string, so the checks for an id or a title can be plain truth
 * tests.
 */
const read = (value: unknown): string => (value === undefined || value === null ? '' : String(value));

type NamedEntity = Omit<Extract<RowLabel, { kind: 'agent' | 'task' }>, 'verb'>;

function readAssignment(type: string, input: JsonRecord): NamedEntity | undefined {
  const id = read(input.nodeId || input.expertId);
  const position = read(input.position);
  // Gives `Ana (QA)`, `Ana` or `(QA)`, depending on which of the two is there.
  const title = [read(input.expertName), position && `(${position})`].filter(Boolean).join(' ');
  if (type !== 'assign_task' || !id || !title) return undefined;
  return { kind: 'agent', id, title, comment: '' };
}

function readProjectTask(type: string, input: JsonRecord): NamedEntity | undefined {
  const id = read(input.taskId);
  const title = read(input.taskTitle || input.title);
  // `create_task` has to be the whole type, while `read_task` and `write_task` may follow a
  // prefix. A title such as `run_9` is refused, and the call falls back to its summary.
  if (!/^create_task$|(?:read|write)_task$/.test(type) || !id || !title || title.startsWith('run_'))
    return undefined;
  return {
    kind: 'task',
    id,
    title,
    comment: typeof input.comment === 'string' ? truncateValue(input.comment, 44) : '',
  };
}

/** Cuts a sentence around the name that it holds, with or without brackets. */
function splitAroundName(
  sentence: string,
  name: string,
): { before: string; name: string; after: string } | undefined {
  // The bracketed form is tried first, since the bare name is found inside it as well and would
  // leave the brackets behind in the text around. An empty name is ruled out because every
  // sentence includes it.
  const found = [`「${name}」`, name].find((form) => name !== '' && sentence.includes(form));
  if (found === undefined) return undefined;
  const start = sentence.indexOf(found);
  return {
    before: sentence.slice(0, start).trimEnd(),
    name,
    after: sentence.slice(start + found.length).trimStart(),
  };
}
