import type { AppLocale } from '../../shared/api/locale';
import type {
  PluginRendererAsset,
  PluginRendererAssetInput,
  PluginRendererToolInput,
  PluginRendererToolResult,
} from '../../shared/api/plugin_renderer_records';
import type { LeavingAnswer, PluginRendererPayload } from '../../shared/api/window_records';
import { getBridge } from './bridge_access';
import {
  findRequest,
  listenerOperation,
  memberUnavailable,
  requestOperation,
  requireRequest,
} from './bridge_operation';
import { getPage } from './page';

export const getWindowConfig = requestOperation('getWindowConfig', () => null);

/** The names of all windows. */
export const getOpenWindows = requestOperation('getOpenWindows', (): string[] => []);
export const onOpenWindowsChanged = listenerOperation('onOpenWindowsChanged');

/** Another window in front, or another virtual desktop, is none of it. */
export const onWindowMinimized = listenerOperation('onWindowMinimized');

/** The language of the window's menu, title and dialogs. */
export async function setWindowLocale(locale: AppLocale): Promise<void> {
  await findRequest('setWindowLocale')?.(locale);
}

/** Empty where no desktop is around the page. */
export const getApplicationMenu = requestOperation('getApplicationMenu', () => []);
export const chooseMenuItem = requestOperation('useMenuItem', () => false);

export function minimizeWindow(): void {
  getBridge()?.minimizeWindow?.();
}

/** Maximises the window, or gives it its normal size again. */
export function maximizeWindow(): void {
  getBridge()?.maximizeWindow?.();
}

export function closeWindow(): void {
  findRequest('closeWindow')?.().catch(() => {}); // The window may be gone before the answer comes.
}

/** Listens for entries of a menu that the page itself shows. */
export function onMenuAction(callback: (id: string) => void): () => void {
  const page = getPage();
  const listener = (event: Event) => {
    const id: unknown = event instanceof CustomEvent ? event.detail?.id : undefined;
    if (typeof id === 'string') callback(id);
  };
  page?.addEventListener('kyt:menu-action', listener);
  return () => page?.removeEventListener('kyt:menu-action', listener);
}

/** For files that the window's page has saved. */
export const onDownloadEnded = listenerOperation('onDownloadEnded');

/** The host wants to end pages, and asks what would be lost. */
export const onLeavingQuestion = listenerOperation('onLeavingQuestion');

export function answerLeavingQuestion(answer: LeavingAnswer): void {
  findRequest('answerLeavingQuestion')?.(answer).catch(() => {}); // The page may be gone before the answer comes.
}

export const openFilePreviewWindow = requestOperation('openFilePreview', () => false);
export const onFilePreviewPayload = listenerOperation('onFilePreviewPayload');
export const getFilePreviewPayload = requestOperation('getFilePreviewPayload', () => null);

export async function openPluginRendererWindow(
  payload: Partial<Pick<PluginRendererPayload, 'rendererId' | 'target' | 'title'>> & { pluginId?: string },
): Promise<boolean> {
  const open = findRequest('openPluginRendererWindow');
  if (!open) return false;
  // Targets come out of messages and may hold what cannot leave the page.
  return open({ ...payload, target: JSON.parse(JSON.stringify(payload.target ?? {})) });
}

export const onPluginRendererPayload = listenerOperation('onPluginRendererPayload');
export const getPluginRendererPayload = requestOperation('getPluginRendererPayload', () => null);

export async function loadPluginRendererAsset(input: PluginRendererAssetInput): Promise<PluginRendererAsset> {
  const { pluginId, rendererId, entry } = input;
  return requireRequest('loadPluginRendererAsset', memberUnavailable)({ pluginId, rendererId, entry });
}

export async function invokePluginRendererTool(
  input: PluginRendererToolInput,
): Promise<PluginRendererToolResult> {
  const { pluginId, rendererId, toolName, context } = input;
  return requireRequest(
    'invokePluginRendererTool',
    memberUnavailable,
  )({
    pluginId,
    rendererId,
    toolName,
    arguments: input.arguments ?? {},
    context: {
      ...(context?.spaceId && { spaceId: context.spaceId }),
      ...(context?.teamId && { teamId: context.teamId }),
      ...(context?.sessionId && { sessionId: context.sessionId }),
    },
  });
}
