/*
 * Runs ToolCallCard in a real browser and checks what the user sees after clicks, keys and new
 * props. Each test draws into a fresh root, which the hooks create and take down. Two sample
 * calls, one that reads a file and one that waits in a shell, are spread into variants. A scripted
 * bridge stands in for the tool runner where the terminal sends input, and records the requests.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { removeBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import '../../design/design.css';
import { createKeptState, KeptState } from '../../design/collapsible/kept_state';
import { activeLocale } from '../../texts/active_locale';
import { ToolCallCard } from './tool_call_card';

/**
 * Replaced before each test; tests render into it and never create their own.
 */
let root: Root;
const byId = (testId: string) => page.getByTestId(testId);

beforeEach(() => {
  // The expected labels below are Chinese, so the locale is fixed before anything is drawn.
  activeLocale.set('zh-CN');
  const place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
});

afterEach(() => {
  // Unmounting comes before the body is emptied, so React takes down its tree while the nodes are
  // still in place.
  root.unmount();
  document.body.replaceChildren();
  removeBridge();
});

/**
 * A finished call with an input and an output. Tests copy it with a spread and leave the object
 * itself alone.
 */
const readCall: ToolUiPart = {
  type: 'file.read',
  state: 'output-available',
  id: 'p1',
  toolCallId: 'c1',
  partKind: 'tool-call',
  input: { path: 'a.ts' },
  output: '<b>text</b>',
};

test('a card opens by mouse and keyboard, and shows foreign text as text', async () => {
  root.render(<ToolCallCard toolPart={readCall} />);
  const summary = page.getByRole('button', { name: '读取文件 · a.ts' });
  await expect.element(summary).toHaveAttribute('aria-expanded', 'false');
  // This query does not wait, so it counts only because the line before has already waited for the
  // card to appear.
  expect(page.getByText('<b>text</b>').query()).toBeNull();

  await byId('tool-row-file.read').click();
  // Finding the tags as visible characters proves that the output was not put in as HTML.
  await expect.element(page.getByText('<b>text</b>')).toBeVisible();
  await byId('tool-input-toggle').click();
  await expect.element(page.getByText('"path": "a.ts"')).toBeVisible();

  // The last click was on the input toggle, so the row gets the focus back before the keys are
  // pressed. Enter closes the card and the space bar opens it again.
  summary.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(summary).toHaveAttribute('aria-expanded', 'false');
  await userEvent.keyboard(' ');
  await expect.element(summary).toHaveAttribute('aria-expanded', 'true');
});

test('a chip opens what the call names, and leaves the card closed', async () => {
  const opened: unknown[] = [];
  const remember = (event: Event) => event instanceof CustomEvent && opened.push(event.detail);
  window.addEventListener('tessarin:open-entity-ref', remember);
  const input = { expertId: 'agt_1', expertName: 'Ana' };
  // The chip is expected to open `task-7`, so the `exec_` in front of a task id has to be gone by
  // then.
  const execution = { executionTaskId: 'exec_task-7', executionStatus: 'queued' };
  root.render(<ToolCallCard toolPart={{ ...readCall, ...execution, type: 'assign_task', input }} />);
  await byId('tool-agent-jump-chip').click();
  await byId('tool-execution-task-chip').click();
  // Taken off before the assertions, so a mismatch cannot leave the listener on the window for
  // later tests.
  window.removeEventListener('tessarin:open-entity-ref', remember);
  expect(opened).toEqual([
    { kind: 'agent', id: 'agt_1' },
    { kind: 'execution-task', id: 'task-7' },
  ]);
  // Had one of the chip clicks reached the row, the card would be open now.
  expect(document.querySelector('[data-state=open]')).toBeNull();
});

/**
 * Spread from the finished call, so the old output has to be cleared by hand; the execution id and
 * the waiting status make the terminal live.
 */
const shellCall: ToolUiPart = {
  ...readCall,
  type: '@tessarin.core:shell.run',
  state: 'input-available',
  input: { command: 'npm init' },
  output: undefined,
  execId: 'exec_9',
  executionStatus: 'awaiting_input',
  executionPreview: 'name?',
};

test('the terminal sends lines and keys, and shows what comes back until the call changes', async () => {
  // Used up from the front: the first request succeeds, the second gets `undefined` and fails. The
  // two after that find the list empty, which also gives `undefined`, so they fail too.
  const answers = [
    { mode: 'interactive', status: 'running', preview: '\u001b[1mversion?\u001b[0m' },
    undefined,
  ];
  const bridge = scriptBridge({
    runTool: async () => {
      const output = answers.shift();
      return output ? { output } : { success: false, output: '', errorMessage: 'The command has ended' };
    },
  });
  root.render(<ToolCallCard toolPart={shellCall} />);
  const screen = byId('terminal-screen');
  await expect.element(screen).toHaveTextContent('name?');
  await byId('terminal-input').fill('cart');
  await userEvent.keyboard('{Enter}');
  // The escape codes for bold are gone, and the block at the end is the cursor.
  await expect.element(screen).toHaveTextContent('version?▋');
  // A line that was accepted empties the field; the refused one further down stays in it and can
  // be sent again.
  await expect.element(byId('terminal-input')).toHaveValue('');

  await byId('terminal-input').fill('1.0');
  await byId('terminal-send').click();
  await expect.element(byId('terminal-input')).toHaveValue('1.0');
  await byId('terminal-enter').click();
  await byId('terminal-interrupt').click();
  // Typed lines go out as `input` with a line break added, buttons as named `keys`; only the
  // interrupt carries a signal as well.
  const requests = [
    { input: 'cart\n' },
    { input: '1.0\n' },
    { keys: ['enter'] },
    { keys: ['ctrl+c'], signal: 'SIGINT' },
  ];
  expect(bridge.calls).toEqual(
    requests.map((fields) => [
      'runTool',
      { tool: '@tessarin.core:shell.run', arguments: { execId: 'exec_9', ...fields, yield_ms: 2500 } },
    ]),
  );

  // The same call id keeps the card mounted, so the new preview has to replace the earlier reply
  // through changed props, not through a fresh start.
  root.render(<ToolCallCard toolPart={{ ...shellCall, executionPreview: 'license?' }} />);
  await expect.element(screen).toHaveTextContent('license?');
});

test('a running command opens its card until the user closes it', async () => {
  root.render(<ToolCallCard toolPart={{ ...shellCall, executionStatus: 'running' }} />);
  // The running command has opened the card, so this click closes it and records the user's
  // choice.
  await byId('tool-row-@tessarin.core:shell.run').click();
  await vi.waitFor(() => expect(document.querySelector('[data-testid=terminal-screen]')).toBeNull());
  root.render(<ToolCallCard toolPart={shellCall} />);
  // Waiting for the new status proves that the second render has happened; only then does the
  // missing terminal show that the card stayed closed.
  await expect.element(page.getByText('等待输入')).toBeVisible();
  expect(document.querySelector('[data-testid=terminal-screen]')).toBeNull();

  // The header shows 120.4 columns as 120, and falls back to 24 for zero rows.
  const data = { exit_code: 2, cols: 120.4, rows: 0 };
  const output = JSON.stringify({ mode: 'sync', status: 'completed', data });
  // The new id `c2` matters: under `c1` the card would still be closed by the user's choice.
  root.render(
    <ToolCallCard toolPart={{ ...readCall, type: 'shell.run', toolCallId: 'c2', output }} defaultOpen />,
  );
  await expect.element(byId('terminal-header')).toHaveTextContent('bash — 120×24exit 2');
  expect(document.querySelector('[data-testid=terminal-input-bar]')).toBeNull();
});

test('a long change shows its beginning first, and the rest from then on', async () => {
  // Three header lines and 398 added ones make 401 rows. The first 300 show at once, which leaves
  // the 101 that the button offers.
  const diff = ['--- a', '+++ a', '@@ -1 +1 @@', ...Array(398).fill('+x')].join('\n');
  // Created outside the rendered tree, so it outlives the card when that is removed below.
  const kept = createKeptState();
  const card = (
    <KeptState value={kept}>
      <ToolCallCard toolPart={{ ...readCall, type: 'file.patch', input: { diff } }} defaultOpen />
    </KeptState>
  );
  root.render(card);
  const countRows = () => document.querySelectorAll('[data-diff-row]').length;
  await expect.element(byId('tool-diff-expand')).toHaveTextContent('展开剩余 101 行 Diff');
  expect(countRows()).toBe(300);
  await byId('tool-diff-expand').click();
  await vi.waitFor(() => expect(countRows()).toBe(401));

  // As a list does with what is out of view.
  root.render(null);
  // Makes sure the card is really gone; the 401 rows that come back without a click then come from
  // the kept state.
  await vi.waitFor(() => expect(countRows()).toBe(0));
  root.render(card);
  await vi.waitFor(() => expect(countRows()).toBe(401));
});
