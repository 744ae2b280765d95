/*
 * Checks in a real browser, with real layout, that a toggled card keeps its place on the screen,
 * and that animated content hides at the right time. A fresh list is scrolled to its end before
 * each test, and the cards toggle through `toggleWithScrollAnchor`. The anchor code keeps its hold
 * and its reserved room in module state, so each test must release them at the end.
 */
import { useRef, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../design.css';
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from './collapsible';
import { cancelScrollAnchorHold, isScrollAnchorActive, toggleWithScrollAnchor } from './scroll_anchor';

/**
 * Sizes in pixels. Ten cards with three open make 10 * 40 + 3 * 300 = 1300, so the end of the list
 * lies at scrollTop 1300 - 400 = 900.
 */
const CARD = 40;
const DETAILS = 300;
const VIEW = 400;

function Card({ index, startsOpen }: { index: number; startsOpen: boolean }) {
  const [isOpen, setOpen] = useState(startsOpen);
  const card = useRef<HTMLDivElement>(null);
  return (
    <div ref={card} data-message-id={index}>
      <Collapsible
        open={isOpen}
        onOpenChange={(open) => toggleWithScrollAnchor(card.current, () => setOpen(open))}
      >
        <CollapsibleTrigger
          child={({ props }) => (
            <button {...props} type="button" style={{ display: 'block', height: CARD }}>
              {index}
            </button>
          )}
        />
        <CollapsibleContent instant>{isOpen && <div style={{ height: DETAILS }} />}</CollapsibleContent>
      </Collapsible>
    </div>
  );
}

let root: Root;
let list: HTMLElement;

/** A list of ten cards, the last ones open, scrolled to its end. */
beforeEach(async () => {
  list = document.createElement('div');
  // Turns off the browser's own scroll anchoring, which could otherwise hide a failure of the code
  // under test.
  list.style.cssText = `height:${VIEW}px;overflow-y:auto;overflow-anchor:none`;
  document.body.append(list);
  root = createRoot(list);
  root.render(
    <div data-slot="chat-message-list-root">
      {Array.from({ length: 10 }, (_, index) => (
        <Card key={index} index={index} startsOpen={index > 6} />
      ))}
    </div>,
  );
  await vi.waitFor(() => expect(list.querySelectorAll('button')).toHaveLength(10));
  list.scrollTop = list.scrollHeight;
});

afterEach(() => {
  // `true` also drops the reserved room, whose scroll listener would otherwise stay with the old
  // list.
  cancelScrollAnchorHold(true);
  root.unmount();
  document.body.replaceChildren();
});

const trigger = (index: number) => [...list.querySelectorAll('button')][index] ?? list;
const topOf = (index: number) => trigger(index).getBoundingClientRect().top;
const frame = () => new Promise(requestAnimationFrame);
/**
 * What the list is taller than its cards and open details, which is the height reserved below
 * them.
 */
const roomBelow = () =>
  list.scrollHeight - CARD * 10 - DETAILS * list.querySelectorAll('button[data-state=open]').length;

test('cards at the end keep their place while they close, and the room below melts away', async () => {
  const end = list.scrollTop;
  for (const index of [9, 8]) {
    const top = topOf(index);
    trigger(index).click();
    expect(topOf(index)).toBeCloseTo(top, 0);
    await frame();
    expect(topOf(index)).toBeCloseTo(top, 0);
  }
  expect(list.scrollTop).toBeCloseTo(end, 0);
  // The view still ends at 1300 while the content has shrunk to 400 + 300 = 700, so 600 are
  // reserved.
  expect(roomBelow()).toBe(2 * DETAILS);

  // Ends the hold; while it lasts, scroll events don't shrink the room.
  window.dispatchEvent(new WheelEvent('wheel', { deltaY: -1 }));
  // Now the view ends at 600 + 400 = 1000, so 300 of the room beyond the 700 of content remain.
  list.scrollTop = end - DETAILS;
  await vi.waitFor(() => expect(roomBelow()).toBe(DETAILS));
  list.scrollTop = 0;
  await vi.waitFor(() => expect(roomBelow()).toBe(0));
});

test('a card stays where it is while others change above it', async () => {
  // Card 6 begins at 6 * 40 = 240, so it stands 40 below the top edge of the list.
  list.scrollTop = 200;
  const top = topOf(6);
  trigger(6).click();
  const above = document.createElement('div');
  // The list has to scroll on by these 90 pixels in a following frame to keep card 6 in place.
  above.style.height = '90px';
  list.querySelector('[data-message-id="0"]')?.append(above);
  await frame();
  await frame();
  expect(topOf(6)).toBeCloseTo(top, 0);
});

test('the list learns of the change, and may scroll again after half a second', async () => {
  const remeasure = vi.fn();
  list.addEventListener('virtual-remeasure', remeasure);
  trigger(3).click();
  expect(remeasure).toHaveBeenCalledOnce();
  expect(isScrollAnchorActive()).toBe(true);
  // Just past the 500 ms that a hold lasts.
  await new Promise((resolve) => setTimeout(resolve, 510));
  expect(isScrollAnchorActive()).toBe(false);
});

test('the wheel ends the hold; turned down, it gives back the room at once', () => {
  trigger(9).click();
  expect(roomBelow()).toBe(DETAILS);
  // An event made by script scrolls nothing, so the room goes because of the handler alone.
  window.dispatchEvent(new WheelEvent('wheel', { deltaY: 1 }));
  expect([isScrollAnchorActive(), roomBelow()]).toEqual([false, 0]);
});

test('without an element only the change happens', () => {
  const apply = vi.fn();
  toggleWithScrollAnchor(null, apply);
  expect(apply).toHaveBeenCalledOnce();
  expect(isScrollAnchorActive()).toBe(false);
});

function Animated({ isOpen }: { isOpen: boolean }) {
  return (
    <Collapsible open={isOpen}>
      <CollapsibleTrigger>More</CollapsibleTrigger>
      <CollapsibleContent>
        <p>Details</p>
      </CollapsibleContent>
    </Collapsible>
  );
}

test('content hides once it has closed, unless it opens again meanwhile', async () => {
  const find = () => list.querySelector<HTMLElement>('[data-slot=collapsible-content]');
  const isHidden = () => find()?.hidden;
  root.render(<Animated isOpen />);
  await vi.waitFor(() => expect(find()?.offsetHeight).toBeGreaterThan(0));
  expect(list.querySelector('button')?.getAttribute('aria-controls')).toBe(find()?.id);
  await new Promise((resolve) => setTimeout(resolve, 200));

  root.render(<Animated isOpen={false} />);
  await vi.waitFor(() => expect(find()?.inert).toBe(true));
  // Inert already, but still visible while it closes.
  expect(isHidden()).toBe(false);
  // Opening again in the middle of the close discards the wait for its animations.
  root.render(<Animated isOpen />);
  await new Promise((resolve) => setTimeout(resolve, 250));
  expect(isHidden()).toBe(false);
  root.render(<Animated isOpen={false} />);
  await vi.waitFor(() => expect(isHidden()).toBe(true));
});
