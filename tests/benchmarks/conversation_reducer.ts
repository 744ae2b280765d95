/*
 * Measures what it costs a live conversation to take in the events of a long turn, and whether
 * that cost grows with the turn. Each kind of turn is recorded once, outside the timing, then
 * played into a new conversation 25 times; the first ten rounds are dropped and medians of the
 * rest are printed.
 */
import { LiveConversation } from '../../src/interface/messages/testing/live_conversation';
import { normalizeAgUiStreamEvent } from '../../src/shared/api/sessions/types';

const EVENT_COUNT = 10_000;
const WARM_UP_ROUNDS = 10;
const ROUNDS = 15;

/** Turns of equal length, one of nothing but text and one in which every tenth event belongs to a tool call. */
const turns = {
  'an answer in 10,000 pieces': () => ({ eventType: 'text_delta', delta: 'some words of an answer ' }),
  'an answer with 500 tool calls': (seq: number) => {
    // Events 40 to 59 share `call_2`, which starts at 40 and has its result at 50; 10,000 events
    // make 500 calls.
    const callId = `call_${Math.floor(seq / 20)}`;
    if (seq % 20 === 0) return { eventType: 'tool_executing', callId, toolName: 'file.read' };
    if (seq % 20 === 10) return { eventType: 'tool_result', callId, toolResult: 'the file' };
    return { eventType: 'text_delta', delta: 'some words of an answer ' };
  },
};

function recordTurn(describe: (seq: number) => object) {
  return Array.from({ length: EVENT_COUNT }, (_, seq) => ({
    type: 'event' as const,
    requestId: 'request',
    sessionId: 'session',
    event: normalizeAgUiStreamEvent({
      turnId: 'turn',
      stepIndex: 0,
      seq,
      timestampUnixMs: 1,
      ...describe(seq),
    }),
  }));
}

/** Answers the time of each tenth of the turn. */
function runTurn(envelopes: ReturnType<typeof recordTurn>): number[] {
  // One conversation for all ten parts, so the last is timed on top of everything before it.
  const conversation = new LiveConversation();
  const tenth = EVENT_COUNT / 10;
  return Array.from({ length: 10 }, (_, index) => {
    const startedAt = performance.now();
    for (const envelope of envelopes.slice(index * tenth, (index + 1) * tenth)) conversation.take(envelope);
    return performance.now() - startedAt;
  });
}

/**
 * Sorts the array it is given; of 15 values it takes the eighth.
 */
const median = (values: number[]) =>
  values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;

export function measureReducer(): void {
  for (const [name, describe] of Object.entries(turns)) {
    const envelopes = recordTurn(describe);
    const rounds = Array.from({ length: WARM_UP_ROUNDS + ROUNDS }, () => runTurn(envelopes)).slice(
      WARM_UP_ROUNDS,
    );
    const perEvent = median(rounds.map((tenths) => tenths.reduce((sum, time) => sum + time) / EVENT_COUNT));
    // About 1 when late events cost as much as early ones; tenths of 2 ms and 6 ms give 3.
    const growth = median(rounds.map((tenths) => (tenths.at(-1) ?? 0) / (tenths[0] ?? 1)));
    console.log(
      `${name.padEnd(32)}${(perEvent * 1000).toFixed(2).padStart(7)} µs an event; last tenth against the first: ${growth.toFixed(2)} ×`,
    );
  }
}
