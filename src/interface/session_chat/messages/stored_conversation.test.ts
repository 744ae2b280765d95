/*
 * Checks how stored records become the conversation on the screen, and which question offers
 * another try. Small builders make the records, and readStoredConversation or offerAnotherTry
 * processes them. The results are reduced to short strings or texts, so a row shows at a glance
 * which messages survive and how they are marked.
 */
import { expect, it } from 'vitest';
import type { JsonRecord } from '../../../shared/api/json_record';
import { mapSessionHistoryToMessages } from '../../messages/history/session_history';
import type { AnyPart } from '../../messages/testing/any_part';
import { offerAnotherTry } from './failed_turns';
import { readStoredConversation } from './stored_conversation';

const ask = (content: string): JsonRecord => ({ role: 'user', status: 'completed', content });
/**
 * The error travels inside metadataJson, as a string. Without one, JSON.stringify drops the
 * undefined field and leaves '{}'.
 */
const say = (content: string, status = 'completed', error?: string): JsonRecord => ({
  role: 'assistant',
  status,
  content,
  metadataJson: JSON.stringify({ error }),
});

/**
 * A stop before the first word: the content is empty, and only the status part tells of it.
 */
const stop = { ...say('', 'canceled'), orderedParts: [{ type: 'status', status: 'stopped' }] };

// In the outlines ↻ marks a question with a failedReason, followed by the reason if it has one,
// and ✕ marks a message with an error. A failed turn without any answer text puts its reason on
// the question, while one that broke off after 'Hel' keeps the answer and marks both.
it.each<[what: string, stored: JsonRecord[], shown: string[]]>([
  [
    'a turn that failed before its first word',
    [ask('Hi'), say('', 'failed', 'no credit'), ask('So?'), say('Yes.')],
    ['Hi ↻ no credit', 'So?', 'Yes.'],
  ],
  [
    'one that was asked again',
    [ask('Hi'), say('', 'failed', 'no credit'), ask('Hi'), say('Hello.')],
    ['Hi', 'Hello.'],
  ],
  ['an answer that broke off', [ask('Hi'), say('Hel', 'failed', 'lost')], ['Hi ↻', 'Hel ✕']],
  [
    'an earlier one',
    [ask('Hi'), say('Hel', 'failed', 'lost'), ask('So?'), say('Yes.')],
    ['Hi', 'Hel ✕', 'So?', 'Yes.'],
  ],
  [
    'a question that the daemon has not survived',
    [ask('Hi'), say('Yes.'), ask('So?')],
    ['Hi', 'Yes.', 'So? ↻'],
  ],
  ['one that was asked again', [ask('Hi'), ask('Hi'), say('Hello.')], ['Hi', 'Hello.']],
  ['a question that was stopped before its answer', [ask('Hi'), stop], ['Hi ↻', '已停止']],
  ['one that was asked again', [ask('Hi'), stop, ask('Hi'), say('Hello.')], ['Hi', 'Hello.']],
  ['an answer that the user has stopped', [ask('Hi'), say('Hel', 'canceled')], ['Hi', 'Hel status']],
])('shows %s', (_what, stored, shown) => {
  // A part without text appears as its type, hence 'Hel status'. The filter drops an empty reason,
  // so 'Hi ↻' stands for an offer with nothing to explain it.
  const outline = readStoredConversation(stored, 's').map(({ parts, failedReason, error }) =>
    [
      ...parts.map(({ type, text }: AnyPart) => text ?? type),
      failedReason !== undefined && '↻',
      failedReason,
      error && '✕',
    ]
      .filter(Boolean)
      .join(' '),
  );
  expect(outline).toEqual(shown);
});

// The last column lists the texts of the questions that offer another try; an empty list means
// none does.
it.each<[what: string, stored: JsonRecord[], offersOn: string[]]>([
  ['failed', [ask('Hi'), say('', 'failed', 'no credit')], ['Hi']],
  ['was stopped', [ask('Hi'), say('Hel', 'canceled')], []],
  ['failed before another question', [ask('Hi'), say('', 'failed', 'lost'), ask('So?'), say('Yes.')], []],
])('offers another try only when the latest turn has failed: it %s', (_what, stored, offersOn) => {
  const offered = offerAnotherTry(mapSessionHistoryToMessages(stored, 's'));
  // Comparing with undefined counts an empty reason as an offer too, which a truthiness check
  // would miss.
  const asked = offered.filter(({ failedReason }) => failedReason !== undefined);
  expect(asked.flatMap(({ parts }) => parts.map(({ text }: AnyPart) => text))).toEqual(offersOn);
});
