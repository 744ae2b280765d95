/*
 * Feeds malformed answers through the shapes of single bridge members and checks what is left. The
 * rows cover lists, records and nested records: unusable items go, unusable optional fields go,
 * and required fields get their defaults. A last test checks that a good answer is handed on as
 * the very same object.
 */
import { expect, it } from 'vitest';
import { answerShapes } from './answer_shapes';

/**
 * The fields 'of' and 'nextOf' are not named by the shapes. They are here to show that unknown
 * fields survive, even with null in them.
 */
const good = {
  id: 'a',
  name: 'Ada',
  tools: ['x'],
  skillRefs: [{ id: 's', of: 'another version' }],
  nextOf: null,
};

// Numbers become text where text is expected, so the id 7 turns into '7', but text does not become
// a number: createdAtUnixMs '1' is dropped, as is hasMore 1 where a flag is expected. A null list
// vanishes if optional and becomes [] if required, as in toolPolicy.
it.each<[member: keyof typeof answerShapes, answer: unknown, shaped: unknown]>([
  ['listAgents', null, []],
  ['listAgents', [null, 'a', {}, { id: {} }, { id: '' }, good], [good]],
  [
    'listAgents',
    [
      {
        id: 7,
        name: { zh: 'a' },
        tools: null,
        skills: ['s', 4, null],
        roleModels: 'one',
        skillRefs: [3, { id: 5 }],
      },
    ],
    [{ id: '7', skills: ['s', '4'], skillRefs: [{ id: '5' }] }],
  ],
  ['getAgent', { id: 'a', name: null, avatar: 3, tools: {} }, { id: 'a', avatar: '3' }],
  [
    'listTeams',
    [{ id: 't', members: [{ id: 'm', title: 4 }, null], goals: null }],
    [{ id: 't', members: [{ id: 'm', title: '4' }] }],
  ],
  [
    'getCategorySettings',
    {
      categories: {
        text: {
          defaultGroupId: null,
          defaultPrimary: null,
          primaries: [{ id: null, name: 3, providerInstanceId: 1, modelId: {}, fallbacks: null }, 'x'],
        },
        image: { primaries: null },
        audio: 4,
      },
    },
    {
      categories: {
        text: {
          defaultGroupId: null,
          defaultPrimary: null,
          primaries: [{ name: '3', providerInstanceId: '1' }],
        },
        image: {},
      },
    },
  ],
  [
    'getSpaceSettings',
    { toolPolicy: { disabledTools: null }, experts: { a: null, b: { name: 2 } }, other: 1 },
    {
      toolPolicy: { yoloModeEnabled: false, disabledTools: [], webSearchBackendPriority: [] },
      experts: { b: { name: '2', duty: '' } },
      other: 1,
    },
  ],
  [
    'getSpaceCapabilities',
    { snapshot: { tools: [{ id: 4, name: null }, 7], skills: null, mcpServers: {} } },
    { snapshot: { tools: [{ id: '4' }] } },
  ],
  [
    'getUsageBreakdown',
    {
      storeStatus: 'ok',
      generatedAtUnixMs: 1,
      byModel: null,
      composition: null,
      recentCalls: null,
      byTool: [null, { toolName: 8, callCount: null, avgDurationMs: 'long' }],
      feedbacks: [{ title: 'a', resolution: null, createdAtUnixMs: '1' }],
    },
    {
      storeStatus: 'ok',
      generatedAtUnixMs: 1,
      byModel: [],
      composition: {},
      byTool: [{ toolName: '8' }],
      feedbacks: [{ title: 'a' }],
    },
  ],
  ['getSessionHistory', { messages: [null, { id: 'm' }], hasMore: 1 }, { messages: [{ id: 'm' }] }],
  ['getUsageTimeseries', { points: null }, { storeStatus: 'ok', generatedAtUnixMs: 0, points: [] }],
])('%s: of %j stays what can be used', (member, answer, shaped) => {
  // Entries of answerShapes are optional by type, hence the ?. call. A member without a shape
  // would give undefined and fail its row.
  expect(answerShapes[member]?.(answer)).toEqual(shaped);
});

it('leaves good records as they are', () => {
  const answer = [good];
  // toBe compares identity, so a shape that copied an unchanged list or record would fail here
  // even with equal content.
  expect(answerShapes.listAgents?.(answer)).toBe(answer);
});
