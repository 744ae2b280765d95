/*
 * Subscribes a component to one panel's width or collapsed flag; changes to other panels don't
 * render it again.
 */
import { useStore } from '@nanostores/react';
import { panelSizes } from './panel_sizes';

export function usePanelWidth(panelId: string, fallback: number): number {
  return useStore(panelSizes.widths, { keys: [panelId] })[panelId] ?? fallback;
}

export function usePanelCollapsed(panelId: string): boolean {
  return useStore(panelSizes.collapsed, { keys: [panelId] })[panelId] ?? false;
}
