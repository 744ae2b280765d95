import type { RendererPlacement } from '../../../shared/api/capability_records';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import type { RendererTarget } from '../../../shared/api/window_records';
import { getDocumentTheme } from '../../design/document_theme';
import { type CatalogRenderer, rendererPluginId } from '../../stores/renderer_catalog';

/** A renderer with the target that it shows, and where it does so. */
export interface RendererView {
  renderer: CatalogRenderer;
  target: RendererTarget;
  placement: RendererPlacement;
  /** The conversation where the user has opened it, by one of its names; inside a conversation it is that one. */
  conversation?: string;
}

// Extensions are written against everything in this file.

export const READY_MESSAGE = 'tessarin-renderer-ready';
export const PORT_MESSAGE = { type: 'tessarin-renderer-port', apiVersion: 1 } as const;

interface RendererTheme {
  mode: 'dark' | 'light';
  /** Colours under the names of the renderers' own variables. */
  tokens: Record<string, string>;
}

/** The data that a renderer gets with its port. */
export interface RendererInit {
  rendererId: string;
  pluginId: string;
  placement: RendererPlacement;
  target: RendererTarget;
  theme: RendererTheme;
  locale: string;
}

/** A message to a renderer that it hasn't asked for. */
export interface RendererPush {
  event: 'theme.updated' | 'context.updated' | 'renderer.updated';
  payload: unknown;
}

const TARGET_TEXTS = [
  'uri',
  'path',
  'mime',
  'entityType',
  'entityId',
  'title',
  'scopeId',
  'teamId',
  'projectId',
  'sessionId',
  'spaceId',
  'rendererId',
  'content',
] as const;

/** The target in a record from outside: only the members that hold what they should. */
export function readTarget(record: JsonRecord): RendererTarget {
  const target: RendererTarget = {};
  for (const name of TARGET_TEXTS) {
    const text = record[name];
    if (typeof text === 'string') target[name] = text;
  }
  if (isRecord(record.metadata)) target.metadata = record.metadata;
  return target;
}

/** The target as renderers know it, without anything that could not leave the page. */
export function cleanTarget(target: RendererTarget): RendererTarget {
  try {
    return JSON.parse(JSON.stringify(readTarget(target)));
  } catch {
    return {};
  }
}

/** Each with the application's variables that it takes its value from; the first that has one counts. */
const THEME_TOKENS: Readonly<Record<string, readonly string[]>> = {
  '--bg': ['--background'],
  '--surface': ['--card', '--surface', '--muted'],
  '--surface-hover': ['--muted', '--accent-hover'],
  '--fg': ['--foreground'],
  '--muted': ['--muted-foreground'],
  '--border': ['--border'],
  '--accent': ['--primary', '--accent-solid'],
  '--accent-soft': ['--accent-soft'],
  '--destructive': ['--destructive'],
  '--success': ['--success'],
  '--warning': ['--warning', '--info'],
  '--code-bg': ['--code-background', '--muted'],
};

export function getRendererTheme(): RendererTheme {
  const style = getComputedStyle(document.documentElement);
  const tokens: Record<string, string> = {};
  for (const [token, sources] of Object.entries(THEME_TOKENS)) {
    const value = sources.map((name) => style.getPropertyValue(name).trim()).find(Boolean);
    if (value) tokens[token] = value;
  }
  return { mode: getDocumentTheme(), tokens };
}

export function createRendererInit({ renderer, placement, target }: RendererView): RendererInit {
  return {
    rendererId: renderer.id,
    pluginId: rendererPluginId(renderer),
    placement,
    target: cleanTarget(target),
    theme: getRendererTheme(),
    locale: document.documentElement.lang || 'zh-CN',
  };
}
