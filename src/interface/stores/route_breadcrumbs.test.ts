/*
 * Follows one store through a series of changes and reads its update count after them, so the
 * steps depend on their order.
 */
import { expect, it } from 'vitest';
import { createRouteBreadcrumbs } from './route_breadcrumbs';

it('publishes a breadcrumb only when it differs', () => {
  const breadcrumbs = createRouteBreadcrumbs();
  const open = () => {};
  breadcrumbs.setRouteBreadcrumb(' work ', [{ label: ' Goals ', onClick: open }, { label: ' ' }, {}]);
  const stored = breadcrumbs.getRouteBreadcrumb('work');
  expect(stored).toEqual({ segments: [{ label: 'Goals', onClick: open }] });

  breadcrumbs.setRouteBreadcrumb('work', { segments: [{ label: 'Goals', onClick: open }] });
  expect(breadcrumbs.getRouteBreadcrumb('work')).toBe(stored);
  expect(breadcrumbs.getUpdateCountForTests()).toBe(1);
  // The label is the same but the function is new, which counts as a change. The empty key and the
  // unknown route below add nothing, so the count goes from 1 to 2.
  breadcrumbs.setRouteBreadcrumb('work', [{ label: 'Goals', onClick: () => {} }]);
  breadcrumbs.setRouteBreadcrumb('', [{ label: 'Lost' }]);
  breadcrumbs.clearRouteBreadcrumb('agents');
  expect(breadcrumbs.getUpdateCountForTests()).toBe(2);
  breadcrumbs.clearRouteBreadcrumb('work');
  expect(breadcrumbs.getUpdateCountForTests()).toBe(3);
  expect(breadcrumbs.getRouteBreadcrumb('work')).toBe(breadcrumbs.getRouteBreadcrumb('agents'));
});
