/*
 * Two stores with separate storages both hold the message and take it at once, so only the
 * browser's lock can decide between them.
 */
import { expect, it } from 'vitest';
import { createSentMessageStore } from './sent_message_store';
import { createMemoryPageStorage } from './testing/memory_storage';

it('gives the message of a closed window to one of the others, even where both still see it', async () => {
  const key = 'tessarin.sent.m1@closed';
  const windows = [1, 2].map(() => createSentMessageStore(createMemoryPageStorage({ [key]: '{}' })));
  expect(await Promise.all(windows.map((window) => window.take(key)))).toEqual([true, false]);
});
