/*
 * Checks in a real browser that the list keeps its scroll position, since that depends on true
 * layout, scroll events and the order of steps within a frame. `open` renders a small list, which
 * hands its virtualizer and its state setter to the tests through module variables. A test then
 * waits for the position to settle, changes heights, messages or the scroll position, and compares
 * what `watch` saw frame by frame. Scrolling, pressing and the end of a glide are brought about by
 * script, partly with events dispatched by hand.
 */
import { type ReactNode, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { toggleWithScrollAnchor } from '../../design/collapsible/scroll_anchor';
import type { ChatVirtualizer } from './chat_virtualizer';
import { useChatVirtualizer } from './use_chat_virtualizer';

interface Message {
  id: string;
  height: number;
}

const VIEW_HEIGHT = 400;
/** Between 25 and 320 pixels, where the list expects 80. */
const makeMessages = (first: number, last: number): Message[] =>
  Array.from({ length: last - first + 1 }, (_, place) => {
    // The height depends on the number alone, so a message keeps it when the range is extended: m1
    // gets 25 + 37 * 5 = 210. The second remainder serves numbers below zero, where the first is
    // negative: for -1 it turns -37 into 23, which gives 140.
    const number = first + place;
    return { id: `m${number}`, height: 25 + ((((number * 37) % 60) + 60) % 60) * 5 };
  });

let root: Root;
let list: ChatVirtualizer<Message>;
let draw: (messages: Message[]) => void;
/**
 * `List` reads both mocks while rendering, so they have to be replaced before `open`.
 */
let onLoadEarlier = vi.fn();
let onUnfilled = vi.fn();

function List({ initial }: { initial: Message[] }): ReactNode {
  const [messages, setMessages] = useState(initial);
  const [scrollElement, setScrollElement] = useState<HTMLElement | null>(null);
  const options = { estimateSize: () => 80, onLoadEarlier, onUnfilled };
  // The last message isn't given to the virtualizer. It is the tail, drawn below the rows in the
  // normal flow, which is why `row` gets no start for it.
  list = useChatVirtualizer(messages.slice(0, -1), scrollElement, options);
  draw = setMessages;
  const tail = messages.at(-1);
  const row = (message: Message | undefined, start?: number) => (
    <div
      key={message?.id}
      ref={list.measureElement}
      data-message-id={message?.id}
      style={
        start === undefined
          ? {}
          : { position: 'absolute', width: '100%', transform: `translateY(${start}px)` }
      }
    >
      <div className="body" style={{ height: message?.height }} />
    </div>
  );
  return (
    <div ref={setScrollElement} id="scroller" style={{ height: VIEW_HEIGHT, overflowY: 'auto' }}>
      <div style={{ height: list.totalSize, position: 'relative' }}>
        {list.virtualItems.map(({ index, start }) => row(messages[index], start))}
      </div>
      {row(tail)}
      <div style={{ height: list.bottomSpacerHeight }} />
    </div>
  );
}

const scroller = () => document.getElementById('scroller') as HTMLElement;
/**
 * What follows an awaited frame still runs before the layout of that frame. A change made there is
 * thus measured and corrected before the next frame is read.
 */
const frame = () => new Promise(requestAnimationFrame);
const rowOf = (id: string) => document.querySelector<HTMLElement>(`[data-message-id="${id}"]`);
/** The top of a message in the view, in whole pixels. */
const topOf = (id: string) =>
  Math.round((rowOf(id)?.getBoundingClientRect().top ?? Number.NaN) - scroller().getBoundingClientRect().top);
const distanceToEnd = () =>
  Math.round(scroller().scrollHeight - scroller().scrollTop - scroller().clientHeight);
/**
 * Goes past React, so that the list learns of it by observing sizes alone. Does nothing for a row
 * that isn't drawn.
 */
const grow = (id: string, height: number) => {
  const body = rowOf(id)?.querySelector<HTMLElement>('.body');
  if (body) body.style.height = `${height}px`;
};

/** The values that the user has seen: asks at the start of each frame, when the last one has been painted. */
async function watch<Value>(read: () => Value, frames = 4): Promise<Value[]> {
  // A set, so that a steady position gives one value, and a jump in even one of the frames read
  // adds a second.
  const seen = new Set<Value>();
  for (let count = 0; count < frames; count += 1) {
    await frame();
    seen.add(read());
  }
  return [...seen];
}

async function open(messages: Message[]): Promise<void> {
  const place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
  root.render(<List initial={messages} />);
  await vi.waitFor(() => expect(scroller()).toBeTruthy());
}

/**
 * The scroll event comes with the first frame; the second leaves time for the drawing that follows
 * from it.
 */
async function scrollBy(distance: number): Promise<void> {
  scroller().scrollTop += distance;
  await frame();
  await frame();
}

beforeEach(() => {
  onLoadEarlier = vi.fn();
  onUnfilled = vi.fn();
});
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

it('opens at the end, with the rows around it alone, and stays there while they grow', async () => {
  await open(makeMessages(1, 1000));
  expect(await watch(distanceToEnd)).toEqual([0]);
  // Drawn are the 400 pixels of the view and up to 600 on either side, which at the expected 80
  // pixels makes about a dozen rows here.
  expect(document.querySelectorAll('[data-message-id]').length).toBeLessThan(30);
  grow('m1000', 900);
  grow('m999', 700);
  expect(await watch(distanceToEnd)).toEqual([0]);
  draw([...makeMessages(1, 1000), { id: 'new', height: 500 }]);
  expect(await watch(distanceToEnd)).toEqual([0]);
  expect(onLoadEarlier).not.toHaveBeenCalled();
});

it('stays at the end when the same messages come back under other ids, higher than expected', async () => {
  const tall = (prefix: string) =>
    Array.from({ length: 40 }, (_, number) => ({ id: `${prefix}${number}`, height: 300 }));
  await open(tall('live'));
  await watch(distanceToEnd);
  // No id is known any more, so unmeasured rows count 80 pixels instead of 300. The list shrinks
  // at first and the browser moves the view up, which must not pass for a step of the user's.
  draw(tall('stored'));
  expect(await watch(distanceToEnd)).toEqual([0]);
  expect(list.isAtBottom).toBe(true);
});

it('stays at the end when the page is laid out before the next message takes the place of the last', async () => {
  const messages = makeMessages(1, 40);
  await open(messages);
  await watch(distanceToEnd);
  // As the browser does when the focus goes with what is removed.
  scroller().removeChild = (child) => {
    Node.prototype.removeChild.call(scroller(), child);
    // Reading the scroll height forces a layout while the old tail is gone and the next isn't
    // there yet.
    distanceToEnd();
    return child;
  };
  draw([...messages.slice(0, -1), { id: 'next', height: 300 }]);
  expect(await watch(distanceToEnd)).toEqual([0]);
});

it('lets go of the end at the smallest step up, and takes it again when the user comes back', async () => {
  await open(makeMessages(1, 50));
  await watch(distanceToEnd);
  // Well within the 48 pixels that count as the end, and still enough to let go of it.
  await scrollBy(-5);
  const top = topOf('m50');
  grow('m50', 2000);
  expect(await watch(() => topOf('m50'))).toEqual([top]);
  await scrollBy(5000);
  scroller().scrollTop -= 300;
  grow('m50', 2200); // In the same frame, before the scrolling is announced.
  // The 300 pixels scrolled up and the 200 that the message grew from 2000 to 2200.
  expect(await watch(distanceToEnd)).toEqual([500]);
  await scrollBy(5000);
  grow('m50', 2500);
  expect(await watch(distanceToEnd)).toEqual([0]);
});

it('keeps what is read in place while messages come and grow above it', async () => {
  await open(makeMessages(1, 100));
  await watch(distanceToEnd);
  await scrollBy(-3000);
  const [reading] = list.virtualItems.filter(({ key }) => topOf(key) >= 0);
  const id = reading?.key ?? '';
  const top = topOf(id);
  // The row directly above ends exactly where this one starts, so the strict comparison leaves it
  // out. The top of the view may cut through it, and then it is itself what is read.
  const above = list.virtualItems.filter(({ end }) => end < (reading?.start ?? 0)).slice(-2);
  for (const { key, size } of above) grow(key, size + 30);
  expect(await watch(() => topOf(id))).toEqual([top]);

  // Puts 401 messages before the first one, each taken for 80 pixels until it is drawn.
  draw(makeMessages(-400, 100));
  expect(await watch(() => topOf(id))).toEqual([top]);
  // The rows above are still unmeasured, and the user goes on scrolling.
  for (let step = 0; step < 20; step += 1) {
    const first = list.virtualItems.find(({ key }) => topOf(key) >= 0)?.key ?? '';
    const firstTop = topOf(first);
    await scrollBy(-50);
    // Rows measured on the way must not add to the step: 50 pixels up move the row down by 50.
    expect(topOf(first)).toBe(firstTop + 50);
  }
});

it('keeps what is read in place while a picture loads above it in the same message', async () => {
  await open([...makeMessages(1, 50), { id: 'tall', height: 20 }]);
  const text = document.createElement('div');
  text.dataset.item = 'text';
  text.style.height = '1000px';
  rowOf('tall')?.append(text);
  await watch(distanceToEnd);
  // The message is 1020 pixels high, so the view now begins 320 pixels into it, within the text.
  // Holding the top of the message would not be enough.
  await scrollBy(-300);
  const topOfText = () => Math.round(text.getBoundingClientRect().top);
  const top = topOfText();
  grow('tall', 400);
  expect(await watch(topOfText)).toEqual([top]);
  scroller().scrollTop -= 50;
  grow('tall', 600); // In the same frame as a step of the user's.
  expect(await watch(topOfText)).toEqual([top + 50]);
});

it('glides to the end and follows it from there', async () => {
  await open(makeMessages(1, 100));
  await watch(distanceToEnd);
  await scrollBy(-3000);
  list.scrollToBottom(true);
  // More than one distance shows that the way was glided and not jumped.
  expect((await watch(distanceToEnd)).length).toBeGreaterThan(1);
  // The glide was aimed at the old end, so the list has to go on to the new one.
  grow('m100', 2000);
  await vi.waitFor(() => expect(distanceToEnd()).toBe(0), { timeout: 2000 });
  expect(list.isAtBottom).toBe(true);
});

it('gets to the end also where the page hears only then of the way up before', async () => {
  await open(makeMessages(1, 100));
  await watch(distanceToEnd);
  // Its scroll event is still to come when the glide begins, and must not be taken for a step away
  // from the end.
  scroller().scrollTop = 0;
  list.scrollToBottom(true);
  scroller().dispatchEvent(new Event('scrollend'));
  expect(await watch(distanceToEnd)).toEqual([0]);
});

it('lets a slow computer glide to the end for as long as it needs', async () => {
  await open(makeMessages(1, 100));
  await watch(distanceToEnd);
  await scrollBy(-3000);
  vi.spyOn(scroller(), 'scrollTo').mockImplementation(() => {});
  // Each of the steps below is over at once, but not the way.
  const keepSilent = (event: Event) => event.stopPropagation();
  // Capturing at the window stops the event before it reaches the list.
  window.addEventListener('scrollend', keepSilent, true);
  list.scrollToBottom(true);
  for (let step = 0; step < 5; step += 1) {
    scroller().scrollTop += 100;
    // Five steps take 1500 milliseconds, longer than the 600 after which the list looks whether
    // the view still moves. It may end the glide only if nothing has moved since.
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
  expect(distanceToEnd()).toBeGreaterThan(1000);
  window.removeEventListener('scrollend', keepSilent, true);
  scroller().dispatchEvent(new Event('scrollend'));
  expect(await watch(distanceToEnd)).toEqual([0]);
});

it('stays where a key leads on the way to the end', async () => {
  await open(makeMessages(1, 100));
  await watch(distanceToEnd);
  await scrollBy(-3000);
  list.scrollToBottom(true);
  // Has to come before the scrolling: the `scrollend` below then finds no glide to finish and
  // doesn't pull the view to the end.
  list.leaveWayToEnd();
  scroller().scrollBy(0, -100);
  scroller().dispatchEvent(new Event('scrollend'));
  await watch(distanceToEnd);
  expect(distanceToEnd()).toBeGreaterThan(1000);
});

it('asks for earlier messages as long as those that come leave room in the view', async () => {
  const counts: number[] = [];
  for (const first of [9, 9, 8, 1]) {
    const messages = Array.from({ length: 10 - first }, (_, place) => ({
      id: `m${first + place}`,
      height: 60,
    }));
    if (counts.length === 0) await open(messages);
    else draw(messages);
    await watch(distanceToEnd);
    counts.push(onUnfilled.mock.calls.length);
  }
  // The lists hold 1, 1, 2 and 9 messages of 60 pixels. The second brings nothing new, so nothing
  // is asked again; 120 pixels still leave room; 540 fill the view of 400.
  expect(counts).toEqual([1, 1, 2, 2]);
});

it('asks for earlier messages near the beginning', async () => {
  await open(makeMessages(1, 30));
  await watch(distanceToEnd);
  // Aims at 100 pixels, outside the 80 near the beginning where earlier messages are asked for;
  // the next step goes on by 50.
  await scrollBy(-scroller().scrollTop + 100);
  expect(onLoadEarlier).not.toHaveBeenCalled();
  await scrollBy(-50);
  expect(onLoadEarlier).toHaveBeenCalled();
});

// m500 is 125 pixels high, which leaves 275 of the view's 400 beside it: none of them above it for
// the start, half for the center, all for the end.
it.each([
  ['start', 'm500', 0],
  ['center', 'm500', 137],
  ['end', 'm500', 275],
  ['start', 'm998', 0],
] as const)('scrolls a message that was never drawn to the %s: %s', async (align, id, top) => {
  await open(makeMessages(1, 1000));
  await watch(distanceToEnd);
  list.scrollToKey(id, { align });
  expect(await watch(() => topOf(id))).toEqual([top]);
  await scrollBy(100_000);
  // Aligning to the start adds room below the tail, which has to go once the user is back at the
  // end.
  expect(list.bottomSpacerHeight).toBe(0);
});

it('leaves the position to a card that opens', async () => {
  await open(makeMessages(1, 50));
  await watch(distanceToEnd);
  const top = topOf('m50');
  toggleWithScrollAnchor(rowOf('m50'), () => grow('m50', 3000));
  // Forty frames instead of four, so that a late jump would show as well.
  expect(await watch(() => topOf('m50'), 40)).toEqual([top]);
  expect(list.isAtBottom).toBe(false);
  toggleWithScrollAnchor(rowOf('m50'), () => grow('m50', 2500));
  // Ends the hold of the card that was just toggled, which would otherwise keep its place.
  list.resetForSession();
  expect(await watch(distanceToEnd)).toEqual([0]);
});

it('leaves the text under a pressed pointer, and what was selected there, in place', async () => {
  await open(makeMessages(1, 50));
  await watch(distanceToEnd);
  // An event made this way counts as the main button, and it has to bubble to reach the listeners
  // on the list and the window.
  const press = (type: string) => rowOf('m50')?.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  const top = topOf('m50');
  press('pointerdown');
  grow('m50', 1000);
  expect(await watch(() => topOf('m50'))).toEqual([top]);
  press('pointerup');
  expect(await watch(distanceToEnd)).toEqual([0]);

  rowOf('m50')?.append('words');
  await watch(distanceToEnd);
  press('pointerdown');
  // Selected between pressing and releasing, since only a selection that changed during the press
  // holds the list.
  getSelection()?.selectAllChildren(rowOf('m50') as HTMLElement);
  press('pointerup');
  // The selection alone doesn't leave the end; the growth below it does.
  expect(list.isAtBottom).toBe(true);
  const selectedTop = topOf('m50');
  grow('m50', 1500);
  expect(await watch(() => topOf('m50'))).toEqual([selectedTop]);
  expect(list.isAtBottom).toBe(false);
  list.scrollToBottom();
  // As a click on a button does it.
  press('pointerdown');
  // The old selection is still there but unchanged by this press, so the list goes on following
  // its end.
  press('pointerup');
  grow('m50', 2000);
  expect(await watch(distanceToEnd)).toEqual([0]);
});

it('stays at the end when the browser moves the view along with the zoom', async () => {
  await open(makeMessages(1, 50));
  await watch(distanceToEnd);
  // The list compares this ratio with the one at the last scroll event. As it differs, the 40
  // pixels up don't count as the user's.
  const zoom = vi.spyOn(window, 'devicePixelRatio', 'get').mockReturnValue(1.25 * window.devicePixelRatio);
  await scrollBy(-40);
  grow('m50', 1000);
  expect(await watch(distanceToEnd)).toEqual([0]);
  zoom.mockRestore();
});
