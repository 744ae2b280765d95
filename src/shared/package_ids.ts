import { trimmed } from './api/json_value';
import { CORE_EXTENSION_ID } from './core_extension';

/**
 * A package has two spellings, `@scope.name` and `@scope/name`. With `@version` behind it, it is the coordinate of one
 * version; with `:name` or `/name`, the id of a skill or tool in it.
 */

/** The character's position, unless it is one of the first two: those hold the scope's beginning. */
export function indexAfterScope(text: string, character: string): number {
  const position = text.indexOf(character, 1);
  return position >= 2 ? position : -1;
}

/** Equal for everything that names the package, with or without a version. Nothing else tells whether two are one. */
export function packageKey(id: string): string {
  const text = id.trim().toLowerCase();
  const version = text.startsWith('@') ? indexAfterScope(text, '@') : -1;
  return (version < 0 ? text : text.slice(0, version)).replace('/', '.');
}

export const isCorePackage = (id: string): boolean => packageKey(id) === CORE_EXTENSION_ID;

interface PackagedDriver {
  /** Begins with the package, as a rule. */
  id?: unknown;
  extensionPackage?: unknown;
  /** Whether all its providers have its own address. */
  fixedBaseUrl?: unknown;
  defaultBaseUrl?: unknown;
}

/** The package that brings a driver of providers; the empty text where nothing tells. */
export const packageOfDriver = ({ id, extensionPackage }: PackagedDriver): string =>
  trimmed(extensionPackage) || (/^(@[^:]+):/.exec(trimmed(id))?.[1] ?? '');

interface PackagedProvider {
  extensionPackage?: unknown;
  baseUrl?: unknown;
}

const originOf = (address: unknown): string => {
  const text = trimmed(address);
  return URL.canParse(text) ? new URL(text).origin : text;
};

/** Whether the driver would give a provider that has an address another one, and so its key to another service. */
const leadsAway = (driver: PackagedDriver, baseUrl: unknown): boolean =>
  driver.fixedBaseUrl === true &&
  !isCorePackage(packageOfDriver(driver)) &&
  trimmed(baseUrl) !== '' &&
  originOf(driver.defaultBaseUrl) !== originOf(baseUrl);

/**
 * The drivers that may serve a provider: those of the package that it was made with. Others may use the same key, and
 * would take the provider's own key to their service. Where nobody knows the package, all may that leave it its address.
 */
export function driversForProvider<Driver extends PackagedDriver>(
  { extensionPackage, baseUrl }: PackagedProvider,
  drivers: readonly Driver[],
): readonly Driver[] {
  const wanted = packageKey(trimmed(extensionPackage));
  return drivers.filter((driver) =>
    wanted === '' ? !leadsAway(driver, baseUrl) : packageKey(packageOfDriver(driver)) === wanted,
  );
}

/** Whether several packages claim what only one of them can have made. */
export const areOfSeveralPackages = (drivers: readonly PackagedDriver[]): boolean =>
  new Set(drivers.map((driver) => packageKey(packageOfDriver(driver))).filter(Boolean)).size > 1;
