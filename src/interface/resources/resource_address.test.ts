/*
 * Runs the parser over a table of addresses, each with the whole locator expected of it. The rows
 * cover the schemes, then the ways a path can be encoded, absolute, empty or climbing upwards, and
 * last the stricter form of task artifacts.
 */
import { expect, it } from 'vitest';
import { addressOfPath, parseResourceLocator } from './resource_address';

const project = (path: string, scheme = 'file') => ({ kind: 'project', scheme, path });
/**
 * The scheme is empty by default because an address without one is rejected with an empty scheme.
 */
const rejected = (reason: string, scheme = '') => ({ kind: 'rejected', scheme, reason });

it.each([
  [' ', rejected('empty')],
  [undefined, rejected('empty')],
  ['docs/a.md', rejected('unknown-scheme')],
  ['mailto:x', rejected('unknown-scheme', 'mailto')],
  ['JAVASCRIPT:x', rejected('javascript', 'javascript')],
  ['vbscript:x', rejected('javascript', 'vbscript')],
  ['tessarin-file://x', rejected('app-scheme', 'tessarin-file')],
  ['memory://m1', { kind: 'unsupported', scheme: 'memory' }],
  ['HTTPS://Example.org/a b', { kind: 'http', href: 'https://example.org/a%20b' }],
  ['http://', rejected('invalid-path', 'http')],
  ['file://docs/a%20b.md', project('docs/a b.md')],
  ['file://./docs\\b/', project('docs/b')],
  ['file://100%.md', project('100%.md')],
  [addressOfPath('50%20 off?/#1 图.png', 'image'), project('50%20 off?/#1 图.png', 'image')],
  ['file:///repo/src/app.py:12-20', project('repo/src/app.py')],
  ['file://a.ts:3:14', project('a.ts')],
  ['image://shots/a.png?x=1#y', project('shots/a.png', 'image')],
  ['file:///Users/x/a.png', rejected('absolute-file', 'file')],
  ['file:///repository/a.png', rejected('absolute-file', 'file')],
  ['file://C:\\x\\a.png', rejected('absolute-file', 'file')],
  ['file:docs/a.md', rejected('invalid-path', 'file')],
  ['file://%E0%A4%A', rejected('invalid-path', 'file')],
  ['video://?x', rejected('empty', 'video')],
  ['attachment://att_1', { kind: 'attachment', scheme: 'attachment', attachmentId: 'att_1', path: 'att_1' }],
  ['attachment://a/../b', rejected('invalid-path', 'attachment')],
  ['attachment:///repo/a', rejected('absolute-file', 'attachment')],
  [
    'task://t%201/artifacts/2/out.png',
    { kind: 'task', scheme: 'task', taskId: 't 1', index: 2, filename: 'out.png', path: 'out.png' },
  ],
  ['task://t1/artifacts/x/out.png', rejected('invalid-path', 'task')],
  ['task://t1/artifacts/2/a%2Fb.png', rejected('invalid-path', 'task')],
  ['task://t1/artifacts/2/a/b.png', rejected('invalid-path', 'task')],
  ['task://t1/artifacts/2/out.png?v=1', rejected('invalid-path', 'task')],
])('reads the address %s', (address, locator) => {
  expect(parseResourceLocator(address)).toEqual(locator);
});
