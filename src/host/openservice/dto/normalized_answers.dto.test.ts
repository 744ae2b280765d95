import { expect, test } from 'vitest';
import {
  normalizeBundle,
  normalizeCapabilities,
  normalizeHistory,
  normalizeModel,
  normalizeUsageBreakdown,
} from './normalized_answers.dto';

test.each([
  [{ owned_by: 'x', ownedBy: ' ' }, { ownedBy: 'x' }],
  [{ owned_by: 'x', ownedBy: 'y' }, { ownedBy: 'y' }],
  [
    { native_endpoints: ['/v1'], display_name: 'M' },
    { nativeEndpoints: ['/v1'], displayName: 'M' },
  ],
  [
    { supportedReasoningEfforts: [], reasoning_levels: [{ effort: ' high ' }, 'high', 'low', 3, ''] },
    { supportedReasoningEfforts: ['high', 'low'] },
  ],
  [{ supportedReasoningEfforts: null }, { supportedReasoningEfforts: null }],
])('the model %j has %j', (described, members) => {
  expect(normalizeModel(described)).toMatchObject(members);
});

test('lists inside an answer are named, too', () => {
  const skills = [{ extension_id: 'e' }];
  const providerDrivers = [{ id: 'd', presetModels: [{ display_name: 'M' }] }, 3];
  expect(normalizeCapabilities({ snapshot: { skills, providerDrivers } })).toMatchObject({
    snapshot: {
      skills: [{ extensionId: 'e' }],
      providerDrivers: [{ id: 'd', presetModels: [{ displayName: 'M' }] }, 3],
    },
  });
  expect(normalizeHistory({ messages: [{ metadata_json: '{}' }] })).toMatchObject({
    messages: [{ metadataJson: '{}' }],
  });
  const lists = { tool_specs: [1], event_channels: [2] };
  const named = { tools: [1], eventChannels: [2] };
  expect(normalizeBundle({ ...lists, capabilities: lists })).toMatchObject({ ...named, capabilities: named });
  expect(normalizeUsageBreakdown({ collaborationObservability: { completedTasks: 0 } })).toMatchObject({
    collaborationObservability: { completedPlanItems: 0 },
  });
});
