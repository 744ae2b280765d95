import { mkdirSync, mkdtempSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FakeDesktop } from '../../../platform/testing/fake_desktop';
import { fileBridge } from '../../../shared/api/bridge/file.bridge';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerFileIpc } from './file.ipc';

let folder: string;
let daemon: RecordedDaemon;
let desktop: FakeDesktop;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'files-'));
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, join(folder, 'home'));
  vi.spyOn(console, 'log').mockImplementation(() => {});
  daemon = new RecordedDaemon();
  desktop = new FakeDesktop();
  const { gate, rpc } = daemon;
  registerFileIpc({ gate, rpc, host: desktop, clipboard: desktop.clipboard, dataDir: folder });
  await daemon.start();
  daemon.answer = { body: { AttachmentId: 'a1', Name: 'report.pdf', ContentHash: 'h' } };
});
afterEach(() => {
  daemon.stop();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

function put(path: string, content = path, size?: number): string {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  if (size !== undefined) truncateSync(file, size);
  return file;
}

const stored = {
  attachmentId: 'a1',
  name: 'report.pdf',
  mimeType: 'application/pdf',
  sizeBytes: 0,
  contentHash: 'h',
  createdAtUnixMs: 0,
};
const session = { projectId: ' p ', sessionId: ' s ' };
const uploadOf = (name: string, type: string, content: string) => [
  'POST /api/attachments/upload',
  [
    ['file', name, type, content],
    ['owner', '{"kind":"project","projectId":"p","sessionId":"s"}'],
  ],
];

describe('an upload', () => {
  it('of several files goes on past the bad ones, in a session of its own', async () => {
    daemon.methods.CreateSessionAsync = () => ({ session: { _id: 's', updatedAtUnixMs: 7 } });
    let uploads = 0;
    daemon.answer = () => {
      uploads += 1;
      return uploads === 2 ? { status: 507, body: { detail: 'disk full' } } : { body: stored };
    };
    const filePaths = [
      put('a.py', 'print()'),
      'relative.txt',
      put('big.md', '', 600 * 1024),
      join(folder, 'gone.png'),
      folder,
      '/dev/zero',
      put('b.png'),
      put('c.png'),
      ' ',
      5,
    ];
    expect(await daemon.call(fileBridge.uploadAttachments, { projectId: 'p', filePaths })).toEqual({
      canceled: false,
      createdSession: { sessionId: 's', projectId: 'p', title: null, updatedAtUnixMs: 7 },
      attachments: [stored, stored],
      errors: [
        { name: 'relative.txt', message: 'invalid file path' },
        { name: 'big.md', message: 'big.md exceeds 524288 byte limit', code: 'PAYLOAD_TOO_LARGE' },
        { name: 'gone.png', message: expect.stringContaining('ENOENT'), code: 'ENOENT' },
        { name: basename(folder), message: expect.any(String), code: 'EISDIR' },
        { name: 'zero', message: expect.any(String), code: expect.stringMatching(/EACCES|ENOENT/) },
        { name: 'b.png', message: 'disk full' },
      ],
    });
    expect(daemon.requests).toEqual([
      uploadOf('a.py', 'application/octet-stream', 'print()'),
      uploadOf('b.png', 'image/png', 'b.png'),
      uploadOf('c.png', 'image/png', 'c.png'),
    ]);
  });

  it('stores nothing when the new session belongs to another project', async () => {
    daemon.methods.CreateSessionAsync = () => ({ sessionId: 's', projectId: 'other' });
    const upload = daemon.call(fileBridge.uploadAttachments, { projectId: 'p', filePaths: [put('a.png')] });
    await expect(upload).rejects.toThrow('Created session does not belong to the current project.');
    expect(daemon.requests).toEqual([]);
  });

  it('takes the image on the clipboard, if there is one', async () => {
    const upload = () => daemon.call(fileBridge.uploadClipboardImages, session);
    await expect(upload()).rejects.toThrow('Clipboard does not contain an image');
    desktop.clipboardPng = Buffer.from('png');
    expect(await upload()).toEqual({ canceled: false, createdSession: null, attachments: [stored] });
    expect(daemon.requests).toEqual([uploadOf('screenshot.png', 'image/png', 'png')]);
  });

  it('of chosen files ends with a closed dialog, without a session', async () => {
    expect(await daemon.call(fileBridge.chooseAndUploadAttachments, { projectId: 'p' })).toEqual({
      canceled: true,
      attachments: [],
    });
  });

  it.each<[input: object, upload: unknown[]]>([
    [{ mimeType: ' IMAGE/PNG ', bytes: Buffer.from('x') }, uploadOf('attachment.png', 'image/png', 'x')],
    [
      { fileName: ' ../up/notes.md ', bytes: new TextEncoder().encode('-bytes-').subarray(1, 6) },
      uploadOf('notes.md', 'text/markdown', 'bytes'),
    ],
    [{ bytes: [104, 105] }, uploadOf('attachment.bin', 'application/octet-stream', 'hi')],
  ])('of the bytes %j gives them a name and a type', async (input, upload) => {
    await daemon.call(fileBridge.uploadAttachmentBytes, { ...session, ...input });
    expect(daemon.requests).toEqual([upload]);
  });

  it.each([
    [{ bytes: '' }, 'Invalid or missing bytes'],
    [{ bytes: {} }, 'Invalid or missing bytes'],
    [{ bytes: new Uint8Array() }, 'Attachment bytes are empty'],
    [{ fileName: 'a.txt', bytes: Buffer.alloc(524_289) }, 'a.txt exceeds 524288 byte limit'],
  ])('of unusable bytes says what is wrong: %#', async (input, refusal) => {
    await expect(daemon.call(fileBridge.uploadAttachmentBytes, { ...session, ...input })).rejects.toThrow(
      refusal,
    );
  });
});

describe('an attachment', () => {
  const read = (attachmentId: unknown, sessionId?: string) =>
    daemon.call(fileBridge.readAttachment, { attachmentId, sessionId });
  const content = (text: string, mime = 'application/octet-stream') => ({
    ok: true,
    mime,
    bytes: new Uint8Array(Buffer.from(text)),
  });

  it('is read from the session’s own folder first, and the bare file before the packed one', async () => {
    put('attachments/one', 'shared');
    put('attachments/one.bin', 'packed');
    put('attachments/s/one', 'own');
    put('home/.local/share/tessarin/attachments/two.bin', 'home');
    put(
      'home/.local/share/tessarin/attachments/.two.json',
      '{"Metadata":{"Id":"two","MimeType":" image/gif "}}',
    );
    expect(await Promise.all([read(' one '), read('one', 's'), read('one', '../s'), read('two')])).toEqual([
      content('shared'),
      content('own'),
      content('shared'),
      content('home', 'image/gif'),
    ]);
  });

  it.each([
    [' ', undefined, 'INVALID_ARGUMENT', 'attachmentId is required'],
    ['../secret', undefined, 'FORBIDDEN', 'Invalid or unauthorized attachment ID.'],
    ['gone', undefined, 'NOT_FOUND', 'Attachment gone not found'],
    ['it', '{"id":"other","mime_type":"a/b"}', 'READ_FAILED', 'Attachment metadata id mismatch'],
    ['it', '{"id":"it"}', 'READ_FAILED', 'Attachment metadata has no MIME type'],
    ['it', '{', 'READ_FAILED', expect.stringContaining('Attachment metadata is unreadable: ')],
  ])('named %j with the metadata %j is refused', async (id, metadata, errorCode, message) => {
    if (metadata) {
      put('attachments/it');
      put('attachments/.it.json', metadata);
    }
    expect(await read(id)).toEqual({ ok: false, errorCode, message });
  });

  it('has no metadata from outside its store, and is never larger than the limit', async () => {
    put('attachments/linked');
    symlinkSync(put('outside.json', '{"mime_type":"a/b"}'), join(folder, 'attachments/linked.json'));
    put('attachments/huge', '', 52_428_801);
    expect(await Promise.all([read('linked'), read('huge')])).toEqual([
      { ok: false, errorCode: 'READ_FAILED', message: 'Attachment metadata escapes its store' },
      {
        ok: false,
        errorCode: 'PAYLOAD_TOO_LARGE',
        message: 'Attachment exceeds 52428800 byte limit (size: 52428801)',
      },
    ]);
  });
});

it('a project whose files can’t be read in time is not taken for an empty one', async () => {
  const answers = [() => ['a', '', 3], () => Promise.reject(new Error('gone')), () => new Promise(() => {})];
  daemon.methods.ListProjectFilesAsync = () => answers.shift()?.();
  const list = () => daemon.call(fileBridge.listProjectFiles, { projectId: 'p', query: ' ' });
  expect(await list()).toEqual(['a']);
  await expect(list()).rejects.toThrow('gone');
  vi.useFakeTimers();
  const slow = expect(list()).rejects.toThrow('LIST_PROJECT_FILES_TIMEOUT');
  await vi.advanceTimersByTimeAsync(2500);
  vi.useRealTimers();
  await slow;
  expect(daemon.channel.calls[0]).toEqual([
    'ListProjectFilesAsync',
    { projectId: 'p', subpath: null, query: null },
  ]);
});
