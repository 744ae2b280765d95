import { trimmed } from './api/json_value';
import { CORE_EXTENSION_ID } from './core_extension';

/**
 * A package has two spellings, `@scope.name` and `@scope/name`. With `@version` behind it, it is the coordinate of one
 * version; with `:name` or `/name`, the id of a skill or tool in it.
 */

/** Where the character stands, unless it is one of the first two: those hold the scope's beginning. */
export function findAfterScope(text: string, character: string): number {
  const position = text.indexOf(character, 1);
  return position >= 2 ? position : -1;
}

/** Equal for everything that names the package, with or without a version. Nothing else tells whether two are one. */
export function packageKey(id: string): string {
  const text = id.trim().toLowerCase();
  const version = text.startsWith('@') ? findAfterScope(text, '@') : -1;
  return (version < 0 ? text : text.slice(0, version)).replace('/', '.');
}

export const isCorePackage = (id: string): boolean => packageKey(id) === CORE_EXTENSION_ID;

interface PackagedDriver {
  /** Begins with the package, as a rule. */
  id?: unknown;
  extensionPackage?: unknown;
}

/** The package that brings a driver of providers; the empty text where nothing tells. */
export const packageOfDriver = ({ id, extensionPackage }: PackagedDriver): string =>
  trimmed(extensionPackage) || (/^(@[^:]+):/.exec(trimmed(id))?.[1] ?? '');

/**
 * The drivers that may serve a provider: those of the package that it was made with. Others may use the same key, and
 * would take the provider's own key to their service. All may where nobody knows the package.
 */
export function driversOfPackage<Driver extends PackagedDriver>(
  extensionPackage: unknown,
  drivers: readonly Driver[],
): readonly Driver[] {
  const wanted = packageKey(trimmed(extensionPackage));
  return wanted === '' ? drivers : drivers.filter((driver) => packageKey(packageOfDriver(driver)) === wanted);
}

/** Whether several packages claim what only one of them can have made. */
export const areOfSeveralPackages = (drivers: readonly PackagedDriver[]): boolean =>
  new Set(drivers.map((driver) => packageKey(packageOfDriver(driver))).filter(Boolean)).size > 1;
