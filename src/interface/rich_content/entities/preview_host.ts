import { atom } from 'nanostores';
import type { ComponentType } from 'react';
import type { RendererTarget } from '../../../shared/api/window_records';

export interface PreviewHostOptions {
  rendererId?: string;
  spaceId?: string;
  /** A tab of the drawer unless it says a window. */
  placement?: 'drawer-tab' | 'window';
}

/** Answers whether something shows the target now. */
type PreviewOpener = (target: RendererTarget, options?: PreviewHostOptions) => boolean;

let previewOpener: PreviewOpener | null = null;

/** The shell says how targets open. */
export function setPreviewOpener(opener: PreviewOpener): void {
  previewOpener = opener;
}

/** Answers false when nothing takes the target: then the caller finds another way. */
export function openInPreviewHost(target: RendererTarget, options?: PreviewHostOptions): boolean {
  const { rendererId, spaceId } = options ?? {};
  const wanted = {
    ...target,
    ...(rendererId && { rendererId }),
    ...(spaceId && !target.spaceId && { spaceId }),
  };
  return previewOpener?.(wanted, options) ?? false;
}

type PreviewSlotComponent = ComponentType<{
  placement: 'message-block' | 'sidebar';
  target: RendererTarget;
}>;

/** The component that draws a target inside a card. */
export const previewSlot = atom<PreviewSlotComponent | null>(null);

export const setPreviewSlot = (component: PreviewSlotComponent | null): void => previewSlot.set(component);
