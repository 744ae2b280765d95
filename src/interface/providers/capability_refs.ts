/*
 * Brings the names of skills to one spelling, finds the package an item belongs to, and sorts
 * items into memory or squads by category or by the start of an id or key. The functions are pure,
 * and a name that fits no pattern gives a plain fallback, not an error.
 */
import type { CapabilityItem } from './capability_item';

type Named = Partial<Pick<CapabilityItem, 'id' | 'key' | 'category' | 'extensionPackage'>>;

/**
 * Word breaks are marked before lower-casing, which would erase them: "fooBar-Baz" becomes
 * "foo_Bar_Baz" and then "foo_bar_baz".
 */
const snakeCase = (name: string): string =>
  name
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .replace(/[-\s]+/g, '_')
    .toLowerCase();

/** "@scope.package:name_in_snake_case", whatever form a skill is named in. */
export function normalizeCapabilityRef(reference: string, extensionPackage = ''): string {
  const trimmed = reference.trim();
  const [, scope, name] = /^(@[^:/]+):(.+)$/.exec(trimmed) ?? [];
  if (scope && name) return `${scope.toLowerCase()}:${snakeCase(name)}`;
  const [, owner, bundle, entry] = /^(@[^/]+)\/([^/]+)\/(.+)$/.exec(trimmed) ?? [];
  if (owner && bundle && entry) return `${owner}.${bundle}`.toLowerCase().concat(':', snakeCase(entry));
  const source = extensionPackage.trim().replace(/^@/, '').replaceAll('/', '.').toLowerCase();
  // A bare name without a package stays without the "@" part.
  return trimmed && source ? `@${source}:${snakeCase(trimmed)}` : snakeCase(trimmed);
}

/** "@scope/package" of what an extension brings; empty when it names none. */
export function capabilityPackageOf({ id = '', key = '', extensionPackage }: Named): string {
  if (extensionPackage) return extensionPackage;
  const names = [id, key];
  const dotted = names.map((name) => /^(@[\w.-]+):[a-z0-9][\w.-]*$/i.exec(name)?.[1]).find(Boolean);
  if (dotted) return dotted.replace(/^(@[^.]+)\./, '$1/');
  return names.map((name) => /^(@[\w-]+\/[\w-]+)\/[a-z0-9][\w.-]*$/i.exec(name)?.[1]).find(Boolean) ?? '';
}

/** Whether it belongs to the space's memory, which has a page of its own. */
export const isMemoryCapability = (item: Named | null | undefined): boolean =>
  item?.category === 'memories' ||
  /^(?:app-0[245]|system_data_dir)$|^(?:sem|adr|epi|pro|pat)-|^trig_/.test(item?.id ?? '');

export const isSquadCapability = ({ category, id = '', key = '' }: Named): boolean =>
  category === 'squads' || /^(?:sqd|connect-squad)-/.test(id) || /^squads?\./.test(key);
