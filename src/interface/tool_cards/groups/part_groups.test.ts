/*
 * Checks how message parts fold into timeline items and how a folded run is summed up in one line.
 * Cases are written as short strings: parseParts turns the words into parts, and describe turns
 * the folded items back into a string to compare. Reasoning is folded from the result of the tool
 * folding, since groupReasoningParts takes items and not parts.
 */
import { expect, test } from 'vitest';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import type { ToolUiPart, ToolUiState } from '../../messages/tools/tool_ui_part';
import { formatMessage } from '../../texts/message_formatter';
import {
  groupReasoningParts,
  groupToolParts,
  isToolOnlyAssistantMessage,
  type PartGroupItem,
} from './part_groups';
import { summarizeToolGroup } from './tool_group_summary';

/** `name`, `name(operator)`, `name!` while it runs, `"text"`, `~thought`. */
function parseParts(line: string): MessagePart[] {
  // Words are split at blanks, so a text or thought can't contain one. The id counts all words,
  // whatever their type.
  return line.split(' ').map((word, index) => {
    const id = `p${index}`;
    if (word.startsWith('"')) return { id, type: 'text', text: word.slice(1, -1) };
    if (word.startsWith('~')) return { id, type: 'reasoning', text: word.slice(1) };
    // `image(generate)` gives the name image and the operator generate; `file.read!` has no
    // operator and runs.
    const [, name = '', operator, isRunning] = /^([^(!]+)(?:\((\w+)\))?(!)?$/.exec(word) ?? [];
    // A missing operator is undefined, which JSON leaves out, so the arguments are then `{}`.
    const argumentsJson = JSON.stringify({ operator });
    return {
      id,
      type: 'tool-call',
      callId: id,
      name,
      argumentsJson,
      state: isRunning ? 'running' : 'success',
    };
  });
}

/**
 * A group's key ends in the number of items before it: `shell:p3:2` starts at p3 and follows two
 * items.
 */
const describe = (item: PartGroupItem) =>
  item.kind === 'single' ? item.part.id : `${item.key}=${item.parts.map(({ id }) => id).join('+')}`;

// One part that stands alone splits a run: shell.run parts four bash calls into two groups. A
// running call does the same, which leaves its neighbours single.
test.each([
  ['file.read file.write read_file', 'file:p0:0=p0+p1+p2'],
  ['file.read file.list grep glob', 'file:p0:0=p0+p1 search_files:p2:1=p2+p3'],
  ['file.read "and" file.read', 'p0 p1 p2'],
  ['bash bash shell.run bash bash', 'shell:p0:0=p0+p1 p2 shell:p3:2=p3+p4'],
  ['file.read file.read! file.read', 'p0 p1 p2'],
  ['image(generate) image(list) image(status)', 'p0 image:p1:1=p1+p2'],
  ['browser.click browser.click plan.update plan.update @acme:ask ask', 'p0 p1 p2 p3 p4 p5'],
  ['create_task create_task skill skill', 'p0 p1 p2 p3'],
])('%s folds to %s', (line, expected) => {
  const parts = parseParts(line);
  expect(groupToolParts(parts).map(describe).join(' ')).toBe(expected);
  // With `flat` the same parts come back one by one, in their order.
  expect(groupToolParts(parts, true)).toEqual(parts.map((part) => ({ kind: 'single', part })));
});

// A blank thought is dropped without ending the run, so p0 and p2 fold together. A group streams
// only when it closes the message; the text after it in the second case ends that. The last case
// has no group, hence undefined.
test.each([
  ['~a ~ ~c', 'reasoning:p0:0=p0+p2', true],
  ['~a ~b "end"', 'reasoning:p0:0=p0+p1 p2', false],
  ['~a file.read ~b ~c', 'p0 p1 reasoning:p2:2=p2+p3', true],
  ['file.read file.read ~b', 'file:p0:0=p0+p1 p2', undefined],
])('%s of a streaming message folds to %s', (line, expected, isStreaming) => {
  const items = groupReasoningParts(groupToolParts(parseParts(line)), true);
  expect(items.map(describe).join(' ')).toBe(expected);
  expect(items.find((item) => item.kind === 'reasoning-group')?.isStreaming).toBe(isStreaming);
});

test('a message may hold nothing but tool calls', () => {
  const isToolOnly = (line: string, role: ChatMessage['role'] = 'assistant') =>
    isToolOnlyAssistantMessage({ id: 'm', role, parts: parseParts(line), createdAt: '', status: 'complete' });
  // An empty text doesn't count as something to read, but it isn't a tool call either, so alone it
  // gives false. A thought does count.
  expect([
    isToolOnly('"" bash'),
    isToolOnly('""'),
    isToolOnly('~a bash'),
    isToolOnly('bash', 'user'),
  ]).toEqual([...[true, false, false, false]]);
});

/**
 * One character stands for the state of the name at the same position.
 */
const states: Record<string, ToolUiState> = {
  '+': 'output-available',
  '-': 'output-error',
  '…': 'input-streaming',
  x: 'canceled',
};

// The number in the line counts the calls in the leading state, so `+x` speaks of 1 canceled
// search. The expected lines are Chinese and hold only while that is the active language.
test.each([
  ['bash exec.list', '++', '运行了 2 个命令', 'terminal', 'done'],
  ['bash bash bash bash bash', '+++--', '2 个命令执行异常（成功 3，异常 2）', 'terminal', 'failed'],
  ['bash bash bash', '+-…', '1 个命令执行异常（成功 1，异常 1，执行中 1）', 'terminal', 'failed'],
  ['file.read read', '--', '2 个文件操作异常', 'file-text', 'failed'],
  ['grep glob', '+…', '正在执行 1 次文件检索', 'file-search', 'running'],
  ['web_fetch http.search', '+x', '已取消 1 个网页搜索', 'search', 'canceled'],
  ['web_fetch file.read', '++', '调用了 2 个工具', 'wrench', 'done'],
])('%s in the states %s: %s', (names, marks, summary, iconName, state) => {
  const parts = names.split(' ').map(
    (type, index): ToolUiPart => ({
      type,
      state: states[marks[index] ?? ''] ?? 'canceled',
      id: `p${index}`,
      toolCallId: `c${index}`,
      partKind: 'tool-call',
    }),
  );
  // The match is partial: counts are not compared here.
  expect(summarizeToolGroup(parts, formatMessage)).toMatchObject({ summary, iconName, state });
});
