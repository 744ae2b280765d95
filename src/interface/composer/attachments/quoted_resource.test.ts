import { beforeEach, expect, it, vi } from 'vitest';
import { type ScriptedBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import type { ResourceQuote } from '../../resources/resource_quote';
import type { DraftPart } from '../draft/draft_parts';
import { resourceToDraftParts } from './quoted_resource';

const bytes = new Uint8Array([1, 2]);
let bridge: ScriptedBridge;

beforeEach(() => {
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:1');
  bridge = scriptBridge({
    readAttachment: async () => ({ ok: true, mime: 'image/webp', bytes }),
    readProjectResource: async () => ({ ok: false, errorCode: 'NOT_FOUND', message: 'gone' }),
    uploadAttachmentBytes: async ({ fileName }) => ({
      canceled: false,
      attachments: [
        {
          attachmentId: 'new',
          name: fileName ?? '',
          mimeType: 'image/png',
          sizeBytes: 2,
          contentHash: '',
          createdAtUnixMs: 0,
        },
      ],
    }),
  });
});

const image = (members: object): DraftPart => ({
  type: 'image',
  attachmentId: 'a',
  name: 'shot',
  mimeType: 'image/webp',
  sessionId: 's',
  previewUrl: 'blob:1',
  ...members,
});
const mention = (text: string): DraftPart => ({ type: 'text', text });
const blob = new Blob([bytes]);

it.each<[string, ResourceQuote, projectId: string, DraftPart[], calls: string[]]>([
  ['a file', { kind: 'file', name: 'a.md', path: './docs/a.md' }, 'p', [mention('@docs/a.md ')], []],
  [
    'an image with an attachment and a path',
    { kind: 'image', name: 'shot', attachmentId: 'a', path: 'x/shot' },
    'p',
    [image({}), mention('@x/shot ')],
    ['readAttachment'],
  ],
  [
    'an image in memory, which is uploaded',
    { kind: 'image', name: 'a.JPG', blob, loadBlob: async () => null },
    'p',
    [image({ attachmentId: 'new', name: 'a.JPG', mimeType: 'image/png', sizeBytes: 2 })],
    ['uploadAttachmentBytes'],
  ],
  ['an image without a project', { kind: 'image', name: 'y.png', blob }, ' ', [mention('@y.png ')], []],
  [
    'an image that cannot be read',
    { kind: 'image', name: 'y.png', path: 'y.png' },
    'p',
    [mention('@y.png ')],
    ['readProjectResource'],
  ],
])('quotes %s', async (_, resource, projectId, parts, calls) => {
  expect(await resourceToDraftParts(resource, { projectId, sessionId: 's' })).toEqual(parts);
  expect(bridge.calls.map(([name]) => name).filter((name) => name !== 'log')).toEqual(calls);
});
