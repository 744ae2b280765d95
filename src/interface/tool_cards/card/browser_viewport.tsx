/*
 * Shows the live browser frames in a tool card through a component that is handed in from outside,
 * so this module needs only the type of its props.
 */
import { useStore } from '@nanostores/react';
import { atom } from 'nanostores';
import type { ComponentType } from 'react';
import type { BrowserViewportProps } from '../../rich_content/browser_frames/browser_frame_canvas';

const toolResourceRenderer = atom<ComponentType<BrowserViewportProps> | null>(null);

/** The shell says what shows the live frames of the browser inside the application. */
export const setToolResourceRenderer = (component: ComponentType<BrowserViewportProps> | null): void =>
  toolResourceRenderer.set(component);

export function BrowserViewport(props: BrowserViewportProps) {
  const Viewport = useStore(toolResourceRenderer);
  // Until a component is set, nothing is drawn, not even the padding around it.
  return (
    Viewport && (
      <div data-testid="tool-browser-viewport" className="px-control-tight">
        <Viewport {...props} />
      </div>
    )
  );
}
