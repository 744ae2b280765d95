const MIN_ZOOM = 1;
export const MAX_ZOOM = 4;
export const ZOOM_STEP = 0.5;
const WHEEL_STEP = 0.25;
/** One notch of a mouse's wheel. */
const WHEEL_NOTCH = 100;
const QUARTER_TURN = 90;

/** How far a pointer may slip and still click. */
const CLICK_SLIP = 4;
const SWIPE_DISTANCE = 64;

interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** How an image is looked at. */
export interface ImageView {
  zoom: number;
  /** How far it is dragged from the middle, in pixels. */
  pan: Point;
  /** In degrees. */
  rotation: number;
}

const CENTRE: Point = { x: 0, y: 0 };
export const WHOLE_IMAGE: ImageView = { zoom: MIN_ZOOM, pan: CENTRE, rotation: 0 };

export function zoomTo(view: ImageView, wanted: number): ImageView {
  const zoom = Math.min(Math.max(wanted, MIN_ZOOM), MAX_ZOOM);
  return { ...view, zoom, pan: zoom === MIN_ZOOM ? CENTRE : view.pan };
}

export const turn = (view: ImageView): ImageView => ({
  ...view,
  rotation: (view.rotation + QUARTER_TURN) % 360,
});

/** Trackpads tell of many small steps where a wheel tells of one. */
export const zoomByWheel = (view: ImageView, deltaY: number): ImageView =>
  zoomTo(view, view.zoom - WHEEL_STEP * Math.min(1, Math.max(-1, deltaY / WHEEL_NOTCH)));

export interface Drag {
  start: Point;
  /** The pan at the start. */
  from: Point;
  isOnImage: boolean;
}

export const isMoved = ({ start }: Drag, { x, y }: Point): boolean =>
  Math.abs(x - start.x) > CLICK_SLIP || Math.abs(y - start.y) > CLICK_SLIP;

/** Only an enlarged image can be moved about. */
export function dragTo(view: ImageView, { start, from }: Drag, { x, y }: Point): ImageView {
  return view.zoom > MIN_ZOOM ? { ...view, pan: { x: from.x + x - start.x, y: from.y + y - start.y } } : view;
}

/** How many images a drag over the whole image turns on: one, none, or one back. */
export function swipeStep({ zoom }: ImageView, { start }: Drag, { x, y }: Point): -1 | 0 | 1 {
  const distance = x - start.x;
  const isSwipe = Math.abs(distance) > SWIPE_DISTANCE && Math.abs(distance) > Math.abs(y - start.y);
  if (zoom !== MIN_ZOOM || !isSwipe) return 0;
  return distance < 0 ? 1 : -1;
}

/** The room that an image gets in a window, before and after its own size is known. */
export function viewportSize(page: Size, headerHeight: number, image?: Size): Size {
  const most = {
    width: Math.max(480, Math.round(page.width * 0.92)),
    height: Math.max(420, Math.round(page.height * 0.92) - headerHeight - 16),
  };
  if (!image?.width || !image.height)
    return { width: Math.min(most.width, 960), height: Math.min(most.height, 760) };
  const scale = Math.min(most.width / image.width, most.height / image.height);
  return {
    width: Math.max(Math.min(most.width, 720), Math.round(image.width * scale)),
    height: Math.max(Math.min(most.height, 640), Math.round(image.height * scale)),
  };
}
