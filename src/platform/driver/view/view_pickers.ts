import type { CDPSession, Protocol } from 'puppeteer-core';

interface PickerControl {
  prototype: { showPicker?: () => void };
}

interface PickerGlobals {
  EventTarget: { prototype: { dispatchEvent(event: object): boolean } };
  Event: new (name: string, options: object) => object;
  HTMLInputElement: PickerControl;
  HTMLSelectElement: PickerControl;
}

/**
 * Offers a list or calendar that the page's scripts open to the host's own script, which may take it. It runs among the
 * page's scripts, before the first of them, from its source text: it may use nothing from outside itself.
 */
function offerPickers(page: PickerGlobals, eventName: string): void {
  const { Event } = page;
  const { dispatchEvent } = page.EventTarget.prototype;
  const { apply } = Reflect;
  for (const { prototype } of [page.HTMLInputElement, page.HTMLSelectElement]) {
    if (!prototype.showPicker) continue;
    prototype.showPicker = new Proxy(prototype.showPicker, {
      apply(showPicker, control, given) {
        const offer = new Event(eventName, { cancelable: true, composed: true });
        if (apply(dispatchEvent, control, [offer])) apply(showPicker, control, given);
      },
    });
  }
}

export const buildPickerOfferScript = (eventName: string): string =>
  `(${offerPickers})(globalThis, ${JSON.stringify(eventName)});`;

const SIGN = '-webkit-calendar-picker-indicator';

function findSign({
  attributes,
  backendNodeId,
  children,
  shadowRoots,
}: Protocol.DOM.Node): number | undefined {
  if (attributes?.includes(SIGN)) return backendNodeId;
  for (const child of [...(shadowRoots ?? []), ...(children ?? [])]) {
    const sign = findSign(child);
    if (sign) return sign;
  }
  return undefined;
}

/** Whether this place in a date field, from its corner, is on the sign that opens the calendar. Pages put it anywhere. */
export async function isOnCalendarSign(
  session: CDPSession,
  objectId: string,
  place: { x: number; y: number },
): Promise<boolean> {
  const { node } = await session.send('DOM.describeNode', { objectId, depth: -1, pierce: true });
  const backendNodeId = findSign(node);
  if (!backendNodeId) return false;
  const boxes = [{ objectId }, { backendNodeId }].map((which) => session.send('DOM.getBoxModel', which));
  const [field, sign] = await Promise.all(boxes);
  const [left = 0, top = 0] = field?.model.border ?? [];
  const [signLeft = 0, signTop = 0, , , signRight = 0, signBottom = 0] = sign?.model.border ?? [];
  const [x, y] = [left + place.x, top + place.y];
  return x >= signLeft && x <= signRight && y >= signTop && y <= signBottom;
}
