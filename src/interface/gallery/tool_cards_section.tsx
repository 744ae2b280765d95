/*
 * Lays out tool calls in many states as three columns: closed cards, groups, and cards that start
 * open. All the calls are made once when the module loads, through one helper that numbers them
 * and fills in the usual fields. The ids therefore follow the order of the code and stay the same
 * across renders, which lets them serve as React keys. Running calls take their start from the
 * time of loading.
 */
import type { ReactNode } from 'react';
import type { ToolUiPart } from '../messages/tools/tool_ui_part';
import { ToolCallCard } from '../tool_cards/card/tool_call_card';
import { ToolGroup } from '../tool_cards/groups/tool_group';

/**
 * Shared by all calls of the module. It only grows, so no two calls get the same id.
 */
let count = 0;
/**
 * Only the type is required; a call that says nothing else counts as finished, with its output
 * available.
 */
function makeCall(fields: Pick<ToolUiPart, 'type'> & Partial<ToolUiPart>): ToolUiPart {
  count += 1;
  const id = `call_${count}`;
  // The given fields come last, so a sample can replace any default, as the running and failed
  // ones do with state.
  return { id, toolCallId: id, partKind: 'tool-call', state: 'output-available', ...fields };
}

/**
 * Differs from newText in its result as well as its form: for one item of price 10 and count 2 and
 * one of price 5 without a count, this gives 15 and the new one 25.
 */
const oldText = `export function total(items: Item[]) {
  let sum = 0;
  for (const item of items) {
    sum += item.price;
  }
  return sum;
}`;
const newText = `export function total(items: readonly Item[]): number {
  // 数量默认为 1
  return items.reduce((sum, { price, count = 1 }) => sum + price * count, 0);
}`;

const closed: readonly ToolUiPart[] = [
  makeCall({
    type: 'file.write',
    state: 'input-available',
    input: { path: 'docs/market-research/2026-second-quarter/summary.md', content: '# Summary' },
    startedAtMs: Date.now() - 5000,
  }),
  makeCall({
    type: 'video.generate',
    state: 'input-streaming',
    input: { aspectRatio: '16:9', duration: 8, prompt: 'A kingfisher dives into a quiet lake at dawn' },
    executionMode: 'async',
    executionStatus: 'running',
    executionTaskId: 'task-42',
    executionProgressText: '62 %',
    startedAtMs: Date.now() - 83_000,
  }),
  makeCall({ type: 'file.read', input: { path: 'src/cart/total.ts' }, output: 'ok', durationMs: 38 }),
  makeCall({
    type: '@acme/crm:contacts.sync',
    input: { region: 'EMEA' },
    output: '{"contacts":128}',
    durationMs: 2310,
    servingCapability: '{"accountAlias":"acme-eu","source":"route"}',
  }),
  makeCall({
    type: 'file.delete',
    state: 'output-error',
    input: { path: 'build/cache' },
    errorText: 'EACCES: permission denied',
    durationMs: 12,
  }),
  makeCall({ type: 'http.search', state: 'canceled', input: { query: '蕨类植物 养护' }, durationMs: 900 }),
  makeCall({
    type: 'capability.propose',
    input: { title: 'Weekly report' },
    output: 'ok',
    verdict: 'accepted',
    durationMs: 420,
  }),
  makeCall({
    type: 'assign_task',
    input: { expertId: 'agt_1', expertName: 'Ana', position: 'QA' },
    output: 'ok',
  }),
  makeCall({
    type: 'write_task',
    input: { taskId: 'task_7', taskTitle: '整理竞品价格', comment: 'Prices of March are in, April follows.' },
    output: 'ok',
  }),
  makeCall({
    type: 'exec.read',
    input: { execId: 'exec_task-42' },
    output: 'done',
    executionMode: 'async',
    executionStatus: 'completed',
    executionValidation: { status: 'passed', message: null },
    durationMs: 5100,
  }),
];

/**
 * Shown twice: alone with a member's name before it, and inside the open group. The two places are
 * different parents, so the shared id doesn't clash as a key.
 */
const ofMember = makeCall({ type: 'grep', input: { pattern: 'TODO' }, output: '3 matches', durationMs: 90 });
/**
 * Three finished calls of one type. They make up the first group alone; the second group adds a
 * call of another type and one that is still running.
 */
const finishedRun = ['README.md', 'package.json', 'src/cart/total.ts'].map((path) =>
  makeCall({ type: 'file.read', input: { path }, output: 'ok', durationMs: 20 }),
);
const runningSearch = makeCall({ type: 'glob', state: 'input-streaming', input: { pattern: '**/*.ts' } });
/**
 * Spread into two calls below, one waiting for input and one finished, so that the same command is
 * seen in both states. They share one input object, which must not be changed in place.
 */
const shell = { type: 'shell.run', input: { command: 'npm test -- --run cart' } };

/**
 * Each of these is drawn with its details open, so they carry fuller inputs and outputs than the
 * closed ones. Search and shell results are JSON text, as a string is what the output holds. The
 * last shell call has the state of a success although its command ended with exit code 1, so the
 * failure can be read only from the output. The waiting one has terminal colour codes in its
 * preview.
 */
const open: readonly ToolUiPart[] = [
  makeCall({
    type: 'file.patch',
    input: { path: 'src/cart/total.ts', old_text: oldText, new_text: newText },
    output: 'Patched 1 file.',
    durationMs: 61,
  }),
  makeCall({
    type: 'http.search',
    input: { query: 'kingfisher habitat' },
    output: JSON.stringify({
      results: [
        'birds.example',
        'rivers.example',
        'museum.example',
        'a.example',
        'b.example',
        'c.example',
        'd.example',
      ].map((host) => ({ url: `https://${host}/kingfisher`, title: host, snippet: 'Alcedo atthis' })),
    }),
    durationMs: 1480,
  }),
  makeCall({
    type: 'web_fetch',
    state: 'output-error',
    input: { url: 'https://rivers.example/map', headers: { accept: 'text/html' } },
    errorText: 'The server answered 503 after 3 attempts.',
    durationMs: 9400,
  }),
  makeCall({ type: 'file.list', state: 'input-streaming', input: { path: 'src' }, startedAtMs: Date.now() }),
  makeCall({
    ...shell,
    state: 'input-streaming',
    execId: 'exec_1',
    executionMode: 'interactive',
    executionStatus: 'awaiting_input',
    executionPreview: '\u001b[32m✓\u001b[0m cart/total.test.ts (4 tests)\n? Update the snapshots (y/N)',
    startedAtMs: Date.now() - 12_000,
  }),
  makeCall({
    ...shell,
    output: JSON.stringify({
      mode: 'sync',
      status: 'completed',
      data: { stdout: ' Tests  3 passed, 1 failed\n', exit_code: 1, cols: 120, rows: 30 },
    }),
    durationMs: 3200,
  }),
];

/**
 * Takes the cards as children and holds no state, so the order within a column is that of the
 * markup below.
 */
const Column = ({ children }: { children: ReactNode }) => <div className="gallery-column">{children}</div>;

export function ToolCardsSection() {
  return (
    <section className="gallery-section" data-testid="gallery-tool-cards">
      <h2>Tool cards</h2>
      <div className="gallery-rows">
        <Column>
          {closed.map((part) => (
            <ToolCallCard key={part.id} toolPart={part} />
          ))}
          <ToolCallCard toolPart={ofMember} memberPrefix="Ana" />
        </Column>
        <Column>
          <ToolGroup toolParts={finishedRun} />
          <ToolGroup toolParts={[...finishedRun, ofMember, runningSearch]} defaultOpen />
        </Column>
        <Column>
          {open.map((part) => (
            <ToolCallCard key={part.id} toolPart={part} defaultOpen />
          ))}
        </Column>
      </div>
    </section>
  );
}
