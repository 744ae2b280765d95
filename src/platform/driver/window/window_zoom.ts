/*
 * Keeps one zoom factor, read from a file at first use and written back at each change, which
 * moves it along a fixed ladder of steps.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import type { MenuRole } from '../../app_port';

const STEPS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];

/** How large all windows draw their pages. It outlives the application. */
export class WindowZoom {
  private currentFactor: number | undefined;

  constructor(private readonly getFile: () => string) {}

  get factor(): number {
    this.currentFactor ??= this.read();
    return this.currentFactor;
  }

  change(role: MenuRole): void {
    const { factor } = this;
    const next = {
      zoomIn: STEPS.find((step) => step > factor),
      zoomOut: STEPS.findLast((step) => step < factor),
      resetZoom: 1,
    }[role as string];
    // At 3 zoomIn finds no larger step, at 0.5 zoomOut no smaller one; other roles have no entry.
    if (next === undefined) return;
    this.currentFactor = next;
    try {
      writeFileSync(this.getFile(), String(next));
    } catch {
      // The next start has the usual size.
    }
  }

  private read(): number {
    try {
      const saved = Number(readFileSync(this.getFile(), 'utf8'));
      // An empty or garbled file gives 0 or NaN, neither of them a step.
      return STEPS.includes(saved) ? saved : 1;
    } catch {
      return 1;
    }
  }
}
