export const ZOOM_STEP = 0.25;
export const MIN_SCALE = 0.25;
export const MAX_SCALE = 5;

export interface DiagramView {
  scale: number;
  /** How far the diagram is dragged from the middle, in pixels. */
  x: number;
  y: number;
}

export const CENTRED: DiagramView = { scale: 1, x: 0, y: 0 };

/** Back at its own size, the diagram returns to the middle. */
export function zoomTo(view: DiagramView, wanted: number): DiagramView {
  const scale = Math.min(Math.max(Math.round(wanted * 100) / 100, MIN_SCALE), MAX_SCALE);
  return scale === 1 ? CENTRED : { ...view, scale };
}

/** The view after a key was pressed in the viewer; nothing for other keys. */
export function zoomByKey(view: DiagramView, key: string): DiagramView | null {
  if (key === '+' || key === '=') return zoomTo(view, view.scale + ZOOM_STEP);
  if (key === '-') return zoomTo(view, view.scale - ZOOM_STEP);
  return ['0', 'r', 'R'].includes(key) ? CENTRED : null;
}
