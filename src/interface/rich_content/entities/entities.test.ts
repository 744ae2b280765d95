/*
 * Checks the way of an entity from written text to display: wiki links and addresses are parsed
 * into references, references get titles, and targets go to the preview host. Titles and the
 * preview opener are registered in modules, so the order of steps within a test matters.
 */
import { afterEach, expect, test } from 'vitest';
import { activeLocale } from '../../texts/active_locale';
import { parseEntityHref, parseWikiLinkRef } from './entity_ref';
import { describeEntityRef, registerEntityTitles } from './entity_titles';
import { openInPreviewHost, setPreviewOpener } from './preview_host';
import { entityRefPreviewTarget, toRendererTarget } from './preview_target';

// The titles expected below are in Chinese, so the locale is put back after each test.
afterEach(() => activeLocale.set('zh-CN'));

const file = 'notes/readme.md';

// Covers decoding (`agt%5Fx` becomes `agt_x`), kind words in capitals, and a scheme repeated after
// the colon. For `plan:p1#t2` the id is the task `t2`, while the address keeps the plan. A bare
// prefix such as `agt_`, an unknown word such as `https` and an empty id give null.
test.each([
  ['agent:agt%5Fx|Reviewer', { kind: 'agent', id: 'agt_x', label: 'Reviewer', href: 'agent://agt_x' }],
  ['task-42', { kind: 'execution-task', id: 'task-42', href: 'task://task-42' }],
  ['plan:p1#t2', { kind: 'task', id: 't2', href: 'plan://p1#t2' }],
  [`${file}|Readme`, { kind: 'file', id: file, path: file, label: 'Readme', href: `file://${file}` }],
  ['ATTACHMENT: attachment://a1', { kind: 'attachment', id: 'a1', path: 'a1', href: 'attachment://a1' }],
  ['agt_', null],
  ['agt_x y', null],
  ['https://a.com', null],
  ['agent:', null],
  ['some words', null],
])('reads the wiki link %j', (inner, reference) => {
  expect(parseWikiLinkRef(inner)).toEqual(reference);
});

// A fragment replaces the id only for a task; for a file it stays attached, as in `a.md#L3`.
// Further path parts after a task's id, or a query on a plan, match no form.
test.each([
  ['agent://agt_1/?x=1', 'agent agt_1'],
  ['plan://p1#t2', 'task t2'],
  ['plan://p1', 'task p1'],
  ['exec://e1?x=1', 'execution-task e1'],
  ['tessarin-ref://file/a.md#L3', 'file a.md#L3'],
  ['tessarin-ref://task/p1#t2', 'task t2'],
  ['task://t1/artifacts/0/a.png', null],
  ['plan://p1?x', null],
  ['file://a.md', null],
])('reads the address %j', (href, entity) => {
  const reference = parseEntityHref(href);
  // A null reference stays null here, which is what the last three rows expect.
  expect(reference && `${reference.kind} ${reference.id}`).toBe(entity);
});

test('names an entity by its label, a registered title or its kind', () => {
  const agent = { kind: 'agent', id: 'agt_7' } as const;
  // Asked before anything is registered, to see the fallback to the kind's name.
  expect(describeEntityRef(agent)).toEqual({ title: '项目组成员', subtitle: 'agt_7', iconKind: 'agent' });
  registerEntityTitles([
    { ...agent, title: ' 林 ', subtitle: '审阅', avatar: 'a.png' },
    { ...agent, title: ' ' },
  ]);
  // The first entry's title comes back trimmed, and the second, with a blank title, hasn't
  // replaced it.
  expect(describeEntityRef(agent)).toEqual({
    title: '林',
    subtitle: '审阅',
    avatar: 'a.png',
    iconKind: 'agent',
  });
  expect(describeEntityRef({ ...agent, label: '他' }).title).toBe('他');
  const execution = { kind: 'execution-task', id: 'exec_0123456789abcdef' } as const;
  // Without a title, a long id is shortened to its first ten and last four characters.
  expect(describeEntityRef(execution).title).toBe('执行任务 exec_01234…cdef');
});

test('asks the preview host for a file by its path and for an entity by a text', () => {
  const targets: unknown[] = [];
  // Has to run before an opener is set, as it expects the answer for a missing one.
  expect(openInPreviewHost({})).toBe(false);
  // `push` answers the new length, so the opener records the target and reports true.
  setPreviewOpener((target) => targets.push(target) > 0);
  for (const link of ['docs/a.ts', 'attachment:a1', 'agent:agt_9|Ann']) {
    const reference = parseWikiLinkRef(link);
    if (reference) openInPreviewHost(toRendererTarget(entityRefPreviewTarget(reference)), { spaceId: 's' });
  }
  // Files go by `path` and attachments by `uri`, while the agent, having no file, brings its own
  // markdown as `content`. The `spaceId` from the second argument ends up in each target.
  expect(targets).toEqual([
    { path: 'docs/a.ts', title: 'a.ts', spaceId: 's' },
    { uri: 'attachment://a1', title: 'a1', spaceId: 's' },
    { path: 'agt_9', title: 'Ann', content: '# Ann\n\nagt_9', mime: 'text/markdown', spaceId: 's' },
  ]);
});
