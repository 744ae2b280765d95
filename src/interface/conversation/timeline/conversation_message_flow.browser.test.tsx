/*
 * Browser tests here mount a conversation in a scrolling box 500 pixels high, feed it messages or
 * stream events, and read the outcome from the page itself. A pushed event travels through the
 * scripted bridge to the subscription in Screen, where LiveConversation turns it into the next
 * answer messages. The root, bridge, approval mock, event counter and `say` live at module level,
 * so beforeEach has to prepare them before a test renders. Stability is checked by sampling a
 * value frame after frame, which also catches a jump that corrects itself.
 */
import { useStore } from '@nanostores/react';
import { atom } from 'nanostores';
import { useEffect, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../design/design.css';
import { onChatStreamEvent } from '../../data/chat_operations';
import { removeBridge, type ScriptedBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { LiveConversation } from '../../messages/testing/live_conversation';
import {
  markdownResourceRenderer,
  setMarkdownResourceRenderer,
} from '../../rich_content/elements/resource_renderer';
import { activeLocale } from '../../texts/active_locale';
import {
  ConversationMessageFlow,
  type ConversationMessageFlowProps,
  type MessageFlowHandle,
} from './conversation_message_flow';

let root: Root;
let bridge: ScriptedBridge;
/**
 * Assigned whenever Screen renders, so it can be called only once a Screen is mounted.
 */
let say: (text: string) => void;
let resolveApproval = vi.fn();

/**
 * The fields are spread last and so win over the defaults, `parts` included; without them the
 * message is a finished assistant text.
 */
const makeMessage = (id: string, text: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'assistant',
  parts: [{ id: `${id}_text`, type: 'text', text, state: 'done' }],
  createdAt: '',
  status: 'complete',
  ...fields,
});
/**
 * Lengths differ from row to row: the sentence is repeated 0 times for m0, 7 for m1, 28 for m4 and
 * 5 for m5. Row heights therefore can't be foretold from a neighbour.
 */
const history = Array.from({ length: 40 }, (_, index) =>
  makeMessage(`m${index}`, `Message ${index}. ${'It goes on for a while. '.repeat((index * 7) % 30)}`),
);

/** A screen that shows a running turn as the stream tells it. */
function Screen(props: Partial<ConversationMessageFlowProps>) {
  // The initializer runs once per mount, so later renders keep the same conversation and what it
  // has gathered of the turn.
  const [live] = useState(() => new LiveConversation('answer'));
  const [answer, setAnswer] = useState(live.messages);
  const [said, setSaid] = useState<ChatMessage[]>([]);
  // The updater works from the latest list, so two calls in a row give said0 and said1 even if no
  // render came between them.
  say = (text) =>
    setSaid((before) => [
      ...before,
      makeMessage(`said${before.length}`, text, { role: 'user', requestId: 'r' }),
    ]);
  // The function that the subscription returns serves as the effect's cleanup, which ends it on
  // unmount.
  useEffect(() => onChatStreamEvent((event) => setAnswer(live.take(event).nextMessages)), [live]);
  return (
    <div id="scroller" style={{ height: 500, overflowY: 'auto' }}>
      <ConversationMessageFlow sessionId="s" messages={[...history, ...answer, ...said]} {...props} />
    </div>
  );
}

const scroller = () => document.getElementById('scroller') as HTMLElement;
/**
 * Zero means that the view rests at the end. With a content height of 2000, a view of 500 and a
 * scrollTop of 1300, the distance is 200.
 */
const distanceToEnd = () => {
  const { scrollHeight, scrollTop, clientHeight } = scroller();
  return Math.round(scrollHeight - scrollTop - clientHeight);
};
/**
 * Gives NaN while the row isn't in the document. NaN fails every greater-than check, so a waiting
 * assertion goes on until the row is drawn.
 */
const topOf = (id: string) =>
  Math.round(document.querySelector(`[data-message-id="${id}"]`)?.getBoundingClientRect().top ?? Number.NaN);
const frame = () => new Promise(requestAnimationFrame);

/** The values that show at the start of each frame, when the last one has been painted. */
async function watch<Value>(read: () => Value, frames = 20): Promise<Value[]> {
  // A set keeps each distinct value once, in the order first seen. A result with a single entry
  // thus proves that nothing changed in any sampled frame.
  const seen = new Set<Value>();
  for (let count = 0; count < frames; count += 1) {
    await frame();
    seen.add(read());
  }
  return [...seen];
}

let seq = 0;
/**
 * All events of a test share one request, session and turn; only `seq` grows, from the 0 that
 * beforeEach sets.
 */
function stream(eventType: string, fields: object): void {
  bridge.push('onChatStreamEvent', {
    type: 'event',
    requestId: 'request',
    sessionId: 's',
    event: { eventType, turnId: 't', timestampUnixMs: Date.now(), seq, ...fields },
  });
  seq += 1;
}
const write = (delta: string) => stream('text_delta', { delta });

/**
 * Rendering may finish after this call returns, hence the wait for the live tail and then four
 * frames to settle. A second call in the same test updates the mounted Screen and keeps its state.
 */
async function open(props: Partial<ConversationMessageFlowProps> = {}): Promise<void> {
  root.render(<Screen {...props} />);
  await vi.waitFor(() => expect(scroller().querySelector('[data-live-tail]')).toBeTruthy());
  await watch(distanceToEnd, 4);
}

beforeEach(() => {
  // Several tests match Chinese wording, so the locale must be set before anything renders.
  activeLocale.set('zh-CN');
  seq = 0;
  // The mock must exist before the bridge is scripted with it, since tests later change and
  // inspect this same mock.
  resolveApproval = vi.fn(async () => ({ ok: true }));
  bridge = scriptBridge({ resolveApproval, writeClipboardText: async () => {} });
  const place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
});
afterEach(() => {
  // React takes down its own tree before the body is emptied. Emptying the body also removes
  // elements that a test has added beside the root.
  root.unmount();
  document.body.replaceChildren();
  removeBridge();
});

it('says that an answer goes on while nothing of it moves', async () => {
  await open();
  write('Let me see.');
  const sign = page.getByTestId('generating-placeholder');
  // The first words remove the sign. It must come back by itself when no further event arrives,
  // and go again once a tool runs.
  await expect.element(sign).not.toBeInTheDocument();
  await expect.element(sign, { timeout: 5000 }).toBeVisible();
  stream('tool_executing', { callId: 'c', toolName: 'shell.run' });
  await expect.element(sign).not.toBeInTheDocument();
});

it('loses neither the conversation nor the words of a message that cannot be drawn', async () => {
  // The renderer is kept in a store outside the React tree, so unmounting doesn't bring the former
  // one back; the test does so at its end.
  const drawn = markdownResourceRenderer.get();
  setMarkdownResourceRenderer(() => {
    throw new Error('broken');
  });
  await open();
  say('![Plan](plan.png)');
  await expect.element(page.getByTestId('message-failure')).toBeVisible();
  await expect.element(page.getByText('![Plan](plan.png)')).toBeVisible();
  // 1500 nested roots are far more than a formula normally holds. The source must appear as text,
  // and the failure count must stay at the one from the picture before.
  say(`$$${'\\sqrt{'.repeat(1500)}x${'}'.repeat(1500)}$$`);
  await expect.element(page.getByText(/(\\sqrt{){1500}x/)).toBeVisible();
  expect(page.getByTestId('message-failure').elements()).toHaveLength(1);
  markdownResourceRenderer.set(drawn);
});

it('draws the two ends of an overlong answer, and more of it on request without moving what is read', async () => {
  await open();
  // Each paragraph has 40 times 24 characters and two line breaks, 962 in all; 300 of them make
  // 288,600, well above the 200,000 that may be drawn.
  write(`${'It goes on for a while. '.repeat(40)}\n\n`.repeat(300));
  const more = page.getByTestId('show-more-of-answer');
  await expect.element(more).toBeVisible();
  expect(document.querySelector('[data-message-id="answer"]')?.textContent?.length).toBeLessThan(200_000);
  const button = more.element();
  button.scrollIntoView({ block: 'center' });
  // The last block above the button is the reference for what is being read: its lower edge must
  // stay put when more text appears below it.
  const above = button.closest('.message-part')?.previousElementSibling?.lastElementChild;
  const bottomOf = () => Math.round(above?.getBoundingClientRect().bottom ?? Number.NaN);
  // Measuring starts only when no styled div is left directly under the markdown, followed by 20
  // frames, so that late layout changes aren't blamed on the click.
  await vi.waitFor(() => expect(document.querySelector('.markdown > div[style]')).toBeNull(), 10_000);
  await watch(bottomOf);
  const before = bottomOf();
  // A dispatched event leaves the scroll position alone, whereas a driven click may first scroll
  // its target into view.
  button.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(await watch(bottomOf)).toEqual([before]);
  // The button has been pushed down by over 500 pixels while the text above it stood still, so the
  // added text went in between.
  expect(Math.round(button.getBoundingClientRect().top)).toBeGreaterThan(before + 500);
});

it('follows an answer to its end, until the reader scrolls up or says something', async () => {
  await open();
  await expect.element(page.getByTestId('generating-placeholder')).toBeVisible();
  write('The first paragraph.\n\n'.repeat(20));
  expect(await watch(distanceToEnd)).toEqual([0]);

  scroller().scrollTop -= 200;
  // The browser reports a scroll with the next frame, so the list learns of it here, before more
  // text arrives.
  await frame();
  const reading = topOf('answer');
  write('More of it.\n\n'.repeat(20));
  expect(await watch(() => topOf('answer'))).toEqual([reading]);
  // The reader was 200 pixels from the end, and the new paragraphs add to that distance.
  expect(distanceToEnd()).toBeGreaterThan(200);

  say('Stop');
  await vi.waitFor(() => expect(topOf('said0')).toBeGreaterThan(0));
  expect(await watch(distanceToEnd)).toEqual([0]);
});

it('redraws nothing but the end of what is being written', async () => {
  await open();
  // A finished call and a finished paragraph stand before the growing block, so the observer also
  // covers parts that should stay untouched.
  stream('tool_started', { callId: 'c', toolName: 'file.read', arguments: { path: 'a.ts' } });
  stream('tool_completed', { callId: 'c', toolResult: 'ok' });
  write('Done.\n\nNext');
  await watch(distanceToEnd, 40);

  const lastBlock = document.querySelector('[data-streaming="true"] .markdown > :last-child');
  const changed: string[] = [];
  // Changes inside the last block are expected and skipped. For others the text is kept, so that a
  // failed assertion shows what was redrawn.
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes)
      if (!lastBlock?.contains(target)) changed.push(String(target.textContent));
  });
  observer.observe(scroller(), { subtree: true, childList: true, attributes: true, characterData: true });
  for (let count = 0; count < 10; count += 1) {
    write(' word');
    await frame();
  }
  // Waiting for all ten words ensures that the observer has seen every write before it is
  // disconnected. It also proves that the block is still the same element, as a replaced one would
  // stop growing.
  await expect.poll(() => lastBlock?.textContent).toBe(`Next${' word'.repeat(10)}`);
  observer.disconnect();
  expect(changed).toEqual([]);
});

it('lets the user approve a call by keyboard, and asks again when that fails', async () => {
  // Only the first call is rejected; the next falls back to the answer set in beforeEach.
  resolveApproval.mockRejectedValueOnce(new Error('The daemon is gone'));
  await open();
  const approve = page.getByTestId('approval-approve-button');
  // A click that was on its way to something else must not answer.
  const isEnabledAtOnce = new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      if (!approve.query()) return;
      observer.disconnect();
      resolve(approve.query()?.matches(':enabled'));
    });
    observer.observe(document.body, { subtree: true, childList: true });
  });
  stream('turn_suspended_for_approval', {
    callId: 'c',
    approvalId: 'a',
    toolName: 'shell.run',
    arguments: { command: 'rm -r build' },
  });
  const card = page.getByTestId('assistant-approval-card');
  await expect.element(card).toHaveAttribute('data-approval-state', 'pending');
  await expect.element(card).toHaveTextContent('rm -r build');

  expect(await isEnabledAtOnce).toBe(false);
  await expect.element(approve).toBeEnabled();
  // `detail` is the click count: 2 is the second half of a double click, 1 a single click. Neither
  // of the clicks sent here is meant to answer, so the one call counted below belongs to the Enter
  // key.
  const clickAtOnce = (detail: number) =>
    approve.element().dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  clickAtOnce(2);
  // The button slides away and back, under a mouse that rests.
  await userEvent.hover(approve);
  // The margin pushes the button from under the pointer, and clearing it brings the button back.
  // Polling `:hover` confirms that the browser has noticed each move before the next step.
  for (const [margin, isThere] of [['20rem', false] as const, ['', true] as const]) {
    document.body.style.marginTop = margin;
    await expect.poll(() => approve.element().matches(':hover')).toBe(isThere);
  }
  clickAtOnce(1);
  approve.element().focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(resolveApproval).toHaveBeenCalledTimes(1));
  // After the rejection the card must be open for an answer again.
  await expect.element(card).toHaveAttribute('data-approval-state', 'pending');
  await expect.element(approve).toBeEnabled();

  // Two presses must end on the approve button, so that the next Enter is a second answer by
  // keyboard.
  await userEvent.keyboard('{Tab}');
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(approve.element());
  // Added only after the Tab presses, so it can't take part in them. It is where focus must go
  // once the card has left the list.
  const composer = document.body.appendChild(document.createElement('textarea'));
  await userEvent.keyboard('{Enter}');
  await expect.element(card).toHaveAttribute('data-approval-state', 'approved');
  expect(resolveApproval).toHaveBeenLastCalledWith({
    approvalId: 'a',
    callId: 'c',
    approved: true,
    decision: 'approved',
  });
  expect(approve.query()).toBeNull();
  // The focused button is gone now, yet focus must stay within the card instead of dropping to the
  // body.
  expect(card.element().contains(document.activeElement)).toBe(true);

  await open({ messages: history });
  await expect.poll(() => document.activeElement).toBe(composer);
});

it('copies a message from its menu, and leaves links to theirs', async () => {
  // The call between the two texts must not appear in the copy, which joins the texts with an
  // empty line.
  const parts: MessagePart[] = [
    { id: 'a', type: 'text', text: 'Read [this](https://example.com/) first.' },
    {
      id: 'call',
      type: 'tool-call',
      callId: 'c',
      name: 'file.read',
      argumentsJson: '{"path":"a.ts"}',
      durationMs: 40,
    },
    { id: 'b', type: 'text', text: 'Then that.' },
  ];
  await open({ messages: [{ ...makeMessage('m', ''), parts }] });
  // Within this test the name hides the stream helper `write`. The stub records what is copied and
  // leaves the real clipboard alone.
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  const menu = page.getByTestId('assistant-message-context-menu');
  for (const target of [page.getByRole('link'), page.getByText('40ms')]) {
    await target.click({ button: 'right' });
    expect(menu.query()).toBeNull();
  }

  const openMenu = async () => {
    await page.getByText('Then that.').click({ button: 'right' });
    // Keys reach the menu only once focus is inside it, so being visible isn't enough.
    await expect.poll(() => menu.query()?.matches(':focus-within')).toBe(true);
  };
  await openMenu();
  const leaked = vi.fn();
  // The window is the last stop of a bubbling key press, so a call here would mean that Escape
  // went on past the menu.
  window.addEventListener('keydown', leaked);
  await userEvent.keyboard('{Escape}');
  window.removeEventListener('keydown', leaked);
  await expect.poll(() => menu.query()).toBeNull();
  expect(leaked).not.toHaveBeenCalled();

  await openMenu();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => menu.query()).toBeNull();
  const [[item]] = write.mock.calls[0] as [[ClipboardItem]];
  const readAs = async (type: string) => (await item.getType(type)).text();
  expect([await readAs('text/plain'), await readAs('text/html')]).toEqual([
    'Read [this](https://example.com/) first.\n\nThen that.',
    '<p>Read <a href="https://example.com/">this</a> first.</p><p>Then that.</p>',
  ]);
  // A page that may not write so leaves it to the application.
  write.mockRejectedValue(new Error('denied'));
  await openMenu();
  await userEvent.keyboard('{Enter}');
  // The exact list also shows that the first copy, which the page could write itself, made no call
  // to the bridge.
  await expect
    .poll(() => bridge.calls)
    .toEqual([['writeClipboardText', 'Read [this](https://example.com/) first.\n\nThen that.']]);

  // A selection that was there before the right click keeps the message's menu closed.
  getSelection()?.selectAllChildren(document.body);
  expect(getSelection()?.toString().trimEnd()).toMatch(/Then that\.$/);
  await page.getByText('Then that.').click({ button: 'right' });
  expect(menu.query()).toBeNull();
  // As macOS does it.
  getSelection()?.removeAllRanges();
  const words = page.getByText('Then that.').element();
  // This selects the words during the press itself. Such a selection comes from the click, not
  // from the reader, so the menu must still open.
  words.addEventListener('mousedown', () => getSelection()?.selectAllChildren(words), { once: true });
  await page.getByText('Then that.').click({ button: 'right' });
  await expect.element(menu).toBeVisible();
  write.mockRestore();
});

it('keeps a message as the reader left it when newer ones come', async () => {
  const thought: MessagePart = { id: 'r', type: 'reasoning', text: 'First look around.', durationMs: 3000 };
  // The label holds a line break and an invisible character; both must be spelled out as code
  // points in the option.
  const argumentsJson = JSON.stringify({
    question: 'Which colour?',
    options: [{ label: 'Blue\n\u{e0041}' }],
  });
  const question: MessagePart = { id: 'q', type: 'tool-call', name: 'ask', callId: 'q', argumentsJson };
  const thinking = { ...makeMessage('thinking', ''), parts: [thought, question] };
  await open({ messages: [...history, thinking] });
  // The label says that thinking took 3 seconds, from the duration of 3000 milliseconds. Clicking
  // it unfolds the thought.
  await page.getByText('思考了 3 秒').click();
  await expect.element(page.getByText('First look around.')).toBeVisible();
  const { activeElement } = document;

  // The same root and component are used, so React updates the rows that exist, and the unfolded
  // thought and the focus can be compared.
  root.render(<Screen messages={[...history, thinking, makeMessage('next', 'Found it.')]} />);
  await expect.element(page.getByText('Found it.')).toBeVisible();
  await expect.element(page.getByText('First look around.')).toBeVisible();
  expect(document.activeElement).toBe(activeElement);

  const option = page.getByTestId('inline-ask-option-0');
  await expect.element(option).toHaveTextContent('Blue[U+000A][U+E0041]');
  await option.click();
  await page.getByTestId('inline-ask-custom-input').fill('Rather gr');
  // Far from the view and the last click it isn't even drawn.
  await page.getByText('Found it.').click();
  scroller().scrollTop = 0;
  // Waiting until the row has left the document matters: only then do the checks below prove that
  // its state outlives its elements.
  await expect.poll(() => page.getByText('思考了 3 秒').query()).toBeNull();
  scroller().scrollTop = scroller().scrollHeight;
  await expect.element(page.getByText('First look around.')).toBeVisible();
  await expect.element(option).toHaveAttribute('aria-pressed', 'true');
  await expect.element(page.getByTestId('inline-ask-custom-input')).toHaveValue('Rather gr');
});

it('folds earlier messages away beside other lists, and unfolds them in place', async () => {
  const onLoadEarlier = vi.fn();
  // Without virtualization 24 of the 40 messages start folded, which makes m24 the first one
  // shown.
  const props = { messages: history, virtualized: false, hasMoreHistory: true, onLoadEarlier };
  await open(props);
  const earlier = page.getByTestId('expand-earlier-messages');
  await expect.element(earlier).toHaveTextContent('已折叠更早的 24 条，还有更早消息未加载');
  const moves: number[] = [];
  // Scrolls up in steps of 40 pixels until the label no longer says that messages are folded; the
  // limit of 100 ends the loop if it never changes.
  for (let step = 0; step < 100 && earlier.element().textContent?.startsWith('已折叠'); step += 1) {
    const before = topOf('m24');
    scroller().scrollTop -= 40;
    await watch(distanceToEnd, 2);
    if (!Number.isNaN(before)) moves.push(topOf('m24') - before);
  }
  await expect.element(earlier).toHaveTextContent('还有更早消息未加载，向上滚动或点击加载');
  // A step of 40 may move the row down by 0 to 40 pixels, and one more is allowed for rounding.
  // Anything else would be a jump caused by unfolding.
  expect(moves.filter((distance) => distance < 0 || distance > 41)).toEqual([]);
  expect(onLoadEarlier).not.toHaveBeenCalled();
  await earlier.click();
  expect(onLoadEarlier).toHaveBeenCalled();
});

/** The text that another program gets; nothing when it comes later. */
function copySelection(): string {
  const clipboardData = new DataTransfer();
  const event = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true });
  const place = getSelection()?.anchorNode;
  (place instanceof Element ? place : place?.parentElement)?.dispatchEvent(event);
  return clipboardData.getData('text/plain');
}
const linesOf = (text: string) => [...text.matchAll(/Line (\d+)/g)].map(([, number]) => Number(number));
/**
 * Both ends are included: 2 and 4 give 2, 3, 4.
 */
const numbersFrom = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, place) => first + place);

it('holds and copies all that is selected, however far it reaches', async () => {
  const messages = Array.from({ length: 400 }, (_, index) => makeMessage(`n${index}`, `Line ${index}.`));
  await open({ messages });
  const textOf = (id: string) => document.querySelector(`.message-row[data-message-id="${id}"] p`) as Node;
  // The selection starts behind the text of row 390 and is then extended upwards, so its anchor
  // scrolls far out of view.
  getSelection()?.collapse(textOf('n390'), 1);
  for (const [distance, first] of [
    [3000, 'n350'],
    [30_000, 'n2'],
  ] as const) {
    scroller().scrollTop -= distance;
    await vi.waitFor(() => expect(textOf(first)).toBeTruthy());
    getSelection()?.extend(textOf(first), 0);
    await watch(distanceToEnd, 4);
    // For the near row the browser's own selection must hold all 41 lines, 350 to 390. For the far
    // one the copied text is checked instead, since fewer than 60 rows may be drawn while 389
    // lines are selected.
    const isNear = first === 'n350';
    expect(linesOf(isNear ? String(getSelection()) : copySelection())).toEqual(
      numbersFrom(Number(first.slice(1)), 390),
    );
  }
  expect(document.querySelectorAll('.message-row').length).toBeLessThan(60);
});

it('copies a conversation with what is still to be read, and nothing later where that fails', async () => {
  const copied = vi.fn(async (_: string) => {});
  // Replaces the bridge from beforeEach before anything renders, so that late clipboard writes can
  // be counted.
  bridge = scriptBridge({ writeClipboardText: copied });
  const messages = Array.from({ length: 60 }, (_, index) => makeMessage(`n${index}`, `Line ${index}.`));
  // `first` is the index of the earliest loaded message: 40 leaves the last 20, and two successful
  // loads lead through 20 to 0.
  const pages = atom({ first: 40, isLoading: false });
  let isFailing = true;
  // A call during a running load does nothing, so overlapping requests can't skip a page. A
  // failing load ends with `first` unchanged.
  async function load() {
    const { first, isLoading } = pages.get();
    if (isLoading) return;
    pages.set({ first, isLoading: true });
    await frame();
    pages.set({ first: isFailing ? first : first - 20, isLoading: false });
  }
  const list: { current: MessageFlowHandle | null } = { current: null };
  function Paged() {
    const { first, isLoading } = useStore(pages);
    const props = { hasMoreHistory: first > 0, loadingEarlier: isLoading, onLoadEarlier: load, ref: list };
    return <Screen messages={messages.slice(first)} {...props} />;
  }
  root.render(<Paged />);
  await vi.waitFor(() => expect(list.current).toBeTruthy());
  await watch(distanceToEnd, 4);

  list.current?.selectAll();
  // Earlier messages are still to be loaded, so nothing can be handed over during the event
  // itself.
  expect(copySelection()).toBe('');
  await watch(distanceToEnd, 4);
  isFailing = false;
  // The user scrolls up.
  for (let count = 0; count < 2; count += 1) await load();
  await watch(distanceToEnd, 4);
  expect(copied).not.toHaveBeenCalled();

  pages.set({ first: 40, isLoading: false });
  await watch(distanceToEnd, 4);
  list.current?.selectAll();
  expect(copySelection()).toBe('');
  // With loads that succeed, the whole text arrives later through the bridge, all 60 lines in
  // order.
  await vi.waitFor(() => expect(copied).toHaveBeenCalled());
  expect(linesOf(String(copied.mock.lastCall))).toEqual(numbersFrom(0, 59));
});

it('copies all of a conversation at once after it was selected', async () => {
  const list: { current: MessageFlowHandle | null } = { current: null };
  const messages = Array.from({ length: 60 }, (_, index) => makeMessage(`n${index}`, `Line ${index}.`));
  await open({ messages, ref: list });
  list.current?.selectAll();
  // No frame passes between selecting and copying, so the full text must be ready even for rows
  // that aren't drawn.
  expect(linesOf(copySelection())).toEqual(numbersFrom(0, 59));
});

it('names who speaks, and tells what waits for the user and that an answer is whole', async () => {
  await open({ speakerName: 'Wren' });
  write('One step.');
  // The messages of the history are from the assistant as well, so the last group is the one being
  // written.
  const answer = page.getByRole('group', { name: 'Wren' }).last();
  await expect.element(answer).toHaveTextContent('One step.');
  // This stays empty while the answer is being written; it is filled only after the turn has
  // completed.
  await expect.element(page.getByTestId('answer-announcement')).toBeEmptyDOMElement();
  const question = page.getByTestId('approval-announcement');
  await expect.element(question).toBeEmptyDOMElement();
  stream('turn_suspended_for_approval', { callId: 'c', toolName: 'shell.run', approvalId: 'a' });
  await expect.element(question).toHaveTextContent(/^Wren等待审批：允许执行/);
  stream('turn_completed', {});
  await expect.element(page.getByTestId('answer-announcement')).toHaveTextContent('Wren已回复');
});

it('asks a stranger for a picture only on a click, whoever has written its address', async () => {
  // A loopback address keeps the request that the click releases on this machine.
  const picture = '![](http://127.0.0.1:9/?secret)';
  await open({
    messages: [
      makeMessage('pasted', `${picture} http://127.0.0.1:9/bare.png`, { role: 'user' }),
      makeMessage('answer', `[See ${picture}](http://127.0.0.1:9/page) ![](http://127.0.0.1:9/film.mp4)`),
    ],
  });
  const countPictures = () => document.querySelectorAll('[data-message-id] img').length;
  const heldTexts = () => {
    const held = page.getByTestId('held-web-media').elements();
    return held.map(({ textContent }) => textContent);
  };
  const [image, film] = ['图片', '视频'].map((kind) => `点击后从 127.0.0.1:9 加载${kind}`);
  // The order follows the messages: the pasted picture, the bare address, the picture inside the
  // link, then the film. Index 2 below is therefore the linked picture.
  expect([countPictures(), heldTexts()]).toEqual([0, [image, image, image, film]]);
  const opened = vi.spyOn(window, 'open');
  // Remembers how many bridge calls came before the click, so that only later ones are compared.
  const known = bridge.calls.length;
  await page.getByTestId('held-web-media').nth(2).click();
  expect([countPictures(), heldTexts()]).toEqual([1, [image, image, film]]);
  // The link around it stays closed.
  expect([opened.mock.calls, bridge.calls.slice(known)]).toEqual([[], []]);
});
