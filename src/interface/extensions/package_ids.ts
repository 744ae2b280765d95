import { isRecord, textOf } from '../../shared/api/json_record';
import { isNonBlankText, trimmed } from '../../shared/api/json_value';
import { indexAfterScope } from '../../shared/package_ids';

const replaceAt = (text: string, position: number, character: string) =>
  position < 0 ? text : text.slice(0, position) + character + text.slice(position + 1);

export function slashPackageId(id: string): string {
  const text = id.trim();
  if (!text.startsWith('@') || text.includes('/')) return text;
  return replaceAt(text, indexAfterScope(text, '.'), '/');
}

export function dotPackageId(id: string): string {
  const text = slashPackageId(id);
  return replaceAt(text, indexAfterScope(text, '/'), '.');
}

/** A package is never the same as one of its versions. */
export function sameCoordinate(left: string, right: string): boolean {
  const one = left.trim().toLowerCase();
  const other = right.trim().toLowerCase();
  const hasVersion = (text: string) => text.startsWith('@') && indexAfterScope(text, '@') >= 0;
  if (one === other) return true;
  return hasVersion(one) === hasVersion(other) && one.replace('/', '.') === other.replace('/', '.');
}

/** The package, in its slash spelling, that a skill or tool belongs to; empty when the id names none. */
export function resourceOwnerPackage(resourceId: string): string {
  const text = resourceId.trim();
  if (!text.startsWith('@')) return '';
  const colon = indexAfterScope(text, ':');
  if (colon >= 0) return slashPackageId(text.slice(0, colon));
  const [scope, name] = text.split('/');
  return scope && name ? `${scope}/${name}` : '';
}

/** The whole id of what a package's manifest names; nothing for what belongs to another package. */
export function qualifyResourceId(packageId: string, reference: string): string | undefined {
  const slashed = slashPackageId(packageId);
  const name = reference.trim();
  if (slashed === '' || name === '') return undefined;
  const isWhole = [slashed, dotPackageId(packageId)].some(
    (owner) => name.startsWith(`${owner}/`) || name.startsWith(`${owner}:`),
  );
  if (isWhole) return name;
  return /^@|[/:]/.test(name) ? undefined : `${slashed}/${name}`;
}

const REFERENCE_MEMBERS = ['id', 'driverKey', 'driver', 'name', 'serverId', 'teamId'];
const LABEL_MEMBERS = ['name', 'title', 'driverKey', 'driver', 'id', 'serverId', 'teamId'];

/** The name by which others refer to an entry of a manifest. */
export function refOfEntry(entry: unknown): string {
  if (isRecord(entry)) return textOf(entry, ...REFERENCE_MEMBERS).trim();
  return trimmed(entry);
}

/** The name that an entry of a manifest has on screen. */
export function labelOfEntry(entry: unknown, fallback: string): string {
  if (isRecord(entry)) return textOf(entry, ...LABEL_MEMBERS) || fallback;
  return isNonBlankText(entry) ? entry : fallback;
}
