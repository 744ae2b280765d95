import type { Turn } from '../chat/turn';

/** Well below the 45 seconds that clients wait for an event. */
const PERIOD_MS = 10_000;

/** Sends events without any content until the work is done: clients take a long silence for a broken connection. */
export async function showLife<Value>(turn: Pick<Turn, 'emit'>, work: Promise<Value>): Promise<Value> {
  const timer = setInterval(() => void turn.emit('thinking_delta', { thinkingDelta: '' }), PERIOD_MS);
  try {
    return await work;
  } finally {
    clearInterval(timer);
  }
}
