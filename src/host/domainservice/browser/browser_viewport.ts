import type { ViewBounds } from '../../../platform/view_port';
import { isRecord } from '../../../shared/api/json_record';

const DEFAULT_SIDEBAR_WIDTH = 224;
const DEFAULT_TOP_OFFSET = 88;

/** The part of a window's content that a tab's page covers, in whole pixels. */
export class BrowserViewport {
  private constructor(private readonly bounds: ViewBounds) {}

  /** Nothing unless the interface sent four numbers. */
  static fromRenderer(bounds: unknown): BrowserViewport | null {
    if (!isRecord(bounds)) return null;
    const { x, y, width, height } = bounds;
    if (!isNumber(x) || !isNumber(y) || !isNumber(width) || !isNumber(height)) return null;
    return new BrowserViewport({
      x: Math.round(x),
      y: Math.round(y),
      width: Math.max(0, Math.round(width)),
      height: Math.max(0, Math.round(height)),
    });
  }

  /** Serves until the interface has reported its own. */
  static fallbackForContentSize(contentWidth: number, contentHeight: number): BrowserViewport {
    return new BrowserViewport({
      x: DEFAULT_SIDEBAR_WIDTH,
      y: DEFAULT_TOP_OFFSET,
      width: Math.max(0, contentWidth - DEFAULT_SIDEBAR_WIDTH),
      height: Math.max(0, contentHeight - DEFAULT_TOP_OFFSET),
    });
  }

  toBounds(): ViewBounds {
    return { ...this.bounds };
  }
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
