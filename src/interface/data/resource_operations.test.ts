/*
 * Checks how a resource is turned into a blob and how a file is shown in the file manager, with a
 * scripted bridge in place of the desktop one. The bridge records its calls, so the tests compare
 * both the result and which members were asked, with what arguments and in what order. The content
 * is "abc" throughout the successful reads, whether it comes from the bridge or from inside a data
 * address.
 */
import { describe, expect, it } from 'vitest';
import type { ProjectResourceReadResult } from '../../shared/api/resource_records';
import {
  type FileLocation,
  isAbsoluteOsPath,
  openFileInManager,
  type ResourceSource,
  readResourceBlob,
} from './resource_operations';
import { scriptBridge } from './testing/scripted_bridge';

const bytes = new TextEncoder().encode('abc');

function scriptReads(result: ProjectResourceReadResult = { ok: true, mime: 'text/plain', etag: '', bytes }) {
  return scriptBridge(
    {
      readProjectResource: async () => result,
      // The empty media type makes the attachment cases expect image/png, the default of toBlob.
      readAttachment: async () => ({ ok: true, mime: '', bytes }),
      log: async () => {},
    },
    { fetch: async () => new Response(null, { status: 404 }) },
  );
}

describe('reading a resource', () => {
  it.each<[string, ResourceSource, string, unknown[]]>([
    [
      'a project file before an attachment',
      { projectId: 'p', path: 'a.txt', attachmentId: 'a' },
      'text/plain',
      ['readProjectResource', { projectId: 'p', path: 'a.txt' }],
    ],
    [
      'an attachment',
      { attachmentId: 'a', sessionId: 's' },
      'image/png',
      ['readAttachment', { attachmentId: 'a', sessionId: 's' }],
    ],
    [
      'an attachment address',
      { src: 'attachment://a?x#y' },
      'image/png',
      ['readAttachment', { attachmentId: 'a' }],
    ],
    [
      'a file address without a project',
      { src: ' file:///C:/a.txt ', spaceId: 's' },
      'text/plain',
      ['readProjectResource', { projectId: 'default_project', path: 'C:/a.txt', spaceId: 's' }],
    ],
    ['a data address', { src: 'data:image/jpeg;base64,YWJj' }, 'image/jpeg', []],
    ['a data address of plain text', { src: 'data:image/svg+xml,%61bc' }, 'image/svg+xml', []],
    ['a data address without a type', { src: 'data:;base64,YWJj' }, 'image/png', []],
  ])('takes %s', async (_name, source, type, call) => {
    const bridge = scriptReads();
    const blob = await readResourceBlob(source);
    // flat joins the single recorded call into one list of name and argument. toEqual ignores keys
    // that are undefined, so the owner fields a source leaves out need not be listed.
    expect([blob.type, await blob.text(), bridge.calls.flat()]).toEqual([type, 'abc', call]);
  });

  // An https address matches none of the accepted forms and ends in the last error, while a blob
  // address is fetched and meets the scripted 404.
  it.each([
    [
      'https://a.example/x.png',
      'Unable to read resource: missing valid resource locator, attachment identifier, or blob source.',
    ],
    ['blob:x', 'HTTP 404'],
  ])('fails for %s', async (src, message) => {
    scriptReads();
    await expect(readResourceBlob({ src })).rejects.toThrow(new Error(message));
  });

  it('tells the log about a refused project file', async () => {
    // With an empty message the error text has to fall back to the error code.
    const bridge = scriptReads({ ok: false, errorCode: 'FORBIDDEN', message: '' });
    await expect(readResourceBlob({ projectId: 'p', path: '/etc' })).rejects.toThrow(
      new Error('Failed to read project resource: FORBIDDEN'),
    );
    const details = { projectId: 'p', path: '/etc', errorCode: 'FORBIDDEN', message: '' };
    // The log call is looked for at the end because the read itself was recorded before it.
    expect(bridge.calls.at(-1)).toEqual([
      'log',
      'warn',
      'resource.read',
      'project resource rejected',
      details,
    ]);
  });
});

describe('showing a file in the file manager', () => {
  it.each<[FileLocation, boolean, unknown[]]>([
    [
      { rootPath: ' /r ', relativePath: 'a' },
      true,
      ['revealInFinder', { rootPath: '/r', relativePath: 'a' }],
    ],
    [{ path: 'Task://x', projectId: 'p' }, false, []],
    [{ path: 'file:///C:/a%20b.txt' }, true, ['revealInFinder', 'C:/a b.txt']],
    [{ path: 'file:///a%b' }, true, ['revealInFinder', '/a%b']],
    [{ path: 'a/b' }, false, []],
    [{ path: 'file:///%2Fhost/share' }, false, []],
    [
      { path: 'file:///a%20b', projectId: ' p ' },
      true,
      ['revealProjectResourceInFinder', { projectId: 'p', path: '/a b' }, 'revealInFinder', '/a b'],
    ],
  ])('%j', async (location, shown, calls) => {
    const bridge = scriptBridge({
      // Answering false here lets the last row show that the plain path is tried after the project
      // could not show the file.
      revealProjectResourceInFinder: async () => false,
      revealInFinder: async () => true,
    });
    expect([await openFileInManager(location), bridge.calls.flat()]).toEqual([shown, calls]);
  });
});

it('knows the absolute paths of every system', () => {
  const absolute = ['/a', ' C:\\a', 'c:/a', 'FILE:///a'];
  // 'C:a' has no separator after the drive, so it is relative to that drive's current folder; the
  // forms with two leading slashes or backslashes name a network host.
  const others = ['a/b', 'C:a', '', '//host/a', '/\\host/a', '\\\\host\\a', 'file:////host/a'];
  expect([...absolute, ...others].filter(isAbsoluteOsPath)).toEqual(absolute);
});
