import { expect, it } from 'vitest';
import { isBrowserAttentionEvent } from './browser_attention';

const kind = 'browser.attention';

it.each<[event: unknown, asks: boolean]>([
  [{ eventType: kind, presentToUser: true }, true],
  [{ topic: kind, payload: { presentToUser: true } }, true],
  [{ operation: kind, payloadJson: '{"presentToUser":true}' }, true],
  [{ event: kind, payloadJson: '{"presentToUser":' }, false],
  [{ eventType: kind, payload: { presentToUser: 'true' } }, false],
  [{ eventType: 'browser.frame', event: kind, presentToUser: true }, false],
  [null, false],
])('%j asks for the user: %s', (event, asks) => {
  expect(isBrowserAttentionEvent(event)).toBe(asks);
});
