import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { beginningOf } from '../../../shared/limited_text';
import { isSecretName } from '../../stores/secret_redaction';
import { showName } from '../../texts/visible_controls';
import type { ToolIconName } from '../names/tool_icons';
import { lastSegment, stripUriScheme, truncateValue, uriTail } from '../tool_text';

/** A call as the rules of its description read it. */
export interface DescribedCall {
  /** In lower case, without scope. */
  name: string;
  type: string;
  input: JsonRecord;
  output: unknown;
  /** The action, for a tool that has several; may be empty. */
  operator: string;
}

export interface CallSubject {
  iconName: ToolIconName;
  /** The object of the call; may be empty. */
  target: string;
}

/** The first of the arguments that has a value; some tools take them inside `param` or `input`. */
export function pickArgument({ input }: Pick<DescribedCall, 'input'>, names: string): unknown {
  for (const source of [input.param, input.input, input]) {
    if (!isRecord(source)) continue;
    for (const name of names.split(' ')) {
      const value = source[name];
      if (value !== undefined && value !== null && value !== '') return value;
    }
  }
  return undefined;
}

export type ReadTarget = (call: DescribedCall) => string;

export const argument =
  (names: string): ReadTarget =>
  (call) =>
    truncateValue(pickArgument(call, names));

export const argumentOrUri =
  (names: string): ReadTarget =>
  (call) =>
    truncateValue(pickArgument(call, names)) || uriTail(call.input);

/** In an address or path a line break is a part of the name, and no blank. */
export const addressOrUri =
  (names: string): ReadTarget =>
  (call) =>
    truncateValue(showName(beginningOf(stripUriScheme(String(pickArgument(call, names) ?? ''))))) ||
    uriTail(call.input);

/** The list among the arguments, when it has elements. */
export function listArgument({ input }: DescribedCall, name: string): readonly unknown[] | undefined {
  const list = input[name] ?? recordOf(input.param)[name];
  return Array.isArray(list) && list.length > 0 ? list : undefined;
}

export const fileNameOf = (path: unknown): string => lastSegment(String(path ?? ''), /[/\\]/).trim();

/** Members that say nothing to a reader. */
const untoldMembers: ReadonlySet<string> = new Set([
  'toolcallid',
  'callid',
  'id',
  'runid',
  'sessionid',
  'session_id',
  'timestamp',
  'operator',
  'op',
  'action',
  'method',
  'uri',
  'timeout_ms',
  'timeoutms',
  'state',
  'type',
  'planid',
  'plan_id',
  'flowid',
  'flow_id',
  'teamid',
  'team_id',
  'expectedversion',
  'expected_version',
  'version',
]);
const MAX_DEPTH = 20;

/** The first telling value among the arguments of a tool that no rule knows. */
export const firstArgumentSummary = ({ input }: DescribedCall): string =>
  firstTellingValue(recordOf(input.param)) || firstTellingValue(input);

function firstTellingValue(record: JsonRecord, depth = 0): string {
  for (const [name, value] of Object.entries(record)) {
    if (untoldMembers.has(name.toLowerCase()) || isSecretName(name)) continue;
    if (isRecord(value)) {
      const inner = depth < MAX_DEPTH ? firstTellingValue(value, depth + 1) : '';
      if (inner) return inner;
    } else if (['string', 'number', 'boolean'].includes(typeof value)) {
      const text = truncateValue(value);
      if (text) return text;
    }
  }
  return '';
}

/** Ids of the daemon's own records, which would tell the user nothing. */
export const isInternalRunId = (text: string): boolean =>
  /^(?:run|agt|member|team|cmt|plan)_[0-9a-f]+$/i.test(text.trim());
