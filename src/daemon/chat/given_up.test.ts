/*
 * Checks what a model gets to read of a conversation with refused, stopped or failed answers, and
 * which messages its service may have refused. Each case is a list of lines made by ask and say;
 * store turns them into full messages, numbered from 0 by their place. Numbers in the tables are
 * therefore places in the case's own list.
 */
import { expect, test } from 'vitest';
import type { OrderedPart, StoredMessage } from '../sessions/session_records';
import { listFailed, withoutGivenUp } from './given_up';

type Line = Partial<StoredMessage> & { content: string };

const model = { providerInstanceId: 'Local', modelId: 'steady' };
const other = { servingProvider: 'Local', servingModelId: 'other' };

const ask = (content: string): Line => ({ role: 'user', content });
/**
 * The empty refused list in the default matters: an answer that has it ends what listFailed
 * gathers, while one with {} as metadata does not.
 */
const say = (
  content: string,
  status: StoredMessage['status'] = 'completed',
  metadata: object = { refused: [] },
): Line => ({
  role: 'assistant',
  content,
  status,
  servingProvider: model.providerInstanceId,
  servingModelId: model.modelId,
  metadataJson: JSON.stringify(metadata),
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
const down = say('', 'failed', { error: 'Down (400: unclear)', abandonment: null });
const stopped = say('', 'canceled');
const next = ask('What time is it?');

const refused =
  '[The service of this model refuses what stood here. It is left out unless it is said again.]';
const hasFailed = '[This has failed. I leave it unless I am asked for it again.]';

// In the second case the answer at 3 names 1 and 0, so the question and its failed answer shrink
// to one note. In the third the tool results were refused, and the question before them stays.
test.each<[what: string, said: Line[], left: string[]]>([
  ['what a filter has refused', [ask('Bad'), say('', 'failed', { refused: [1] })], [refused]],
  [
    'what a later answer had to leave out',
    [ask('Bad'), down, ask('Why?'), say('Well', 'completed', { refused: [1, 0] })],
    [refused, 'Why?', 'Well'],
  ],
  [
    'the results that were refused',
    [ask('Read it'), { ...say('', 'failed', { refused: [1] }), orderedParts: [call] }],
    ['Read it', refused],
  ],
  ['nothing once it is asked again', [ask('Bad'), say('', 'failed', { refused: [1] }), ask('Bad')], ['Bad']],
  [
    'nothing of what another one was refused',
    [ask('Bad'), { ...say('', 'failed', { refused: [1] }), ...other }],
    ['Bad', ''],
  ],
  [
    'nothing of what an earlier version took for refused',
    [ask('Bad'), say('', 'failed', { abandonment: 'refused' })],
    ['Bad', ''],
  ],
])('a model reads that its service refuses %s', (_what, said, left) => {
  expect(contentsOf([...said, next])).toEqual([...left, next.content]);
});

// The newest comes first. In the first case Hello at 1 ends the search, which leaves 5, 4, 3 and
// 2; the question added at 6 is not listed.
test.each<[what: string, said: Line[], failed: number[]]>([
  [
    'all of it since the last answer',
    [ask('Hi'), say('Hello'), ask('A'), down, ask('B'), stopped],
    [5, 4, 3, 2],
  ],
  ['nothing that another one has answered', [ask('A'), down, ask('B'), { ...say('Well'), ...other }], [1, 0]],
  ['only the results, where it had begun', [ask('Hi'), { ...say(''), orderedParts: [call] }], [1]],
  [
    'also from before what an earlier version has answered',
    [ask('A'), down, ask('B'), say('C', 'completed', {})],
    [1, 0],
  ],
])('what a service may have refused is %s', (_what, said, failed) => {
  expect(listFailed(store([...said, next]), model)).toEqual(failed.map(String));
});

test('a model reads what was stopped or has failed, unless it was asked again, and gets what was cut off', () => {
  // With abandonment 'failed' the partial answer stays and a note follows it; with null, as in
  // down, the empty answer stays without one.
  const failed = say('Well', 'failed', { error: 'No', abandonment: 'failed' });
  const said = [
    ask('Write'),
    stopped,
    ask('Go'),
    failed,
    ask('So?'),
    down,
    ask('Yes?'),
    stopped,
    ask('Yes?'),
  ];
  expect(contentsOf(said)).toEqual([
    'Write',
    '[This was stopped. I leave it unless I am asked for it again.]',
    'Go',
    'Well',
    hasFailed,
    'So?',
    '',
    'Yes?',
  ]);
});

function store(said: readonly Line[]): StoredMessage[] {
  const common = { turnId: 't', role: 'user', status: 'completed', createdAtUnixMs: 0 } as const;
  // The line is spread last, so that what ask and say set wins over the defaults.
  return said.map((line, seq) => ({ ...common, id: `${seq}`, seq, ...line }));
}

const contentsOf = (said: readonly Line[]): string[] =>
  withoutGivenUp(store(said), model).map(({ content }) => content);
