/*
 * Shows a tab's title and address on a card inside the page. `describeTooltip` turns the payload
 * into plain data, and `showTooltip` uses that data in the page to draw, update or remove the
 * card.
 */
import type { BrowserTabTooltipPayload } from '../../../shared/api/browser_records';
import type { PageTools } from './page/page_tools';

const TOOLTIP_OVERLAY = {
  prefix: '__tab_tip_',
  parts: { card: ['title', 'url'] },
  css: `
    #__tab_tip_card { box-sizing: border-box; width: max-content; max-width: 380px; padding: 8px 12px;
      border-radius: 8px; background: #14181f; color: #f2f4f7; font: 12px/1.45 system-ui, sans-serif;
      box-shadow: 0 4px 16px rgb(0 0 0 / 35%); }
    #__tab_tip_title { display: -webkit-box; overflow: hidden; -webkit-box-orient: vertical;
      -webkit-line-clamp: 2; overflow-wrap: anywhere; }
    #__tab_tip_url { overflow: hidden; color: #a5adba; font-size: 11px; text-overflow: ellipsis;
      white-space: nowrap; }`,
};

/**
 * The card stays at least 8 pixels from the left edge: an offset of 3.6 rounds to 4 and becomes 8,
 * while a missing one gives 12.
 */
export const describeTooltip = ({ visible, offsetX, title = '', url = '' }: BrowserTabTooltipPayload) => ({
  overlay: TOOLTIP_OVERLAY,
  visible,
  left: Math.max(8, Math.round(offsetX ?? 12)),
  texts: { title, url },
});

/** Runs in the page: shows or removes the card with a tab's title and address. */
export function showTooltip(
  { document, getOverlay }: PageTools,
  { overlay, visible, left, texts }: ReturnType<typeof describeTooltip>,
): void {
  const id = '__tessarin_tab_tooltip__';
  if (!visible) {
    document.querySelector(`#${id}`)?.remove();
    return;
  }
  const host = getOverlay(id, overlay);
  if (!host) return;
  // `all: initial` has to come first, because it would reset any property set before it.
  host.style.cssText = `all: initial; position: fixed; top: 6px; left: ${left}px; z-index: 2147483647; pointer-events: none;`;
  for (const [part, text] of Object.entries(texts)) {
    const line = host.shadowRoot?.querySelector(`#__tab_tip_${part}`);
    if (line) line.textContent = text;
  }
}
