/*
 * Checks how a model is told to be one for talking from its category, its source, what its service
 * says and, last, its name.
 */
import { expect, test } from 'vitest';
import { canTalk } from './talking_models';

// The row with both image and text outputs is undecided by them, so the 'image' in its id makes it
// false.
test.each([
  [true, { id: 'qwen3:4b' }],
  [false, { id: 'nomic-embed-text' }],
  [false, { id: 'gpt-image-2', category: 'text' }],
  [false, { id: 'talker', category: 'image' }],
  // The user knows better.
  [true, { id: 'embedded-guard-expert', category: 'text', source: 'manual' }],
  // As OpenRouter, Mistral, Gemini and others tell.
  [true, { id: 'video-expert', architecture: { output_modalities: ['text'] } }],
  [false, { id: 'seedream', architecture: { output_modalities: ['image'] } }],
  [false, { id: 'gemini-3-image', architecture: { output_modalities: ['image', 'text'] } }],
  [false, { id: 'codestral-x', capabilities: { completion_chat: false } }],
  [false, { id: 'aqa', supportedGenerationMethods: ['generateAnswer'] }],
  [false, { id: 'm2', type: 'embeddings' }],
])('tells %s of %o', (talks, model) => {
  expect(canTalk(model)).toBe(talks);
});
