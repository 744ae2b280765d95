/*
 * Runs the router together with the navigation history, the active route, unsaved work and the
 * shell's navigation, on a page made for tests. The router's route reaches the active route by
 * subscription, while changed parameters have to be noted by a call of their own. Tests change the
 * route through the router, the address or the history and then compare what these say. Each test
 * opens its own window, so no steps or unsaved work carry over.
 */
import { expect, it, vi } from 'vitest';
import { createUnsavedWork } from '../design/unsaved_work';
import { createShellNavigation } from '../shell/shell_navigation';
import { createHistoryPage } from '../shell/testing/history_page';
import { createActiveRoute } from './active_route';
import { createNavigationHistory } from './navigation_history';
import type { RouteParams } from './route_hash';
import { createRouter } from './router';

function openWindow(hash: string, options?: Parameters<typeof createHistoryPage>[1]) {
  const page = createHistoryPage(hash, options);
  const unsaved = createUnsavedWork();
  const history = createNavigationHistory(page);
  const router = createRouter({ history, address: page.location, unsaved });
  const activeRoute = createActiveRoute(page.location);
  // A nanostores subscriber is called at once with the present value; `setActiveRoute` ignores an
  // id that it already has.
  router.currentRouteId.subscribe(activeRoute.setActiveRoute);
  const navigation = createShellNavigation({ router, history, page, closePreview: () => {} });
  navigation.start();
  // Route, parameters and address are compared together, so that none of them can run ahead of the
  // others unnoticed.
  const shown = () => [router.currentRouteId.get(), router.currentParams.get(), page.location.hash];
  return { page, history, router, activeRoute, navigation, shown, unsaved };
}

// In the second case the parameters don't name the project, and the address is expected to keep
// `p1`.
it.each<[string, string, RouteParams, string]>([
  ['the same route and parameters', 'work', { projectId: 'p1', tab: 'a' }, '#work?projectId=p1&tab=a'],
  ['a project that is only left out', 'work', { tab: 'a' }, '#work?projectId=p1&tab=a'],
  ['another tab', 'work', { projectId: 'p1', tab: 'b' }, '#work?projectId=p1&tab=b'],
  ['another route', 'agents', {}, '#agents'],
])('navigates to %s', (_, routeId, params, hash) => {
  const { page, router } = openWindow('#work?projectId=p1&tab=a');
  router.navigate(routeId, params);
  expect(page.location.hash).toBe(hash);
  expect(router.currentRouteId.get()).toBe(routeId);
});

it('follows the history and returns from the settings to where they were opened', () => {
  const { page, history, router, navigation, shown } = openWindow('#work?teamId=t1');
  navigation.navigateToRoute('settings');
  // Set on the address directly, as a link would do it, which adds a step within the settings.
  page.location.hash = '#settings?tab=models';
  expect(history.navigationHistory.get()).toMatchObject({ canGoBack: true, canGoForward: false });
  // Leads from the models tab to the plain settings. Leaving therefore starts with one step of the
  // settings behind the window's place and has to reach `work` all the same.
  history.goBack();
  navigation.leaveFullWindow();
  expect(shown()).toEqual(['work', { teamId: 't1' }, '#work?teamId=t1']);
  router.navigate('agents');
  router.navigate('settings');
  router.back();
  expect(shown()).toEqual(['agents', {}, '#agents']);
});

it('has a way out of settings that the window was opened on', () => {
  const { router, navigation, shown } = openWindow('#settings');
  navigation.leaveFullWindow();
  expect(shown()).toEqual(['assistant', {}, '#assistant']);
  // A second window, because the first has already left its settings. The two ways out differ: the
  // shell's leads to `assistant`, the router's to `daemon`.
  const other = openWindow('#settings');
  other.router.back();
  expect(other.shown()).toEqual(['daemon', {}, '#daemon']);
  expect(router.currentRouteId.get()).toBe('assistant');
});

it('shows the route before at once where nothing tells how far the history reaches', () => {
  // Without the navigation API both ways count as open, so the history can't tell whether a step
  // back will lead anywhere.
  const { page, router } = openWindow('#agents', { hasNavigation: false });
  router.navigate('settings');
  vi.spyOn(page.history, 'back').mockReturnValue(); // The step takes effect later, or never.
  router.back();
  expect(router.currentRouteId.get()).toBe('agents');
});

it('remembers where the user last worked, with its parameters', () => {
  const { page, router, activeRoute } = openWindow('#browser');
  // A window opened on a screen visited in between has no work to return to yet and gets the
  // default.
  expect(activeRoute.lastWorkspaceHash()).toBe('#work');
  router.navigate('work');
  router.navigate('work', { teamId: 't1' });
  // The id is still `work`, for which `setActiveRoute` does nothing, so the new `teamId` gets in
  // only through this call.
  activeRoute.noteParameters();
  page.location.hash = '#browser';
  expect(activeRoute.lastWorkspaceHash()).toBe('#work?teamId=t1');
  router.navigate('chat');
  expect([activeRoute.isRouteActive('assistant'), activeRoute.isRouteActive('work')]).toEqual([true, false]);
});

it('keeps the route until the user lets unsaved work go, whoever changes it', async () => {
  const { page, history, router, unsaved, shown } = openWindow('#agents');
  router.navigate('triggers');
  const atTriggers = ['triggers', {}, '#triggers'];
  unsaved.report({ area: 'page', getName: () => 'New trigger', hasChanges: () => true });
  // This entry must not turn up in the names below: leaving `triggers` puts only the work of area
  // `page` at stake.
  unsaved.report({ area: 'work', getName: () => 'New member', hasChanges: () => true });

  // The last two move the address before anyone is asked. A refusal therefore has to bring the
  // address back as well, not just leave the route alone.
  const ways = {
    screen: () => router.navigate('work'),
    address: () => {
      page.location.hash = '#browser';
    },
    history: history.goBack,
  };
  for (const [way, go] of Object.entries(ways)) {
    go();
    // The name of the way is part of the compared values, so that a failure tells which one it
    // was.
    expect([way, unsaved.question.get()?.names, router.currentRouteId.get()]).toEqual([
      way,
      ['New trigger'],
      'triggers',
    ]);
    unsaved.question.get()?.answer(false);
    // Lets what waits for the answer as a microtask run before the check.
    await Promise.resolve();
    expect([way, shown()]).toEqual([way, atTriggers]);
  }
  ways.address();
  unsaved.question.get()?.answer(true);
  await Promise.resolve();
  expect(shown()).toEqual(['browser', {}, '#browser']);
});

it('asks about the work of a kept screen only when that shows something else, and leads there to keep it', async () => {
  const { router, unsaved, shown } = openWindow('#work?teamId=t1');
  // Read through a function, so that changing it later reaches the entry already reported.
  let isSaving = false;
  unsaved.report({
    area: 'work',
    getName: () => 'New member',
    hasChanges: () => true,
    isSaving: () => isSaving,
  });
  // Going away and coming back to the same team asks nothing, as the kept screen still shows `t1`.
  router.navigate('browser');
  router.navigate('work', { teamId: 't1' });
  expect([unsaved.question.get(), router.currentRouteId.get()]).toEqual([null, 'work']);
  router.navigate('browser');
  // The team `t2` would replace what the kept screen shows, so the question comes up now, while
  // the browser is still on show.
  router.navigate('work', { teamId: 't2' });
  expect([unsaved.question.get()?.names, router.currentRouteId.get()]).toEqual([['New member'], 'browser']);
  unsaved.question.get()?.answer(false);
  await Promise.resolve();
  // Refusing leads to the unsaved work itself, on `t1`, and not back to the browser.
  expect(shown()).toEqual(['work', { teamId: 't1' }, '#work?teamId=t1']);
  // While the work is being saved, the same change goes through at once, although `hasChanges`
  // still answers true.
  isSaving = true;
  router.navigate('work', { teamId: 't2' });
  expect(router.currentParams.get()).toEqual({ teamId: 't2' });
});
