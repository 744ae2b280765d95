/*
 * Checks how requests for entities and previews reach the side panels. The first table tests
 * `previewTarget` alone. The other tests go through `raise`, which installs the listeners on an
 * event target of their own, dispatches one request and reports which panels were called and
 * whether the event was taken.
 */
import { expect, it, vi } from 'vitest';
import { OPEN_ENTITY_EVENT, OPEN_PREVIEW_EVENT } from '../navigation/open_requests';
import { installSidePanelRequests, previewTarget } from './side_panel_requests';

const context = { routeId: 'assistant', spaceId: 's1', activeProjectId: 'p1' };

// The rows show in turn that a path is trimmed, that a blank path gives way to the `uri` while an
// empty text stays as content, that a team's id comes before the active project 'p1', and that a
// drive letter such as 'C:' is not taken for a scheme.
it.each([
  [
    { path: ' a/b.md ', language: 'markdown' },
    { path: 'a/b.md', mime: 'text/markdown', projectId: 'p1' },
  ],
  [
    { path: ' ', uri: 'task://x', text: '', mimeType: 'text/x' },
    { uri: 'task://x', content: '', mime: 'text/x', projectId: 'p1' },
  ],
  [
    { url: 'https://x.test', teamId: 't1', title: 'X' },
    { uri: 'https://x.test', title: 'X', projectId: 't1', teamId: 't1' },
  ],
  [
    { path: 'C:\\a.txt', projectId: 'p2', spaceId: 's2' },
    { path: 'C:\\a.txt', projectId: 'p2', spaceId: 's2' },
  ],
])('makes a target of %j', (request, target) => {
  // A row's own `spaceId` replaces 's1', as 's2' does in the last one.
  expect(previewTarget(request, context)).toEqual({ spaceId: 's1', ...target });
});

/** Raises a request and answers what the panels were asked, and whether the event was taken. */
async function raise(
  name: string,
  detail: object,
  { routeId = 'assistant', takesTab = false, gone = false } = {},
) {
  const events = new EventTarget();
  const panels = {
    openTab: vi.fn(() => takesTab),
    openTask: vi.fn(),
    openPreview: vi.fn(),
    sayGone: vi.fn(),
  };
  installSidePanelRequests({
    panels,
    events,
    getContext: () => ({ ...context, routeId }),
    getEntityTitle: (kind) => `a ${kind}`,
    isGone: async () => gone,
    sayGone: panels.sayGone,
  });
  // `dispatchEvent` answers false once a listener has prevented the default, which works only on a
  // cancelable event.
  const isFree = events.dispatchEvent(new CustomEvent(name, { detail, cancelable: true }));
  // The panels are asked after `isGone` has been awaited; a timer fires only when such promise
  // steps are through.
  await new Promise((resolve) => setTimeout(resolve));
  // Grouped by panel in the order of `panels`, not by time. Calls of the same panel keep their
  // order.
  const calls = Object.entries(panels).flatMap(([panel, { mock }]) =>
    mock.calls.map((call) => [panel, ...call]),
  );
  return { isTaken: !isFree, calls };
}

it('opens tasks and entities, but leaves the work screen its own', async () => {
  expect((await raise(OPEN_ENTITY_EVENT, { kind: 'execution-task', id: 'e1' })).calls).toEqual([
    ['openTask', 'e1'],
  ]);
  // The blank title counts as none, so 'a agent' from `getEntityTitle` is expected below.
  const agent = { kind: 'agent', id: 'a1', title: ' ' };
  expect(await raise(OPEN_ENTITY_EVENT, agent, { routeId: 'work' })).toEqual({ isTaken: false, calls: [] });
  const uri = 'tessarin-ref://agent/a1';
  const common = { title: 'a agent', spaceId: 's1' };
  const content = '# a agent\n\n在“智能体”中可以查看。\n\na1';
  expect(await raise(OPEN_ENTITY_EVENT, agent)).toEqual({
    isTaken: true,
    calls: [
      ['openTab', { ...common, uri, content, mime: 'text/markdown' }],
      ['openPreview', { ...common, path: uri, text: content, language: 'markdown' }],
    ],
  });
});

// The work screen shows agents itself, but the notice has to appear there as well.
it.each(['assistant', 'work'])('says on the screen %s that an agent is gone', async (routeId) => {
  const { calls } = await raise(OPEN_ENTITY_EVENT, { kind: 'agent', id: 'a1' }, { routeId, gone: true });
  expect(calls).toEqual([['sayGone', '找不到这个智能体，它可能已被删除。']]);
});

// The tab is accepted, so the list must hold this one call and no `openPreview`.
it.each(['team', 'flow'])('shows a project group that is asked for as a %s', async (kind) => {
  const { calls } = await raise(OPEN_ENTITY_EVENT, { kind, id: 't1', title: 'Shop' }, { takesTab: true });
  expect(calls).toMatchObject([['openTab', { title: 'Shop', uri: `tessarin-ref://${kind}/t1` }]]);
});

// Every tab is refused here, so all three steps are taken. The empty text is enough for the
// second, and the last gets the request as it came, not the target.
it('tries a preview without its own renderer as a text, and then in the task panel', async () => {
  const request = { path: 'a.xyz', text: '' };
  const target = { path: 'a.xyz', content: '', projectId: 'p1', spaceId: 's1' };
  expect(await raise(OPEN_PREVIEW_EVENT, request)).toEqual({
    isTaken: true,
    calls: [
      ['openTab', target],
      ['openTab', { ...target, rendererId: '@tessarin.core:text' }],
      ['openPreview', request],
    ],
  });
  expect((await raise(OPEN_PREVIEW_EVENT, request, { takesTab: true })).calls).toHaveLength(1);
});
