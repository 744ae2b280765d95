import { expect, test } from 'vitest';
import type { OrderedPart, StoredMessage } from '../sessions/session_records';
import { withoutGivenUp } from './given_up';

type Line = Partial<StoredMessage> & { content: string };

const ask = (content: string): Line => ({ role: 'user', content });
const say = (content: string, status: StoredMessage['status'] = 'completed', failure?: object): Line => ({
  role: 'assistant',
  content,
  status,
  metadataJson: failure && JSON.stringify(failure),
});
const refused = say('', 'failed', { error: 'No', abandonment: 'refused' });
const down = say('', 'failed', { error: 'Down (400: credit)', abandonment: null });
const call: OrderedPart = {
  type: 'tool',
  callId: 'c',
  name: 'file.read',
  argumentsJson: '{}',
  resultText: 'Forbidden',
  status: 'success',
  made: { callId: 'c' },
};
const earlier = [ask('Hi'), say('Hello')];
const next = ask('What time is it?');

test.each<[what: string, said: Line[], left: string[]]>([
  ['what was refused', [...earlier, ask('Bad'), refused], ['Hi', 'Hello']],
  ['nor what went along with it', [...earlier, ask('Worse'), down, ask('Bad'), refused], ['Hi', 'Hello']],
  [
    'what an earlier version was refused',
    [ask('Bad'), say('', 'failed', { error: 'Local could not answer this. (400: Filtered)' })],
    [],
  ],
  [
    'the results that were refused',
    [ask('Read it'), { ...say('Well'), orderedParts: [call] }, ask('And?'), refused],
    ['Read it', '[This has failed. I leave it unless I am asked for it again.]'],
  ],
])('a model is not given %s', (_what, said, left) => {
  expect(contentsOf([...said, next])).toEqual([...left, next.content]);
});

test('a model reads what was stopped or has failed, unless it was asked again, and gets what was cut off', () => {
  const stopped = say('', 'canceled');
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
    '[This has failed. I leave it unless I am asked for it again.]',
    'So?',
    '',
    'Yes?',
  ]);
});

function contentsOf(said: readonly Line[]): string[] {
  const common = { turnId: 't', role: 'user', status: 'completed', createdAtUnixMs: 0 } as const;
  const messages = said.map((line, seq) => ({ ...common, id: `${seq}`, seq, ...line }));
  const left = withoutGivenUp(messages);
  // It is asked on the way to a summary, and for the summary itself.
  expect(withoutGivenUp(left)).toEqual(left);
  return left.map(({ content }) => content);
}
