import { openPluginRendererWindow } from '../../data/desktop_api';
import type { EntityRef } from './entity_ref';
import { describeEntityRef } from './entity_titles';
import { openInPreviewHost } from './preview_host';
import { entityRefPreviewTarget, type PreviewContext, toRendererTarget } from './preview_target';

const announce = (type: string, detail: object) =>
  window.dispatchEvent(new CustomEvent(type, { detail, cancelable: true }));

/** Files open in the preview host; the screens open what they manage themselves. */
export function openEntityRefInPanel(ref: EntityRef, context?: PreviewContext): void {
  const { kind, id } = ref;
  if (kind !== 'file' && kind !== 'attachment') {
    announce('tessarin:open-entity-ref', { kind, id, title: describeEntityRef(ref).title });
    return;
  }
  const target = entityRefPreviewTarget(ref, context);
  if (!openInPreviewHost(toRendererTarget(target))) announce('tessarin:open-sidepanel-preview', target);
}

export type EntityOpenMode = 'window' | 'sidepanel';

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
