/*
 * Checks small helpers around shown resources: quoting one in the composer, telling an image's
 * type, and loading a project picture ahead of time.
 */
import { expect, it } from 'vitest';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { imageMimeTypeFor } from './image_files';
import { prefetchResourcePreview } from './prefetch_resource';
import { resourceToDraftParts } from './resource_quote';

const image = { type: 'image', attachmentId: 'a' };
const mention = (text: string) => ({ type: 'text', text });

// In the third row the web address yields no path, so the image stands alone. In the last one the
// image can't be made and the name is blank, which leaves the word `resource`.
it.each([
  [{ kind: 'file', name: 'a.md', path: ' ./docs/a.md' }, image, [mention('@docs/a.md ')]],
  [{ kind: 'image', name: 'a.png', path: 'a.png' }, image, [image, mention('@a.png ')]],
  [{ kind: 'image', name: 'a.png', path: 'https://example.com/a.png' }, image, [image]],
  [{ kind: 'image', name: ' ' }, null, [mention('@resource ')]],
] as const)('quotes %j', async (resource, made, parts) => {
  expect(await resourceToDraftParts(resource, {}, async () => made)).toEqual(parts);
});

it('tells the type of an image', () => {
  expect([
    imageMimeTypeFor('photo.JPG'),
    imageMimeTypeFor('a', 'IMAGE/WEBP'),
    imageMimeTypeFor('a.txt', 'text/plain'),
  ]).toEqual(['image/jpeg', 'image/webp', 'image/png']);
});

it('loads a picture ahead once, and nothing from the web', async () => {
  const bridge = scriptBridge({
    readProjectResource: async () => ({ ok: false, errorCode: 'NOT_FOUND', message: 'gone' }),
  });
  // The first two name the same file and must cost one read between them; the web address and the
  // blank path must cost none.
  for (const path of ['image://a.png', 'a.png', 'https://example.com/a.png', ' '])
    prefetchResourcePreview('owner', path);
  await new Promise((resolve) => setTimeout(resolve));
  expect(bridge.calls.map(([member]) => member)).toEqual(['readProjectResource']);
});
