/*
 * Keeps the widths and collapsed flags of the side panels in two stores and writes each change
 * through to the page's storage. Storage is read once, at creation; from then on the stores are
 * what counts. Components can subscribe to the stores, while other code reads and changes them
 * through the methods. The instance at the end is the one the interface shares.
 */
import { map } from 'nanostores';
import { type PageStorage, pageStorage } from '../../stores/page_storage';

/**
 * Only these are read back. Another id can be set and is written too, but a new instance doesn't
 * pick it up.
 */
const PANEL_IDS = [
  'nav-secondary',
  'work-groups',
  'agents-list',
  'settings-nav',
  'execution-task-sidebar',
  'project-group-drawer',
  'work-conversation-rail',
  'work-files-tree',
  'goal-collab-drawer',
] as const;

/** Panels that come back as a strip; the others are opened by their screen each time. */
const REMEMBERED_AS_COLLAPSED: readonly string[] = [
  'nav-secondary',
  'work-groups',
  'agents-list',
  'settings-nav',
  'work-files-tree',
];

const widthKey = (panelId: string) => `tessarin.panel.width.${panelId}` as const;
const collapsedKey = (panelId: string) => `tessarin.panel.collapsed.${panelId}` as const;

/** The widths that the user gave to the side panels, and which of them are collapsed. */
export function createPanelSizes(storage: PageStorage) {
  const widths = map<Record<string, number>>({});
  const collapsed = map<Record<string, boolean>>({});
  for (const panelId of PANEL_IDS) {
    // A missing entry is null, which converts to 0. It fails the check like unreadable text does,
    // and the panel keeps the fallback of whoever asks.
    const width = Number(storage.read(widthKey(panelId)));
    if (Number.isFinite(width) && width > 0) widths.setKey(panelId, width);
    const isStrip = REMEMBERED_AS_COLLAPSED.includes(panelId) && storage.read(collapsedKey(panelId)) === '1';
    collapsed.setKey(panelId, isStrip);
  }

  const isPanelCollapsed = (panelId: string) => collapsed.get()[panelId] ?? false;

  function setPanelCollapsed(panelId: string, isCollapsed: boolean): void {
    collapsed.setKey(panelId, isCollapsed);
    storage.write(collapsedKey(panelId), isCollapsed ? '1' : '0');
  }

  return {
    widths,
    collapsed,
    getPanelWidth: (panelId: string, fallback: number) => widths.get()[panelId] ?? fallback,
    setPanelWidth(panelId: string, width: number, minimum: number, maximum: number): void {
      // Rounded before clamping, so fractional limits would stay fractional; 312.6 between 180 and
      // 520 becomes 313. Should the limits cross, the maximum wins.
      const clamped = Math.min(Math.max(Math.round(width), minimum), maximum);
      widths.setKey(panelId, clamped);
      storage.write(widthKey(panelId), String(clamped));
    },
    isPanelCollapsed,
    setPanelCollapsed,
    expandPanel: (panelId: string) => setPanelCollapsed(panelId, false),
    togglePanelCollapsed: (panelId: string) => setPanelCollapsed(panelId, !isPanelCollapsed(panelId)),
  };
}

export const panelSizes = createPanelSizes(pageStorage);

/**
 * The methods can be taken out one by one because none of them uses `this`.
 */
export const { getPanelWidth, setPanelWidth, isPanelCollapsed, expandPanel, togglePanelCollapsed } =
  panelSizes;
