/*
 * Tries the renderer catalog on small lists of declarations, with a catalog made anew in each test
 * that needs one, so that nothing carries over. The first list shows what is stored and how a
 * target resolves by id, entity type, scheme, file ending or MIME type. The second puts an
 * installed renderer last to show when it still wins. The keys of tabs need no catalog and are
 * compared as plain strings.
 */
import { expect, it } from 'vitest';
import type { RendererPlacement, RendererSpec } from '../../shared/api/capability_records';
import type { RendererTarget } from '../../shared/api/window_records';
import { createRendererCatalog, rendererTabKey } from './renderer_catalog';

/**
 * The second id equals the first once trimmed, so four of the five remain. The empty MIME prefix
 * must match nothing, or the first renderer would take "a.bin" before "any-text" does. The scheme
 * "c" would catch a Windows path if its drive were read as a scheme.
 */
const declared: RendererSpec[] = [
  {
    id: ' @tessarin.core:text ',
    placements: ['drawer-tab'],
    match: { extensions: ['TXT'], mimePrefixes: [''] },
  },
  { id: '@tessarin.core:text', title: 'Again' },
  { id: 'goals', match: { entityTypes: ['Goal '] }, placements: ['window'] },
  { id: 'exec', match: { schemes: ['exec', 'c'] }, placements: ['drawer-tab'] },
  { id: 'any-text', match: { mimePrefixes: ['text/'] }, placements: ['drawer-tab'] },
];

it('keeps the first renderer of an id, complete', () => {
  const catalog = createRendererCatalog();
  expect(catalog.setRendererCatalog(declared)).toHaveLength(4);
  expect(catalog.getRendererCatalog()[0]).toEqual({
    id: '@tessarin.core:text',
    pluginId: '@tessarin.core',
    placements: ['drawer-tab'],
    allowedTools: [],
    permissions: [],
    match: { schemes: [], extensions: ['TXT'], mimePrefixes: [''], entityTypes: [] },
  });
  expect(catalog.setRendererCatalog(null)).toEqual([]);
});

// An id that is asked for is final: "goals" is found although it has no place in a drawer tab, and
// "gone" gives nothing although "a.txt" would match the first renderer. In "docs/no #1.txt" the
// ending comes from the whole path, since cutting at the sign leaves "docs/no ".
it.each<[RendererTarget, RendererPlacement | undefined, string | undefined]>([
  [{ rendererId: 'goals', path: 'a.txt' }, 'drawer-tab', 'goals'],
  [{ rendererId: 'gone', path: 'a.txt' }, undefined, undefined],
  [{ entityType: 'goal', uri: 'exec://1' }, undefined, 'goals'],
  [{ entityType: 'goal', uri: 'exec://1' }, 'drawer-tab', 'exec'],
  [{ uri: 'C:\\\\notes\\\\a.txt' }, undefined, '@tessarin.core:text'],
  [{ path: 'docs/a.txt?x#y', mime: 'text/plain' }, undefined, '@tessarin.core:text'],
  [{ path: 'docs/no #1.txt' }, undefined, '@tessarin.core:text'],
  [{ path: '.txt' }, undefined, undefined],
  [{ path: 'a.txt.' }, undefined, undefined],
  [{ path: 'a.bin', mime: 'Text/Plain; charset=utf-8' }, undefined, 'any-text'],
  [{ path: 'a.txt' }, 'sidebar', undefined],
])('resolves %j at %s', (target, placement, id) => {
  const catalog = createRendererCatalog();
  catalog.setRendererCatalog(declared);
  expect(catalog.resolveRenderer(target, placement)?.id).toBe(id);
});

it.each<[RendererTarget, string]>([
  [{ path: 'a.csv', mime: 'text/csv' }, '@a.b:all'],
  [{ uri: 'attachment://1', path: 'a.html' }, '@a.b:all'],
  [{ path: 'a', mime: 'text/plain' }, '@a.b:all'],
  [{ path: 'a.js' }, '@tessarin.core:text'],
  [{ path: 'a.md' }, '@tessarin.core:text'],
  [{ path: 'a', mime: 'text/markdown' }, '@tessarin.core:text'],
  [{ uri: 'https://a.test/a.csv' }, '@tessarin.core:browser'],
  [{ path: 'localhost:3000/a.html' }, '@tessarin.core:browser'],
  [{ entityType: 'goal' }, '@tessarin.core:browser'],
])('asks what the user has installed first for files alone: %j', (target, id) => {
  const catalog = createRendererCatalog();
  const kinds = { schemes: ['https'], entityTypes: ['goal'], mimePrefixes: ['text/'] };
  catalog.setRendererCatalog([
    { id: '@tessarin.core:browser', match: { ...kinds, extensions: ['html'], mimePrefixes: [] } },
    { id: '@tessarin.core:text', match: { extensions: ['csv', 'js', 'md'], mimePrefixes: ['text/'] } },
    { id: '@a.b:all', match: { ...kinds, extensions: ['csv', 'html', 'md'] } },
  ]);
  expect(catalog.resolveRenderer(target)?.id).toBe(id);
});

it('gives the same thing the same tab', () => {
  // A key is made of kind, renderer, scope and the rest. The team goes before the project as
  // scope, and an empty scope still keeps its colon.
  const keys = [
    rendererTabKey({ entityType: 'Goal', entityId: ' 1 ', teamId: 't', projectId: 'p' }, { id: 'r' }),
    rendererTabKey({ uri: ' exec://1 ', rendererId: 'r' }),
    rendererTabKey({ path: 'a', spaceId: 's' }),
    rendererTabKey({ title: ' A ' }),
  ];
  expect(keys).toEqual(['entity:r:t:goal:1', 'uri:r::exec://1', 'path::s:a', 'renderer:::A']);
});
