/*
 * Checks which pushed events count as a call for the user, and that they are heard on both the
 * project channel and the chat stream until the listener is removed.
 */
import { expect, it, vi } from 'vitest';
import type { JsonRecord } from '../../shared/api/json_record';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { onBrowserAttention } from './browser_attention';

const kind = 'browser.attention';

// The flag must be the boolean true, so the string 'true' doesn't count, and neither does cut-off
// JSON. Where several fields name a kind, eventType outranks the others: 'browser.frame' there
// hides the matching event field, while topic 'browser' does no harm.
it.each<[event: JsonRecord, asks: boolean]>([
  [{ eventType: kind, presentToUser: true }, true],
  [{ topic: kind, payload: { presentToUser: true } }, true],
  [{ topic: 'browser', eventType: kind, presentToUser: true }, true],
  [{ operation: kind, payloadJson: '{"presentToUser":true}' }, true],
  [{ event: kind, payloadJson: '{"presentToUser":' }, false],
  [{ eventType: kind, payload: { presentToUser: 'true' } }, false],
  [{ eventType: 'browser.frame', event: kind, presentToUser: true }, false],
])('%j asks for the user: %s', (event, asks) => {
  const bridge = scriptBridge();
  const listener = vi.fn();
  onBrowserAttention(listener);
  bridge.push('onProjectEventChanged', event);
  expect(listener).toHaveBeenCalledTimes(asks ? 1 : 0);
});

it('hears it in a conversation, too, until it is told to stop', () => {
  const bridge = scriptBridge();
  const listener = vi.fn();
  const stop = onBrowserAttention(listener);
  const event = { eventType: kind, presentToUser: true };
  const push = () =>
    bridge.push('onChatStreamEvent', { requestId: 'r', sessionId: 's', type: 'event', event });
  push();
  stop();
  push();
  expect(listener).toHaveBeenCalledTimes(1);
});
