/*
 * Checks which parts of a conversation a model gets to read, and what notes stand in place of the
 * rest. Conversations are built from short lines, stored with their index as id, and read twice:
 * as they are, and as after a refusal. The table compares both readings; the tests behind it check
 * the ids left out, the remaining doubts, and the reading without a named model.
 */
import { expect, test } from 'vitest';
import type { OrderedPart, StoredMessage } from '../sessions/session_records';
import { whatWasSaid, whatWasTaken } from './what_was_said';

/**
 * Only the content is required; `store` fills in what a line doesn't set.
 */
type Line = Partial<StoredMessage> & { content: string };

/**
 * The model that reads in the table. Answers made by `say` are its own unless `more` names
 * another, and by default they tell that nothing was left out.
 */
const model = { providerInstanceId: 'Local', modelId: 'steady' };

const ask = (content: string): Line => ({ role: 'user', content });
/** An answer; `metadata` has what it was given without, by its place in the conversation. */
const say = (
  content: string,
  metadata: object = { without: [] },
  more: Partial<StoredMessage> = {},
): Line => ({
  role: 'assistant',
  content,
  servingProvider: model.providerInstanceId,
  servingModelId: model.modelId,
  metadataJson: JSON.stringify(metadata),
  ...more,
});
/**
 * Spread over an answer, it keeps the provider and changes only the model, which is enough to make
 * it another model's answer.
 */
const other = { servingModelId: 'other' };
/**
 * Calls with the same `step` count as made together, which decides how many results one note
 * replaces.
 */
const call = (name: string, step?: number): OrderedPart => ({
  type: 'tool',
  callId: name,
  name,
  argumentsJson: '{}',
  resultText: 'Forbidden',
  status: 'success',
  made: { callId: name, step },
});
/**
 * Names no abandonment, so it stays open whether the service refused the question or was merely
 * down. `filtered` below says that it refused.
 */
const down = say('', {}, { status: 'failed' });
const filtered = say('', { abandonment: 'refused' }, { status: 'failed' });
const stopped = say('', {}, { status: 'canceled' });
/**
 * The answer has no text, only two calls. With step 1 for the second, just `hand_out` gives way to
 * a note after a refusal; with step 0 `read` goes with it, as both belong to the last step.
 */
const askForWork = (step?: number): Line[] => [
  ask('A'),
  say('', {}, { status: 'failed', orderedParts: [call('read', 0), call('hand_out', step)] }),
];

/**
 * Two texts, because a question and its answer are replaced together. Several failures in a row
 * share one such pair.
 */
const left = ['…', '[My service refuses what was said here. I leave it unless it is said again.]'];
/**
 * Stands in place of an answer that had already said or called something; the question before it
 * stays.
 */
const leftResult =
  '[I have done this. My service refuses what came of it, so I leave it unless I am asked again.]';
const wasStopped = '[This was stopped. I leave it unless I am asked for it again.]';
const hasFailed = '[This has failed. I leave it unless I am asked for it again.]';

/**
 * Id, turn and place are all the index, so `without: ['0']` means the first line. The line is
 * spread last and may override them, as the row with one steered turn does with `turnId`.
 */
function store(said: readonly Line[]): StoredMessage[] {
  const common = { role: 'user', status: 'completed', createdAtUnixMs: 0 } as const;
  return said.map((line, seq) => ({ ...common, id: `${seq}`, turnId: `${seq}`, seq, ...line }));
}

/**
 * Adds a question to be answered now and cuts it off the result again, so that rows list only the
 * past. Tool names come before the text of their message, and empty texts vanish.
 */
const read = (said: readonly Line[], isRefused: boolean) =>
  whatWasSaid(store([...said, ask('And now?')]), model, isRefused)
    .messages.slice(0, -1)
    .flatMap(({ content, orderedParts = [] }) => [
      ...orderedParts.flatMap((part) => (part.type === 'tool' ? part.name : [])),
      ...(content ? [content] : []),
    ]);

/**
 * For rows in which a refusal changes nothing: both expected columns are the same.
 */
const all = (...texts: string[]): [string[], string[]] => [texts, texts];
/**
 * Adds a question and an answer per time, each answer given without the message at `place`.
 * `answers` lists the texts expected of them.
 */
const without = (place: string, times: number) =>
  [...Array(times)].flatMap(() => [ask('And?'), say('Yes', { without: [place] })]);
const answers = (times: number) => [...Array(times)].flatMap(() => ['And?', 'Yes']);

// The third column is what is read at first, the fourth what is read after a refusal. The rows
// with `without` mark a limit: after three answers given without 'A' it is still offered at first,
// after four it is replaced in both columns. Four answers within one turn count once, so 'A' is
// still offered there.
test.each<[what: string, said: Line[], whole: string[], afterRefusal: string[]]>([
  [
    'all that it has taken',
    [ask('A'), say('B'), ask('C'), say('D', undefined, other)],
    ...all('A', 'B', 'C', 'D'),
  ],
  [
    'what its service has failed at',
    [ask('A'), say('B'), ask('C'), down],
    ['A', 'B', 'C'],
    ['A', 'B', ...left],
  ],
  [
    'what several failures were about, with one note for all of them',
    [ask('A'), down, ask('B'), down, ask('C'), say('D', { without: ['0', '2'] })],
    ['A', 'B', 'C', 'D'],
    [...left, 'C', 'D'],
  ],
  ['what it has taken after a failure', [ask('A'), down, ask('B'), say('C')], ...all('A', 'B', 'C')],
  ['what was stopped', [ask('A'), stopped], ...all('A', wasStopped)],
  [
    'what has come to nothing',
    [ask('A'), say('B', { abandonment: 'failed' }, { status: 'failed' })],
    ...all('A', 'B', hasFailed),
  ],
  [
    'what a filter has ended, and may not want to read',
    [ask('A'), say('B', { abandonment: 'failed' }, { status: 'failed' }), ask('C'), down],
    ['A', 'B', hasFailed, 'C'],
    ['A', leftResult, ...left],
  ],
  ['what another model has failed at', [ask('A'), { ...down, ...other }], ...all('A')],
  [
    'what another model has answered after a failure',
    [ask('A'), down, ask('A'), say('B', undefined, other), ask('C'), say('D', undefined, other)],
    ['A', 'B', 'C', 'D'],
    [...left, 'C', 'D'],
  ],
  [
    'what no model has taken, and its own service has failed at with the rest',
    [ask('A'), { ...down, ...other }, ask('B'), say('C', { without: ['0'] }, other), ask('D'), down],
    ['A', 'B', 'C', 'D'],
    [...left, 'B', 'C', ...left],
  ],
  [
    'nothing that a filter refuses',
    [ask('A'), filtered, ask('B'), say('C', { without: ['0'] })],
    ...all(...left, 'B', 'C'),
  ],
  ['what is said again after a filter', [ask('A'), filtered, ask('A'), say('B')], ...all('A', 'B')],
  [
    'what three answers were given without',
    [ask('A'), down, ...without('0', 3)],
    ['A', ...answers(3)],
    [...left, ...answers(3)],
  ],
  [
    'what one turn was answered without, however often it was steered',
    [ask('A'), down, ...without('0', 4).map((line) => ({ ...line, turnId: 'steered' }))],
    ['A', ...answers(4)],
    [...left, ...answers(4)],
  ],
  [
    'nothing that four answers were given without',
    [ask('A'), down, ...without('0', 4)],
    ...all(...left, ...answers(4)),
  ],
  ['the results of its last calls', askForWork(1), ['A', 'read', 'hand_out'], ['A', 'read', leftResult]],
  [
    'the results of calls that were made together',
    askForWork(0),
    ['A', 'read', 'hand_out'],
    ['A', leftResult],
  ],
  [
    'what an earlier version has left out, and nothing that it has given to the service since',
    [
      ask('A'),
      down,
      ask('B'),
      say('C', { refusals: 2 }),
      ask('D'),
      down,
      ask('E'),
      say('F', { refusals: 1 }),
    ],
    ['A', 'B', 'C', 'D', 'E', 'F'],
    [...left, 'B', 'C', 'D', 'E', 'F'],
  ],
  [
    'nothing that a filter has refused in an earlier version',
    [ask('A'), filtered, ask('B'), say('C', { refusals: 0 })],
    ...all(...left, 'B', 'C'),
  ],
])('a model reads %s, and after a refusal a note in place of it', (_what, said, whole, afterRefusal) => {
  // Both readings are compared in one go, so a failing row shows the two together.
  expect([read(said, false), read(said, true)]).toEqual([whole, afterRefusal]);
});

// The ids are 0 to 4. Question 2 met a filter and is left out at once; question 0 met an unclear
// failure, so it is left out only after a refusal. That uses up the last doubt, and `hasDoubts`
// turns false: there is nothing less to ask with.
test('it is known whether there is less to ask with, and what is left out', () => {
  const said = store([ask('A'), down, ask('B'), filtered, ask('C')]);
  const seen = [false, true].map((isRefused) => whatWasSaid(said, model, isRefused));
  expect(seen).toMatchObject([
    { without: ['2'], hasDoubts: true },
    { without: ['0', '2'], hasDoubts: false },
  ]);
  // The question that is asked now is no past, whatever has become of the same words before.
  expect(whatWasSaid(store([ask('A'), filtered, ask('A')]), model)).toMatchObject({
    without: [],
    hasDoubts: false,
  });
});

test('where no model is named, nobody is told that it refuses something', () => {
  // The last question and its failure are missing from the result, and no note takes their place.
  const said = whatWasTaken(store([ask('A'), say('B'), ask('C'), down]));
  expect(said.flatMap(({ content }) => content || [])).toEqual(['A', 'B']);
});
