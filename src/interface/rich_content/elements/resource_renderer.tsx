import { useStore } from '@nanostores/react';
import { atom } from 'nanostores';
import type { ComponentType } from 'react';

export interface ResourceRendererProps {
  href?: string;
  alt?: string;
  caption?: string;
  /** Whether it stands in place of a picture or player, or of a link. */
  intent: 'inline' | 'link';
  compact?: boolean;
}

/** The component that draws the files of projects, attachments and artifacts; markdown itself reads none. */
export const markdownResourceRenderer = atom<ComponentType<ResourceRendererProps> | null>(null);

export const setMarkdownResourceRenderer = (component: ComponentType<ResourceRendererProps>): void =>
  markdownResourceRenderer.set(component);

export function MarkdownResource(props: ResourceRendererProps) {
  const Renderer = useStore(markdownResourceRenderer);
  return Renderer && <Renderer {...props} />;
}
