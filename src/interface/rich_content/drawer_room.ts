import { atom, computed, onMount } from 'nanostores';
import { panelSizes } from '../navigation/panels/panel_sizes';

/** The rail, and a page in which one can still read and write. */
const PAGE_WIDTH = 68 + 480;
/** The drawers' usual widths. */
const DRAWERS = { 'project-group-drawer': 480, 'execution-task-sidebar': 440 };

const windowWidth = atom(0);
onMount(windowWidth, () => {
  const measure = () => windowWidth.set(window.innerWidth);
  measure();
  window.addEventListener('resize', measure);
  return () => window.removeEventListener('resize', measure);
});

/** Whether a tab and an execution can stand side by side, as wide as the user has drawn them. */
export const hasRoomForBoth = computed([windowWidth, panelSizes.widths], (width, widths) => {
  const drawn = Object.entries(DRAWERS).map(([panelId, usual]) => widths[panelId] ?? usual);
  return width >= drawn.reduce((sum, drawer) => sum + drawer, PAGE_WIDTH);
});
