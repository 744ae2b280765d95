/*
 * Runs debug mode in a real browser against a scripted bridge: switching it by keys, inspecting by
 * Alt and a click, and tracing. Each test gets a new bridge, root and set of shortcuts, but the
 * debug mode and the two mocks are shared by the module, so the cleanup has to put them back.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { writeClipboardText } from '../data/clipboard_operations';
import { removeBridge, type ScriptedBridge, scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { installShortcuts } from '../shell/shortcuts';
import { setDebugMode } from '../stores/debug_mode';
import { DebugModeHost } from './debug_mode_host';
import { turnContextState } from './turn_context_store';
import { installUiPerfTracing } from './ui_perf_tracing';

const SEQUENCE = '{ArrowRight}{ArrowLeft}{ArrowDown}{ArrowUp}{ArrowRight}{ArrowLeft}{ArrowDown}{ArrowUp}';

/**
 * Hangs on both pointerdown and click of "Ring", so one plain click there counts as two calls, but
 * on "Other" as one.
 */
const openRing = vi.fn();
const stopTurn = vi.fn();
let bridge: ScriptedBridge;
let root: Root;
let removeShortcuts: () => void;

beforeEach(async () => {
  // Wide enough that the panel leaves some of the backdrop free on the left, where the last click
  // of the inspecting test lands.
  await page.viewport(1000, 700);
  // The arguments are a JSON string with a password in it, which the panel must show as redacted
  // while the user's name stays readable.
  const login = { name: 'login', arguments: JSON.stringify({ password: 'hunter2', user: 'Ann' }) };
  // The two long texts stand on either side of the limit: 320 characters are shown whole, 321 are
  // cut.
  const messages = [
    { id: 'call', role: 'assistant', content: '', toolCalls: [login] },
    { id: 'long', role: 'user', content: 'x'.repeat(321) },
    { id: 'short', role: 'user', content: 'y'.repeat(320) },
  ];
  bridge = scriptBridge({
    getCurrentTurnContext: async () => ({ messages }),
    writeClipboardText: async () => {},
  });
  const place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
  root.render(
    <>
      <input aria-label="Note" />
      <button
        type="button"
        data-debug-inspect="turn-context"
        data-debug-inspect-label="Model call"
        onPointerDown={openRing}
        onClick={openRing}
      >
        Ring
      </button>
      <button type="button" data-debug-inspect="other" onClick={openRing}>
        Other
      </button>
      <DebugModeHost />
    </>,
  );
  // `render` returns before React has drawn, so this waits until there is something to click.
  await expect.element(page.getByText('Ring')).toBeVisible();
  removeShortcuts = installShortcuts(() => 'assistant', { 'stop-turn': stopTurn, back() {}, forward() {} });
});

afterEach(() => {
  removeShortcuts();
  root.unmount();
  // The next test must begin with the mode off, whatever this one did.
  setDebugMode(false);
  removeBridge();
  document.body.replaceChildren();
  // The mocks are made once for the file, and the tests compare exact numbers of calls.
  vi.clearAllMocks();
});

const badge = () => page.getByTestId('debug-mode-badge');

it('is switched by the keys, but not while they are meant for something else', async () => {
  // The first two of the eight keys, then a shifted one: a start that must not count towards the
  // full sequence below.
  await userEvent.keyboard('{ArrowRight}{ArrowLeft}');
  await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}');
  // The whole sequence, but typed into a field, where the arrows move the caret.
  await userEvent.type(page.getByLabelText('Note'), SEQUENCE);
  await expect.element(badge()).not.toBeInTheDocument();
  // With the focus still in the field, the next keys would be ignored as well.
  document.querySelector('input')?.blur();
  await userEvent.keyboard(SEQUENCE); // Begins anew: its first key is no third one.
  await expect.element(badge()).toBeVisible();
  await userEvent.click(page.getByTestId('debug-mode-badge-close'));
  await expect.element(badge()).not.toBeInTheDocument();
});

it('shows what a model was sent, by Alt and a click', async () => {
  const ring = page.getByText('Ring');
  await userEvent.click(ring, { modifiers: ['Alt'] });
  // Debug mode is off, so Alt changes nothing and both handlers run.
  expect(openRing).toHaveBeenCalledTimes(2);

  setDebugMode(true);
  await userEvent.click(page.getByText('Other'), { modifiers: ['Alt'] });
  // Its mark isn't among the known targets, so even in debug mode the click goes through, and adds
  // one.
  expect(openRing).toHaveBeenCalledTimes(3);
  bridge.push('onChatStreamEvent', { requestId: 'r', sessionId: 's', type: 'completed' });
  await userEvent.click(ring, { modifiers: ['Alt'] });
  // Still 3: neither the pointerdown nor the click has reached the button.
  expect(openRing).toHaveBeenCalledTimes(3);

  const panel = page.getByRole('dialog', { name: 'Model call' });
  await expect.element(panel.getByText('{"password":[REDACTED],"user":"Ann"}')).toBeVisible();
  await expect.element(panel.getByText('y'.repeat(320), { exact: true })).toBeVisible();
  const long = panel.getByText(/^x+$/);
  // Cut to the limit; the button below brings back the one character that was missing.
  expect(long.element().textContent).toHaveLength(320);
  await userEvent.click(panel.getByRole('button', { name: '展开全文' }));
  expect(long.element().textContent).toHaveLength(321);

  await userEvent.keyboard('{Escape}');
  await expect.element(panel).not.toBeInTheDocument();
  // "Other" had the focus from its plain click. The Alt+click on "Ring" was stopped at mousedown
  // and moved no focus, so this is where closing returns it.
  await expect.element(page.getByText('Other')).toHaveFocus();
  // The first Escape is used up by the panel: it resets the turn context and stops no turn. Only
  // the next one reaches the shortcut.
  expect([turnContextState.get().status, stopTurn.mock.calls.length]).toEqual(['idle', 0]);
  await userEvent.keyboard('{Escape}');
  expect(stopTurn).toHaveBeenCalledTimes(1);

  await userEvent.click(ring, { modifiers: ['Alt'] });
  await userEvent.click(page.getByTestId('debug-inspector-backdrop'), { position: { x: 5, y: 5 } });
  await expect.element(panel).not.toBeInTheDocument();
});

it('traces clicks only in debug mode and keeps copied secrets out of the call log', async () => {
  installUiPerfTracing();
  // The second call must add nothing; otherwise the exact log and the single trace below would not
  // hold.
  installUiPerfTracing();
  const perf = window.__tessarinPerf;
  await userEvent.click(page.getByText('Other'));
  await writeClipboardText('pair-token-5f2a');
  expect(perf?.sampling).toBe(false);
  setDebugMode(true);
  await userEvent.click(page.getByText('Other'));
  await writeClipboardText('pair-token-5f2a');
  setDebugMode(false);
  // Both writes are logged, but only the one in debug mode is tied to its click. Of the argument
  // just the type and length are kept, here 15 characters.
  expect(perf?.ipcLog.map(({ method, argsSummary, trigger }) => [method, argsSummary, trigger])).toEqual([
    ['writeClipboardText', 'string(15)', 'background'],
    ['writeClipboardText', 'string(15)', 'click'],
  ]);
  expect(perf?.traces).toHaveLength(1);
  expect(JSON.stringify(perf?.report())).not.toContain('5f2a');
  // The bridge itself still gets the whole text; only the log is shortened.
  expect(bridge.calls.at(-1)).toEqual(['writeClipboardText', 'pair-token-5f2a']);
});
