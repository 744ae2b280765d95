/*
 * Pins down how links are sorted by their address, and where links in an HTML document lead from
 * its folder. Each table row is a test of its own, with the inputs first and the expected target
 * last. Both tables call the functions directly, without drawing a link.
 */
import { expect, test } from 'vitest';
import { describeLinkTarget, linkedPreviewTarget } from './link_target';

const long = 'https://www.example.com/docs/quarterly-report.pdf';

test.each([
  [
    long,
    '',
    long,
    { kind: 'web', label: 'example.com/docs/quarterl…', host: 'example.com', hasOwnText: false },
  ],
  ['https://a.com/', 'T', 'words', { kind: 'web', label: 'T', host: 'a.com', hasOwnText: true }],
  [
    'http://localhost:5173/app',
    '',
    '',
    { kind: 'web', label: 'localhost:5173/app', host: 'localhost:5173', hasOwnText: false },
  ],
  ['https://a.com', '', '', { kind: 'web', label: 'a.com', host: 'a.com', hasOwnText: false }],
  ['goal://team1/g%202?x', '', '', { kind: 'goal', label: 'g 2', goalId: 'g 2', scopeId: 'team1' }],
  ['goal://', '', '', { kind: 'resource', href: 'goal://' }],
  ['./img/x.png', '', '', { kind: 'image', href: 'file://img/x.png' }],
  ['img/x.png', '', 'Plan', { kind: 'resource', href: 'file://img/x.png' }],
  ['docs/plan.md', '', 'Plan', { kind: 'resource', href: 'file://docs/plan.md' }],
  [
    '/home/me/project/main.ts:12',
    '',
    'main.ts',
    { kind: 'resource', href: 'file:///home/me/project/main.ts:12' },
  ],
  ['mailto:a@b.c', '', '', { kind: 'mail' }],
  ['#part-2', '', 'x', { kind: 'anchor' }],
  ['tessarin-skill://@a.b%3Ax', '', 'x', { kind: 'skill', skillId: '@a.b:x' }],
  ['agent://a1', '', '', { kind: 'entity', ref: { kind: 'agent', id: 'a1', href: 'agent://a1' } }],
  ['', '', 'filtered', { kind: 'text' }],
])('a link to %j (%j, %j)', (href, title, text, target) => {
  expect(describeLinkTarget({ href, title, text })).toEqual(target);
});

test.each([
  ['img/c.md', 'docs', { path: 'docs/img/c.md' }],
  ['../a%20b.md#part', 'docs', { path: 'a b.md' }],
  ['/img/c.md', 'docs', { path: 'img/c.md' }],
  ['file://img/c.md', 'docs', { path: 'img/c.md' }],
  ['./a.md', undefined, { path: 'a.md' }],
  ['https://a.com/a.md', 'docs', { uri: 'https://a.com/a.md' }],
])('an HTML link to %s in the folder %s', (href, baseDir, target) => {
  expect(linkedPreviewTarget(href, { projectId: 'p', baseDir })).toEqual({ ...target, projectId: 'p' });
});
