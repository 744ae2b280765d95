/*
 * Checks that summing up older calls loses and shifts nothing, and that impossible counts can be
 * taken out later. A made-up year of calls is written to `usage.json`, a `UsageLog` with small
 * limits is opened on it, and its totals are compared with those of the same calls taken singly.
 * Each test works in a temporary folder of its own.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../shared/durations';
import { scriptedModels } from '../providers/scripted_models';
import type { ModelCall } from './model_call';
import { UsageLog } from './usage_log';
import { selectCalls, summarise } from './usage_methods';
import { sumOfCall } from './usage_sums';

/**
 * Read once, so that calls, midnights and periods share the same end.
 */
const now = Date.now();
const yearAgo = now - 365 * DAY_MS;

/** Twelve calls a day, at all times of it. */
const calls = Array.from(
  { length: 12 * 365 },
  (_, index): ModelCall => ({
    id: `call_${index}`,
    timestampUnixMs: Math.round(yearAgo + index * 2 * HOUR_MS + ((index * 7919) % 7200) * 1000),
    sessionId: `ses_${index % 40}`,
    agentId: `agent_${index % 3}`,
    providerName: 'Local',
    modelId: `model_${index % 2}`,
    category: 'text',
    inputTokens: 1000 + (index % 97),
    outputTokens: 100 + (index % 89),
    thinkingTokens: index % 7,
    ...(index % 2 && { cacheReadTokens: 500, cacheCreationTokens: index % 5 }),
    durationMs: 2000 + index,
    outcome: (['success', 'success', 'error', 'fallback_error', 'cancelled'] as const)[index % 5] ?? 'error',
    tools: [{ id: `t${index}`, toolName: 'file.read', status: 'success', durationMs: 3 }],
  }),
);

function midnightsIn(timeZone: string): number[] {
  const clock = new Intl.DateTimeFormat('en-GB', { timeZone, timeStyle: 'short' });
  // The zones tested are offset from UTC by multiples of 15 minutes, Kathmandu by 5:45 for
  // instance, so a local midnight falls on one of these steps.
  const quarter = 15 * MINUTE_MS;
  const first = Math.ceil(yearAgo / quarter) * quarter;
  return Array.from({ length: 365 * 96 }, (_, index) => first + index * quarter).filter(
    (time) => clock.format(time) === '00:00',
  );
}

test('the sums of a year agree with its calls, from midnight to midnight in all time zones', () => {
  const folder = mkdtempSync(join(tmpdir(), 'usage-'));
  writeFileSync(join(folder, 'usage.json'), JSON.stringify({ calls }));
  // Small enough for 4381 calls to pass each limit: all but the last 200 go into sums, and the
  // list is cut to 300.
  const kept = { listed: 300, unsummed: 200, batch: 100 };
  const open = () => new UsageLog(folder, () => {}, kept);
  const [model] = scriptedModels;
  const call = { model, startedAtUnixMs: now, durationMs: 1, isAnswered: true, tokens: null };
  const session = { sessionId: 's', projectId: 'p', title: '' };
  const times = { createdAtUnixMs: now, updatedAtUnixMs: now, archived: false };
  // This call sets off the summing. It is dated `now`, and the periods below end earlier, so it
  // doesn't disturb the comparison with `calls`.
  open().addCall({ ...session, ...times }, call);
  // Opened anew, so what follows is read from disk.
  const log = open();
  expect(log.calls.length).toBe(300);

  const all = calls.map(sumOfCall);
  for (const zone of ['Asia/Kolkata', 'Asia/Kathmandu', 'Pacific/Chatham', 'America/St_Johns', 'UTC']) {
    const midnights = midnightsIn(zone);
    // Without midnights the loop below would check nothing and still pass.
    expect(midnights.length).toBeGreaterThan(360);
    for (let index = 0; index < midnights.length; index += 9) {
      const fromUnixMs = midnights[index];
      // Periods run from 1 to 28 midnights on: index 9 spans 10 and, as 9 % 4 = 1, looks at
      // errors. They end a millisecond early because the next midnight belongs to the next day.
      const toUnixMs = (midnights[index + 1 + (index % 30)] ?? now) - 1;
      const filter = [{}, { outcome: 'error' }, { modelId: 'model_1' }, { agentId: 'agent_2' }][index % 4];
      const query = { fromUnixMs, toUnixMs, ...filter };
      // A sum that reached across a local midnight would bring calls from the wrong side of it,
      // and the two would differ.
      expect(summarise(selectCalls(log.all, query))).toEqual(summarise(selectCalls(all, query)));
    }
  }
  rmSync(folder, { recursive: true });
});

test('what no service can have counted goes from the totals, and the rest stays', () => {
  const folder = mkdtempSync(join(tmpdir(), 'usage-'));
  const listed = calls
    .slice(0, 300)
    .map((call, index) => ({ ...call, ...(index === 150 && { outputTokens: 2 ** 64 }) }));
  writeFileSync(join(folder, 'usage.json'), JSON.stringify({ calls: listed }));
  const log = new UsageLog(folder, () => {}, { listed: 300, unsummed: 100, batch: 100 });
  // Comes first so that call 150 is in a sum and, as 300 calls are too few for a cut, still in the
  // list. Both files then need mending.
  log.sumUpOlder();
  log.dropImpossibleCounts();
  const { outputTokens, inputTokens } = summarise(log.all);
  // A proper call has at most 188 output tokens. The total may come out lower than the true one,
  // since the sum holding the bad count loses that count as a whole.
  expect(outputTokens).toBeLessThan(300 * 189);
  expect(inputTokens).toBe(summarise(listed.map(sumOfCall)).inputTokens);
  rmSync(folder, { recursive: true });
});
