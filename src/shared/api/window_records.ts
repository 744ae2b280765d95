/** A window as its own page may know it. */
export interface WindowConfig {
  windowId: string;
  /** Empty while there is no daemon. */
  daemonUrl: string;
  appEnv: 'dev' | 'sit' | 'prod';
  appVersion: string;
}

/** The application's menu as a window shows it. */
export type ApplicationMenuEntry =
  | { kind: 'separator' }
  | {
      kind: 'item';
      label: string;
      /** As they stand beside the label. */
      keys?: string;
      /** The page itself tells what the application is. */
      isAbout?: boolean;
    }
  | { kind: 'submenu'; label: string; items: ApplicationMenuEntry[] };

/** Which entry the user has chosen. The menu may have changed since it was shown, so the label has to fit the place. */
export interface MenuChoice {
  path: number[];
  label: string;
}

/** Handed unchanged to the preview page; the host reads these members. */
export interface FilePreviewPayload {
  path: string;
  title?: string;
  projectId?: string | null;
  spaceId?: string | null;
  sessionId?: string | null;
  turnId?: string | null;
  [member: string]: unknown;
}

/** The file, record or text that a plugin renderer is asked to show. */
export interface RendererTarget {
  uri?: string;
  path?: string;
  mime?: string;
  entityType?: string;
  entityId?: string;
  title?: string;
  scopeId?: string;
  teamId?: string;
  projectId?: string;
  sessionId?: string;
  spaceId?: string;
  rendererId?: string;
  content?: string;
  metadata?: Record<string, unknown>;
  [member: string]: unknown;
}

export interface PluginRendererPayload {
  target: RendererTarget;
  rendererId?: string;
  title?: string;
  [member: string]: unknown;
}

/**
 * Before pages end, the host asks each of them what would be lost, and then one of them to put all of that to the user.
 */
export interface LeavingQuestion {
  id: number;
  /** The unsaved work in all windows, by name; absent while the host still finds that out. */
  lost?: string[];
  /** It is nothing but files that still come from the web. */
  areDownloads?: boolean;
  /** The daemon ends, too, and agents are at work. */
  endsWork?: boolean;
}

/** Fired in a page whose window the system closes. Who prevents its default has unsaved work there. */
export const CLOSING_EVENT = 'tessarin-closing';

export interface LeavingAnswer {
  id: number;
  /** The unsaved work in the page itself, by name. */
  lost?: string[];
  /** Some of it is being said or written down, and comes into a draft when its window is left. */
  isDictating?: boolean;
  /** Since the user has done anything in the page. */
  unusedMs?: number;
  /** Since he has written there, be it kept or not; absent while he hasn't. */
  unwrittenMs?: number;
  /** The user's answer for all windows. */
  mayLeave?: boolean;
}
