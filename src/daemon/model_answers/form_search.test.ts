/*
 * Plays services that refuse certain forms and checks which form FormSearch tries next, without
 * any network. A test hands each refusal to goOn and looks at the form that follows. Where several
 * questions matter, the result of learnFrom, in one test passed on through returnFrom, becomes the
 * known form of the next search.
 */
import type { ModelMessage } from 'ai';
import { expect, test } from 'vitest';
import type { ServiceFailure } from '../model_client/model_request';
import { scriptedModels } from '../providers/scripted_models';
import { FormSearch } from './form_search';
import { firstForm, type RequestForm } from './request_form';

const refuse = (status: number, detail: string): ServiceFailure => ({
  kind: 'failed',
  hasSpoken: false,
  status,
  detail,
});

const picture = (id: string) => ({
  type: 'image' as const,
  image: new Uint8Array(1),
  providerOptions: { picture: { id, name: id } },
});
/**
 * The answer in the middle matters: learnFrom clears an earlier doubt about the protocol only when
 * the messages hold an answer.
 */
const messages: ModelMessage[] = [
  { role: 'user', content: [picture('old')] },
  { role: 'assistant', content: 'A cat.' },
  { role: 'user', content: [picture('new')] },
];

const picturesIn = ({ seesPictures, refusedPictures }: RequestForm) =>
  seesPictures ? ['old', 'new'].filter((id) => !refusedPictures.includes(id)) : [];

const noPath = refuse(404, 'Not found');
const readsText = (form: RequestForm) =>
  picturesIn(form).length > 0 ? refuse(400, "content.type: ['text']") : null;

// Each try is written as the protocol and the ids of the pictures still shown. The last one is the
// form that was accepted, or the status with which the search gave up.
test.each<
  [
    service: string,
    baseUrl: string,
    protocol: string,
    answer: (form: RequestForm) => ServiceFailure | null,
    tries: string[],
  ]
>([
  [
    'reads only the beginning of a conversation in the protocol of the model’s name',
    'http://gateway/v1',
    'openai-responses',
    ({ protocol }) => (protocol === 'openai-responses' ? refuse(400, 'Input should be a string') : null),
    ['openai-responses old new', 'openai-compatible old new'],
  ],
  [
    'speaks nothing but that protocol, and reads only text',
    'http://gateway/v1',
    'anthropic',
    (form) => (form.protocol === 'anthropic' ? readsText(form) : noPath),
    ['anthropic old new', 'openai-compatible old new', 'anthropic old', 'anthropic'],
  ],
  [
    'knows neither that protocol nor, as it says, a place for pictures',
    'http://gateway/v1',
    'openai-responses',
    (form) => {
      if (form.protocol === 'openai-responses') return noPath;
      // The status is the same 404 as for a missing path, so only the wording tells that pictures
      // are at fault. Both are then dropped at once, not the new one first.
      return picturesIn(form).length > 0 ? refuse(404, 'No endpoints found that support image input') : null;
    },
    ['openai-responses old new', 'openai-compatible old new', 'openai-compatible'],
  ],
  [
    'is the maker’s own',
    'https://api.openai.com/v1',
    'openai-responses',
    readsText,
    ['openai-responses old new', 'openai-responses old', 'openai-responses'],
  ],
  [
    'has too many requests',
    'http://gateway/v1',
    'openai-responses',
    () => refuse(429, 'Rate limit reached'),
    ['openai-responses old new', '429'],
  ],
])('finds the form for a service that %s', (_service, baseUrl, wireProtocol, answer, expected) => {
  const model = { ...scriptedModels[0], wireProtocol };
  const search = new FormSearch(
    { model, reasoningEffort: null, serviceTier: null },
    { baseUrl, own: 'openai-compatible', known: undefined },
  );
  const tries: string[] = [];
  // Ends in one of two ways: the service accepts the form, or goOn returns a failure because
  // nothing is left to try.
  for (let failure: ServiceFailure | null = null; !failure; ) {
    tries.push([search.form.protocol, ...picturesIn(search.form)].join(' '));
    const refusal = answer(search.form);
    if (!refusal) break;
    failure = search.goOn(refusal, { instructions: '', messages, functions: [] });
    if (failure?.kind === 'failed') tries.push(String(failure.status));
  }
  expect(tries).toEqual(expected);
});

// The two expected entries are the refused ids after the first and the second question. A plain
// 500 may be a passing fault, so the pictures are only doubtful at first, which gives '', and
// count as refused when it happens again. A 500 that speaks of images counts at once.
test.each([
  [400, "content.type: ['text']", ['new old', 'new old']],
  [500, 'Internal server error', ['', 'new old']],
  [500, 'Images are not supported', ['new old', 'new old']],
])(
  'knows which pictures a service refuses after one question and two with %i: %s',
  (status, detail, expected) => {
    const prompt = { instructions: '', messages, functions: [] };
    let known: RequestForm | undefined;
    const refused = expected.map(() => {
      const search = new FormSearch(
        { model: scriptedModels[0], reasoningEffort: null, serviceTier: null },
        { baseUrl: 'http://gateway/v1', own: 'openai-compatible', known },
      );
      while (picturesIn(search.form).length > 0)
        expect(search.goOn(refuse(status, detail), prompt)).toBeNull();
      // learnFrom turns seesPictures on again, so the next search shows whatever isn't in
      // refusedPictures. Once both ids are there, the loop above has nothing to do.
      known = search.learnFrom({ shortfall: null, opening: 'text' }, prompt);
      return known.refusedPictures.toSorted().join(' ');
    });
    expect(refused).toEqual(expected);
  },
);

test.each([
  ['Could not process image', 'anthropic'],
  ['Bad request', 'openai-compatible'],
])('after a gateway has twice said "%s" in its own protocol, it is asked in %s', (detail, expected) => {
  const prompt = { instructions: '', messages, functions: [] };
  const model = { ...scriptedModels[0], wireProtocol: 'anthropic' };
  const candidate = { model, reasoningEffort: null, serviceTier: null };
  // A known form is given from the start, so returnFrom can't treat the protocol as one that the
  // service has never spoken.
  let known = firstForm('anthropic', '', model.modelId);
  for (let times = 0; times < 2; times += 1) {
    const search = new FormSearch(candidate, { baseUrl: 'http://gateway/v1', own: 'anthropic', known });
    search.goOn(refuse(400, detail), prompt);
    expect(search.form.protocol).toBe('openai-compatible');
    // The first round returns to 'anthropic' with isDoubted set. In the second, "Bad request"
    // makes the change of protocol final, while a refusal about an image never does.
    known = search.returnFrom(search.learnFrom({ shortfall: null, opening: 'text' }, prompt));
  }
  expect(known.protocol).toBe(expected);
});

test('makes all large pictures smaller when it did not help to do so with the largest', () => {
  const sizes = [3_000_000, 2_900_000, 2_800_000, 300_000, 90_000];
  // The arrays have their real lengths because the search goes by the bytes of the pictures.
  const content = sizes.map((size) => ({ ...picture(String(size)), image: new Uint8Array(size) }));
  const search = new FormSearch(
    { model: scriptedModels[0], reasoningEffort: null, serviceTier: null },
    { baseUrl: 'http://gateway/v1', own: 'openai-compatible', known: undefined },
  );
  const prompt = { instructions: '', messages: [{ role: 'user' as const, content }], functions: [] };
  const most = sizes.slice(0, 3).map(() => {
    search.goOn(refuse(413, 'The images exceed 5 MB'), prompt);
    return search.form.mostPictureBytes;
  });
  // One byte below the largest affects that picture alone; 1,000,000 takes in all three large
  // ones; 100,000 also reaches the one of 300,000 and still spares the one of 90,000.
  expect(most).toEqual([2_999_999, 1_000_000, 100_000]);
});
