/*
 * Drives the resize handle in a real browser, inside a small panel that takes its width and
 * collapsed flag from the shared panel sizes. Those outlive a test, so each one starts by
 * expanding the panel and setting it to 260 pixels. Drags are synthetic: the press goes to the
 * button and the moves go to the window, where a running drag listens. Results are read back from
 * the panel sizes, the focus and the body's style.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../design/design.css';
import { usePanelCollapsed, usePanelWidth } from './panel_hooks';
import { PanelResizer, type PanelResizerProps } from './panel_resizer';
import { expandPanel, getPanelWidth, isPanelCollapsed, setPanelWidth } from './panel_sizes';

const PANEL = 'agents-list';
const limits = { panelId: PANEL, defaultWidth: 260, minWidth: 180, maxWidth: 520, collapseThreshold: 130 };
let root: Root;

function Panel(props: Partial<PanelResizerProps>) {
  const width = usePanelWidth(PANEL, limits.defaultWidth);
  const isCollapsed = usePanelCollapsed(PANEL);
  return (
    <aside style={{ position: 'relative', width: isCollapsed ? 28 : width, height: 300, marginLeft: 600 }}>
      <PanelResizer {...limits} side="right" collapsed={isCollapsed} {...props} />
    </aside>
  );
}

async function show(props: Partial<PanelResizerProps> = {}) {
  root.render(<Panel {...props} />);
  await expect.element(page.getByRole('button')).toBeInTheDocument();
}

/** Presses the shown button at 700 and moves to each place in turn, without letting go. */
function drag(kind: 'pointer' | 'mouse', places: number[], button = 0) {
  const Event = kind === 'pointer' ? PointerEvent : MouseEvent;
  const init = { bubbles: true, cancelable: true, button, clientX: 700 };
  page
    .getByRole('button')
    .element()
    .dispatchEvent(new Event(`${kind}down`, init));
  // Only the distance from 700 matters: a move to 740 is a travel of 40.
  for (const clientX of places) window.dispatchEvent(new Event(`${kind}move`, { clientX }));
}

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  expandPanel(PANEL);
  // The wide limits let the default width through unclamped.
  setPanelWidth(PANEL, limits.defaultWidth, 0, 1000);
});

afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

// Widths start at 260. In the fifth case 690 gives 250, then 569 asks for 129, which is below 130:
// the panel collapses, the drag ends, and the move to 900 no longer counts. The stored width stays
// at 250, the last one accepted.
it.each<[string, Parameters<typeof drag>, Partial<PanelResizerProps>, number, boolean]>([
  ['wider', ['pointer', [740]], {}, 300, false],
  ['wider from the left edge', ['mouse', [660]], { side: 'left' }, 300, false],
  ['to the least width', ['pointer', [700 - 100]], {}, 180, false],
  ['to the greatest width', ['mouse', [1200]], {}, 520, false],
  ['below the threshold, and on', ['pointer', [690, 700 - 131, 900]], {}, 250, true],
  ['with the other button', ['pointer', [740], 2], {}, 260, false],
])('drags %s', async (_, movement, props, width, isCollapsed) => {
  await show(props);
  drag(...movement);
  expect([getPanelWidth(PANEL, 0), isPanelCollapsed(PANEL)]).toEqual([width, isCollapsed]);
});

it('holds the cursor while dragging and gives it back, whatever ends the drag', async () => {
  const changes = vi.fn();
  document.body.style.cursor = 'progress';
  await show({ onDraggingChange: changes });
  drag('pointer', []);
  // A second press during a drag has to be refused. Otherwise it would save `col-resize` as the
  // cursor to give back and report a second start.
  drag('mouse', []);
  expect(document.body.style.cursor).toBe('col-resize');
  window.dispatchEvent(new PointerEvent('pointerup'));
  expect(document.body.style.cursor).toBe('progress');
  drag('pointer', []);
  // Unmounting in the middle of a drag has to end it too, with no release event.
  root.unmount();
  expect([document.body.style.cursor, document.body.style.userSelect]).toEqual(['progress', '']);
  expect(changes.mock.calls).toEqual([[true], [false], [true], [false]]);
  document.body.style.cursor = '';
});

it('resizes, collapses and expands by keyboard, keeping the focus', async () => {
  await show();
  await userEvent.tab();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowLeft}');
  // Two steps out and one back, 16 pixels each: 260 + 32 - 16.
  expect(getPanelWidth(PANEL, 0)).toBe(276);
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByTestId(`panel-expand-${PANEL}`)).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByTestId(`panel-resizer-${PANEL}`)).toHaveFocus();
  // Collapsing and expanding have left the width at 276, so 260 can only come from the double
  // click.
  await userEvent.dblClick(page.getByRole('button'));
  expect(getPanelWidth(PANEL, 0)).toBe(260);
});

it('expands once the button is dragged over half the least width', async () => {
  const expanded = vi.fn();
  await show({ collapsed: true, onExpand: expanded });
  // A travel of 90 is exactly half of 180 and not yet enough; 91 is. The move to 799 finds the
  // drag ended, although `collapsed` is still true here, so there is no second call.
  drag('pointer', [790]);
  expect(expanded).not.toHaveBeenCalled();
  window.dispatchEvent(new PointerEvent('pointermove', { clientX: 791 }));
  window.dispatchEvent(new PointerEvent('pointermove', { clientX: 799 }));
  expect(expanded).toHaveBeenCalledOnce();
});
