/*
 * Tests the catalogue from its manifests to what the screens make of them: counts, search, sidebar
 * and selection. The first tests run on the packages that ship with the program, so their numbers
 * have to change along with those manifests. The later ones use small made-up bundles to pin down
 * which source wins when catalogue and installed list disagree.
 */
import { expect, it } from 'vitest';
import { BUILTIN_EXTENSION_CATALOGUE as builtin } from './builtin_catalogue';
import { capabilityCounts, readCapabilityList } from './declared_capabilities';
import { buildSidebarGroups, filterCatalogue, resolveSelection } from './extension_lists';
import { installedExtension as installed } from './testing/installed_extension';

const idsOf = (items: readonly { bundleId: string }[]) => items.map(({ bundleId }) => bundleId);

it('ships five packages that hold what their manifests declare', () => {
  const counts = builtin.map((bundle) => [
    bundle.source,
    Object.fromEntries(capabilityCounts(bundle).map(({ id, count }) => [id, count])),
  ]);
  // Kinds without entries are absent instead of 0. Claims of ownership do appear here, unlike in
  // the `declaredCount` of a summary.
  expect(counts).toEqual([
    ['@dravent.allinone@0.1.1', { provider_driver: 14, tool: 9 }],
    ['@dravent.feishu@0.1.0', { channel: 1, connector: 1, message_channel: 1 }],
    ['@dravent.zuli@0.0.1', { channel: 1, connector: 1, message_channel: 1 }],
    ['@tessarin.core@0.1.1', { genui: 2, ownership: 7, provider_driver: 2, renderer: 5, tool: 22 }],
    ['@tessarin.cutloom@0.0.1', { skill: 1, tool: 4 }],
  ]);
  // Manifests refer to their own tools by the whole id.
  const declared = new Set(
    builtin.flatMap((bundle) => [...JSON.stringify(bundle).matchAll(/"id":"([^"]+)"/g)].map(([, id]) => id)),
  );
  // Collects the values of all keys that end in `Tool`, at any depth, by searching the JSON text.
  const named = [...JSON.stringify(builtin).matchAll(/"\w+Tool":"([^"]+)"/g)].map(([, id]) => id);
  // Comparing with an empty list makes a failure print the ids that no manifest declares.
  expect(named.filter((id) => !declared.has(id))).toEqual([]);
});

it.each([
  ['', 5],
  ['多机器人', 1],
  ['@DRAVENT.feishu', 1],
  ['渲染器', 1],
  ['renderers', 1],
  ['no such thing', 0],
])('finds %j in the catalogue %i times', (query, count) => {
  // An empty query keeps all five, and the case of an id doesn't matter. Chinese and English words
  // both find their package, whatever the language of the manifest.
  expect(filterCatalogue(builtin, query)).toHaveLength(count);
});

it('reads the lists of a manifest from the first place that has one', () => {
  const capabilities = { skills: ['inner'] };
  // An empty list is still a list, so it hides the one in `capabilities`; the string in the next
  // case is not and gets passed over.
  expect(readCapabilityList({ skills: [], capabilities }, 'skills')).toEqual([]);
  expect(readCapabilityList({ skills: 'none', capabilities }, 'skills')).toEqual(['inner']);
  expect(readCapabilityList({ capabilities: [capabilities] }, 'skills')).toEqual([]);
  const counts = { tools: 3, skills: 0, genui: 'many' };
  // Only positive numbers count: the 0 and the text are left out.
  expect(capabilityCounts({ counts })).toEqual([{ id: 'tool', count: 3 }]);
  // The list of two tools wins over the 3 that `counts` tells.
  expect(capabilityCounts({ counts, tools: ['a', 'b'] })).toEqual([{ id: 'tool', count: 2 }]);
});

it('lists every installed package once, as the catalogue tells of it', () => {
  const bundles = [
    { bundleId: '@a.b', version: '2', installedVersion: '1', installed: true },
    { bundleId: '@a/b', version: '2', installed: true },
    { bundleId: '@c.d', version: '1', installed: false },
  ];
  const extensions = [
    installed('@c.d', '1'),
    installed('@tessarin/core', '0.1.1'),
    installed('@e.f', '1', false),
  ];
  const { external, builtin: own } = buildSidebarGroups({ bundles, installed: extensions });
  expect(external.map(({ coordinate }) => coordinate)).toEqual(['@a.b@1', '@c.d@1']);
  // No bundle describes this package, so its entry keeps the spelling of the installed list.
  expect(own.map(({ coordinate }) => coordinate)).toEqual(['@tessarin/core@0.1.1']);
});

it.each([
  [null, null],
  ['@a.b@9', ['@a.b', 'explore']],
  ['@C/d', ['@c.d', 'installed']],
  ['@dravent.feishu@0.1.0', ['@dravent.feishu', 'explore']],
  ['@nobody.knows', null],
])('resolves the selection %j', (name, expected) => {
  const lists = {
    bundles: [{ bundleId: '@a.b', version: '1' }],
    installed: [installed('@c.d', '1')],
  };
  const selection = resolveSelection(name, lists, builtin);
  // A null selection passes through as null, so that one assertion serves both outcomes.
  expect(selection && [...idsOf([selection.item]), selection.source]).toEqual(expected);
});
