import { expect, test } from 'vitest';
import type { OrderedPart, StoredMessage } from '../sessions/session_records';
import { findLess, whatWasSaid } from './what_was_said';

type Line = Partial<StoredMessage> & { content: string };

const model = { providerInstanceId: 'Local', modelId: 'steady' };

const ask = (content: string): Line => ({ role: 'user', content });
/** An answer, and how often its request was refused. */
const say = (
  content: string,
  refusals?: number,
  status: StoredMessage['status'] = 'completed',
  more: object = {},
): Line => ({
  role: 'assistant',
  content,
  status,
  servingProvider: model.providerInstanceId,
  servingModelId: model.modelId,
  metadataJson: JSON.stringify({ refusals, ...more }),
});
const call: OrderedPart = {
  type: 'tool',
  callId: 'c',
  name: 'file.read',
  argumentsJson: '{}',
  resultText: 'Forbidden',
  status: 'success',
  made: { callId: 'c' },
};
const down = say('', undefined, 'failed');
const filtered = say('', undefined, 'failed', { abandonment: 'refused' });
const stopped = say('', undefined, 'canceled');
const next = ask('And now?');

const refused =
  '[The service of this model refuses something that was said. It is left out unless it is said again.]';
const wasStopped = '[This was stopped. I leave it unless I am asked for it again.]';
const hasFailed = '[This has failed. I leave it unless I am asked for it again.]';

function store(said: readonly Line[]): StoredMessage[] {
  const common = { turnId: 't', role: 'user', status: 'completed', createdAtUnixMs: 0 } as const;
  return said.map((line, seq) => ({ ...common, id: `${seq}`, seq, ...line }));
}

const read = (said: readonly Line[], refusals: number, reader = model) =>
  whatWasSaid(store([...said, next]), reader, refusals).flatMap(({ content }) => content || []);

test.each<[what: string, said: Line[], whole: string[], afterOne: string[], afterTwo: string[]]>([
  [
    'a question that has failed',
    [ask('A'), say('B', 0), ask('C'), down],
    ['A', 'B', 'C'],
    ['A', 'B', 'C'],
    ['A', 'B', refused],
  ],
  [
    'what was stopped',
    [ask('A'), stopped, ask('B'), say('C', undefined, 'canceled')],
    ['A', wasStopped, 'B', 'C', wasStopped],
    [refused, 'B', 'C', wasStopped],
    [refused, 'B', 'C', wasStopped],
  ],
  ['nothing that was taken later', [ask('A'), down, ask('B'), say('B', 0)], ...same('A', 'B', 'B')],
  [
    'what a later answer was asked without',
    [ask('A'), down, ask('B'), say('C', 2), ask('D'), down, ask('E'), say('F', 1)],
    ['A', 'B', 'C', 'D', 'E', 'F'],
    [refused, 'B', 'C', 'D', 'E', 'F'],
    [refused, 'B', 'C', 'D', 'E', 'F'],
  ],
  [
    'results that nobody has read',
    [ask('A'), { ...say('B', 0, 'failed'), orderedParts: [{ type: 'text', text: 'B' }, call] }],
    ['A', 'B'],
    ['A', 'B'],
    ['A', 'B', refused],
  ],
  [
    'half an answer before a question that has failed',
    [ask('A'), say('B', 0, 'failed'), ask('C'), down],
    ['A', 'B', 'C'],
    ['A', 'B', 'C'],
    ['A', refused],
  ],
  ['no half answer before the latest question', [ask('A'), say('B', 0, 'failed')], ...same('A', 'B')],
  [
    'at once what a filter has refused',
    [ask('A'), filtered, ask('B'), say('C', 0)],
    ...same(refused, 'B', 'C'),
  ],
  [
    'nothing that is asked again',
    [ask('A'), filtered, ask('A'), say('B', 0), next, stopped],
    ...same('A', 'B'),
  ],
  [
    'what an earlier version was asked without',
    [ask('A'), say('B', undefined, 'failed'), ask('C'), say('D', undefined, 'completed', { refused: ['1'] })],
    ['A', 'B', 'C', 'D'],
    ['A', refused, 'C', 'D'],
    ['A', refused, 'C', 'D'],
  ],
])('after no, one and two refusals a model reads a note in place of %s', (_what, said, ...expected) => {
  expect([0, 1, 2].map((refusals) => read(said, refusals))).toEqual(
    expected.map((texts) => [...texts, next.content]),
  );
});

test('what only another model has taken is left out last', () => {
  const said = [
    ask('A'),
    say('B', 0),
    ask('C'),
    filtered,
    ask('C'),
    { ...say('D', 0), servingModelId: 'other' },
  ];
  const left = [0, 1, 2, 3].map((refusals) => [read(said, refusals), findLess(store(said), model, refusals)]);
  const whole = [['A', 'B', 'C', 'D', 'And now?'], 3];
  expect(left).toEqual([whole, whole, whole, [['A', 'B', refused, 'And now?'], undefined]]);
  expect(findLess(store(said), model, 0, 2)).toBeUndefined();
});

test('a model reads what has come to nothing', () => {
  const failed = say('B', 0, 'failed', { abandonment: 'failed' });
  expect(read([ask('A'), failed], 0)).toEqual(['A', 'B', hasFailed, 'And now?']);
});

test('where no model is named, nobody is told that it refuses something', () => {
  const said = whatWasSaid(store([ask('A'), say('B', 0), ask('C'), down]), undefined, 2);
  expect(said.map(({ content }) => content)).toEqual(['A', 'B']);
});

function same(...texts: string[]): [string[], string[], string[]] {
  return [texts, texts, texts];
}
