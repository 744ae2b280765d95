/*
 * Pins down how a tool's name and input decide its category, whether a call makes something, and
 * whether it is a screenshot or an action in the application's own browser. Most cases are table
 * rows whose values also fill in the test's title.
 */
import { expect, test } from 'vitest';
import type { ToolUiPart } from '../tools/tool_ui_part';
import {
  isActionToolCall,
  isBrowserScreenshotCall,
  isBuiltInBrowserActionCall,
  toolCategory,
} from './tool_categories';

// Each row is a category and the names that must fall into it, in differing case and scope.
// "constructor" makes sure that a property inherited by plain objects isn't taken for a known
// tool.
test.each([
  ['shell', 'TERMINAL', 'shell.run', 'exec.wait'],
  ['memory', '@tessarin.core:agent.memory.recall'],
  ['agent', 'agent.profile.read', '@brq.zuli:chat.list', 'channel.open', 'session.spawn_topic'],
  ['browser', 'browser.screenshot'],
  ['audio', 'music.generate'],
  ['video', 'video.model_list'],
  ['http', 'search', '@tessarin/core/http.search'],
  ['context', 'task.list', 'zarv.decide'],
  ['legacy_delegate', 'task'],
  ['legacy_grep', 'grep'],
  ['generic', 'image.generate', 'exec.stop', 'find', 'tool.invoke', 'constructor'],
])('%s: %s', (category, ...names) => {
  expect(names.map((name) => toolCategory(name))).toEqual(names.map(() => category));
});

// Without an operator a media tool counts as making something. " Status " needs trimming and lower
// case, and tool.invoke is judged by the tool and arguments inside it.
test.each([
  ['image', { operator: 'generate' }, true],
  ['image', undefined, true],
  ['music.generate', undefined, true],
  ['image', { operator: ' Status ' }, false],
  ['video.model_list', undefined, false],
  ['file.read', undefined, false],
  ['tool.invoke', { toolName: 'video', arguments: { op: 'list' } }, false],
])('whether %s %o makes something: %s', (name, input, expected) => {
  expect(isActionToolCall(name, input)).toBe(expected);
});

test('a screenshot is told by the call or by its result', () => {
  const resultText = '{"uri":"attachment://a1"}';
  // The last two calls carry the same result, so an attachment alone must not turn a file.read
  // into a screenshot.
  const calls = [
    { type: 'tool-call', name: 'browser', argumentsJson: '{"operator":"capture"}' },
    { type: 'browser.screenshot', output: resultText },
    { type: 'tool-call', name: 'file.read', resultText },
  ];
  expect(calls.map(isBrowserScreenshotCall)).toEqual([true, true, false]);
});

// An input that names no browser means the built-in one. The last row nests its browserId one
// level deeper than the search goes, so it counts as naming none.
test.each([
  ['of the application', {}, true],
  ['named as it', { browserName: 'Tessarin Built-in' }, true],
  ['of another name', { browserName: 'Firefox' }, false],
  ['behind the relay', { driver: 'relay' }, false],
  ['told deeper inside', { data: { arguments: { connectionId: 'c1' } } }, false],
  ['told too deep', { data: { arguments: { raw: { browserId: 'b1' } } } }, true],
])('a click in the browser %s', (_, input, expected) => {
  const part: ToolUiPart = {
    type: 'browser_click',
    state: 'output-available',
    id: 'p1',
    toolCallId: 'c1',
    partKind: 'tool-call',
    input,
  };
  expect(isBuiltInBrowserActionCall(part)).toBe(expected);
  // A failed call doesn't count, whatever browser its input names.
  expect(isBuiltInBrowserActionCall({ ...part, state: 'output-error' })).toBe(false);
});
