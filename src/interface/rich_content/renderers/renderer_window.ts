/*
 * Keeps the target, title and loading flag of a window in one store and fills it from the address,
 * from pushed payloads and from a payload that waited. Each of them goes through `show`, which
 * replaces the target and starts a read of the renderers for its space. `start` subscribes before
 * it asks for the waiting payload, so a push in between isn't missed. Two windows come from the
 * same factory: one takes payloads as they are, the other converts file previews first.
 */
import { map, readonlyType } from 'nanostores';
import { recordOf } from '../../../shared/api/json_record';
import type {
  FilePreviewPayload,
  PluginRendererPayload,
  RendererTarget,
} from '../../../shared/api/window_records';
import { getSpaceCapabilities } from '../../data/capability_operations';
import {
  getFilePreviewPayload,
  getPluginRendererPayload,
  onFilePreviewPayload,
  onPluginRendererPayload,
} from '../../data/window_operations';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { createReadRepeats } from '../../stores/read_repeats';
import { getRendererCatalog, setRendererCatalog } from '../../stores/renderer_catalog';
import { toRendererTarget } from '../entities/preview_target';
import { readTarget } from './renderer_protocol';

export interface RendererWindowState {
  target: RendererTarget | null;
  /** Empty until the payload or the renderer gives one. */
  title: string;
  /** It isn't known yet which renderers there are. */
  isLoading: boolean;
}

interface RendererWindowClient {
  /** The payload that waited for this window; null when there is none. */
  getPayload(): Promise<PluginRendererPayload | null>;
  onPayload(listener: (payload: PluginRendererPayload) => void): () => void;
  /** Reads the renderers unless they are known. */
  loadRenderers(spaceId?: string): Promise<void>;
  onDaemonReconnected(hook: () => void): () => void;
}

const QUERY_NAMES = [
  'rendererId',
  'uri',
  'path',
  'mime',
  'entityType',
  'entityId',
  'scopeId',
  'teamId',
  'projectId',
  'sessionId',
  'spaceId',
  'title',
] as const;

/** The target that an address names behind its route. */
export function targetOfHash(hash: string): RendererTarget | null {
  // Takes what follows the first `?`; without one, the query is empty and the result null.
  const query = new URLSearchParams(/\?(.*)$/s.exec(hash)?.[1]);
  const target: RendererTarget = {};
  for (const name of QUERY_NAMES) {
    const value = query.get(name)?.trim();
    if (value) target[name] = value;
  }
  const { rendererId, uri, path, entityType, entityId } = target;
  // A title, a MIME type or the ids of a place don't make a target by themselves:
  // `?title=A&spaceId=s1` gives null.
  return rendererId || uri || path || entityType || entityId ? target : null;
}

/** The content of a window of its own: the latest that the host hands it. */
export function createRendererWindow(client: RendererWindowClient) {
  const state = map<RendererWindowState>({ target: null, title: '', isLoading: false });
  // The space is looked up when the callback runs, so a repeated read follows the target shown at
  // that time.
  const repeats = createReadRepeats(state, () => loadRenderers(state.get().target?.spaceId));

  async function loadRenderers(spaceId?: string): Promise<void> {
    state.setKey('isLoading', true);
    // A failed read goes to `noteFailure` instead of rejecting, so the flag below is cleared
    // either way and `show` can leave the promise unawaited.
    await client.loadRenderers(spaceId).then(repeats.end, repeats.noteFailure);
    state.setKey('isLoading', false);
  }

  function show({ target, rendererId, title }: PluginRendererPayload): void {
    // What the target says itself wins; the payload's renderer and title only fill gaps.
    const shown = readTarget({
      ...target,
      rendererId: target.rendererId || rendererId,
      title: target.title || title,
    });
    // Here the payload's title comes first: with `C` beside a target titled `See`, the window is
    // headed `C` while the target keeps `See`. With neither, the former title is cleared.
    state.set({ ...state.get(), target: shown, title: title || target.title || '' });
    loadRenderers(shown.spaceId);
  }

  async function showWaitingPayload(): Promise<void> {
    const payload = await client.getPayload().catch(() => null);
    // A failed request counts as no payload. The renderers are read here only if nothing is shown,
    // since `show` has already started a read otherwise.
    if (payload) show(payload);
    else if (!state.get().target) await loadRenderers();
  }

  return {
    state: readonlyType(state),
    setTitle: (title: string) => state.setKey('title', title),

    start(hash: string): () => void {
      const stopShowing = client.onPayload(show);
      const stopReloading = client.onDaemonReconnected(() => loadRenderers(state.get().target?.spaceId));
      const target = targetOfHash(hash);
      if (target) show({ target });
      // Asked after the address is shown, so a waiting payload replaces that target, and without
      // one it stays.
      showWaitingPayload();
      return () => {
        stopShowing();
        stopReloading();
      };
    },
  };
}

export type RendererWindow = ReturnType<typeof createRendererWindow>;

async function loadRenderers(spaceId?: string): Promise<void> {
  // A filled catalog isn't read again, so the space matters only while the catalog is empty.
  if (getRendererCatalog().length > 0) return;
  const { snapshot } = await getSpaceCapabilities(spaceId ? { spaceId } : {});
  if (snapshot?.renderers) setRendererCatalog(snapshot.renderers);
}

export const pluginRendererWindow = createRendererWindow({
  getPayload: getPluginRendererPayload,
  onPayload: onPluginRendererPayload,
  loadRenderers,
  onDaemonReconnected,
});

function toRendererPayload(preview: FilePreviewPayload): PluginRendererPayload {
  const { path, title, projectId, spaceId, sessionId } = preview;
  // The preview is read as a plain record for these two, and values that aren't strings are
  // dropped below.
  const { text, language } = recordOf(preview);
  return {
    title,
    target: toRendererTarget({
      path,
      title: title || path,
      projectId: projectId ?? undefined,
      spaceId: spaceId ?? undefined,
      sessionId: sessionId ?? undefined,
      text: typeof text === 'string' ? text : undefined,
      language: typeof language === 'string' ? language : undefined,
    }),
  };
}

export const filePreviewWindow = createRendererWindow({
  async getPayload() {
    const preview = await getFilePreviewPayload();
    // Null passes through unconverted, so `showWaitingPayload` still sees that nothing waited.
    return preview && toRendererPayload(preview);
  },
  onPayload: (listener) => onFilePreviewPayload((preview) => listener(toRendererPayload(preview))),
  loadRenderers,
  onDaemonReconnected,
});
