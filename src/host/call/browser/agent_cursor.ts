import type { ViewPort } from '../../../platform/view_port';
import { browserTexts } from '../../common/texts/browser_texts';
import { runInPage } from './page/page_script';
import type { PageTools } from './page/page_tools';

type CuaCursorAction = 'open' | 'move' | 'click' | 'type' | 'press' | 'scroll';

/** The place in a tab at which an agent acts, and what it does there. */
export interface CuaCursorState {
  /** Once an agent has used the tab. */
  visible: boolean;
  x: number;
  y: number;
  action: CuaCursorAction;
  label: string;
}

/** The tip of the arrow is at the corner of the element that holds all this, and so on the point. */
const CURSOR_OVERLAY = {
  prefix: '__cua_',
  parts: { ring: [], arrow: ['tip'], pill: ['dot', 'label'] },
  css: `
    #__cua_ring { position: absolute; left: -14px; top: -14px; width: 28px; height: 28px; box-sizing: border-box;
      border: 2px solid #4f8cff; border-radius: 50%; background: rgb(79 140 255 / 14%); }
    #__cua_arrow, #__cua_tip { position: absolute; width: 22px; height: 22px;
      clip-path: polygon(14% 14%, 40% 96%, 55% 60%, 94% 44%); }
    #__cua_arrow { left: -3px; top: -3px; background: #14181f; transform-origin: 3px 3px;
      transition: transform 95ms ease-out; }
    #__cua_tip { left: 0; top: 0; background: #4f8cff; transform: scale(0.8); transform-origin: 9px 9px; }
    #__cua_pill { position: absolute; left: 18px; top: 14px; display: flex; align-items: center; gap: 6px;
      box-sizing: border-box; width: max-content; max-width: 260px; padding: 4px 10px; border-radius: 99px;
      background: #14181f; color: #fff; white-space: nowrap; box-shadow: 0 2px 8px rgb(0 0 0 / 35%); }
    #__cua_dot { flex: none; width: 6px; height: 6px; border-radius: 50%; background: #4f8cff; }
    #__cua_label { max-width: 230px; overflow: hidden; text-overflow: ellipsis;
      font: 11px/1.4 system-ui, sans-serif; }`,
};

interface Drawing {
  overlay: typeof CURSOR_OVERLAY;
  label: string;
  /** The place of the pointer when the page doesn't show it yet. */
  from: { x: number; y: number };
  to: { x: number; y: number };
  hasPulse: boolean;
}

/** Runs in the page and ends when what it draws has come to its end. */
async function drawCursor({ page, getOverlay }: PageTools, drawing: Drawing): Promise<void> {
  const { overlay, label, from, to, hasPulse } = drawing;
  const wait = (milliseconds: number) =>
    new Promise((resolve) => page.setTimeout(() => resolve(undefined), milliseconds));
  const host = getOverlay('__tessarin_cua_cursor__', overlay);
  if (!host) return;
  const place = (x: number, y: number) => {
    host.style.transform = `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px)`;
    page.cursorPoint = { x, y };
  };
  if (!host.style.transform) {
    host.style.cssText =
      'all: initial; position: fixed; left: 0; top: 0; width: 0; height: 0; z-index: 2147483647;' +
      'pointer-events: none; user-select: none; will-change: transform;';
    place(from.x, from.y);
  }
  const find = (part: string) => host.shadowRoot?.querySelector(`#__cua_${part}`);
  const text = find('label');
  if (text) text.textContent = label;

  const start = page.cursorPoint ?? from;
  const [dx, dy] = [to.x - start.x, to.y - start.y];
  const distance = Math.hypot(dx, dy);
  if (distance >= 3) {
    const duration = Math.min(520, Math.max(240, Math.round(180 + 0.45 * distance)));
    const bow = Math.min(34, 0.12 * distance) / distance;
    const middle = { x: start.x + dx / 2 - dy * bow, y: start.y + dy / 2 + dx * bow };
    const startedAt = page.performance.now();
    let isOver = false;
    const glide = new Promise<void>((resolve) => {
      const step = () => {
        if (isOver) return;
        const t = Math.min(1, (page.performance.now() - startedAt) / duration);
        const eased = t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2;
        const along = (first: number, second: number, last: number) =>
          (1 - eased) ** 2 * first + 2 * (1 - eased) * eased * second + eased ** 2 * last;
        place(along(start.x, middle.x, to.x), along(start.y, middle.y, to.y));
        if (t === 1) resolve();
        else page.requestAnimationFrame(step);
      };
      step();
    });
    // A hidden page draws no frames.
    await Promise.race([glide, wait(duration + 80)]);
    isOver = true;
  }
  place(to.x, to.y);

  const arrow = find('arrow');
  if (!hasPulse || !arrow) return;
  arrow.style.transform = 'scale(0.84)';
  find('ring')?.animate(
    [
      { transform: 'scale(0.55)', opacity: 0.95 },
      { transform: 'scale(1.85)', opacity: 0 },
    ],
    { duration: 480, easing: 'ease-out' },
  );
  await wait(85);
  arrow.style.transform = '';
  await wait(25);
}

/** Shows in a tab where an agent acts. None of it can make an operation fail. */
export class AgentCursor {
  private current: CuaCursorState = {
    visible: false,
    x: 640,
    y: 360,
    action: 'open',
    label: browserTexts().browsing,
  };

  constructor(private readonly view: Pick<ViewPort, 'runScript' | 'isDestroyed'>) {}

  get state(): CuaCursorState {
    return { ...this.current };
  }

  /** Completes when the pointer has come to its new point and, with a pulse, has clicked there. */
  async update(patch: Partial<Omit<CuaCursorState, 'visible'>>, hasPulse = false): Promise<void> {
    const from = this.current;
    this.current = { ...from, ...patch, visible: true };
    await this.draw(from, hasPulse);
  }

  /** Puts the pointer into a document that doesn't have it. */
  render(): Promise<void> {
    return this.draw(this.current, false);
  }

  private async draw(from: CuaCursorState, hasPulse: boolean): Promise<void> {
    if (this.view.isDestroyed) return;
    const { x, y, label } = this.current;
    await runInPage(this.view, drawCursor, {
      overlay: CURSOR_OVERLAY,
      label,
      from: { x: from.x, y: from.y },
      to: { x, y },
      hasPulse,
    }).catch(() => undefined);
  }
}
