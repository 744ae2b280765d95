/*
 * Decides where a reference opens when the user picks it. In window mode it becomes a renderer
 * target for a separate window, whatever its kind. In the side panel, files and attachments go to
 * the preview host first and to `openPreview` if the host declines, while the other kinds are
 * handed to `openEntity` with their display title.
 */
import { openPluginRendererWindow } from '../../data/window_operations';
import { openEntity, openPreview } from '../../navigation/open_requests';
import type { EntityRef } from './entity_ref';
import { describeEntityRef } from './entity_titles';
import { openInPreviewHost } from './preview_host';
import { entityRefPreviewTarget, type PreviewContext, toRendererTarget } from './preview_target';

/** Files open in the preview host; the screens open what they manage themselves. */
function openEntityRefInPanel(ref: EntityRef, context?: PreviewContext): void {
  const { kind, id } = ref;
  if (kind !== 'file' && kind !== 'attachment') {
    openEntity(kind, id, describeEntityRef(ref).title);
    return;
  }
  const target = entityRefPreviewTarget(ref, context);
  if (!openInPreviewHost(toRendererTarget(target))) openPreview(target);
}

type EntityOpenMode = 'window' | 'sidepanel';

export async function openEntityRef(
  ref: EntityRef,
  mode: EntityOpenMode,
  context?: PreviewContext,
): Promise<void> {
  if (mode !== 'window') {
    openEntityRefInPanel(ref, context);
    return;
  }
  const target = entityRefPreviewTarget(ref, context);
  await openPluginRendererWindow({ title: target.title, target: toRendererTarget(target) });
}
