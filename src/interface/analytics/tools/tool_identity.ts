import { CORE_SCOPE } from '../../messages/known_tools/tool_name_catalog';
import { inLocale } from '../../texts/bilingual_text';
import {
  LEGACY_CORE_NAMES,
  LEGACY_TOOL_LABELS,
  OWN_FAMILY,
  TOOL_ID_ALIASES,
  TOOL_LABELS,
} from './tool_id_tables';

/** `@scope.package:tool`, also with slashes. */
const SCOPED_ID = /^@([^/.:]+)[./]([^/.:]+)[:/](.+)$/s;

const afterColon = (id: string): string => id.slice(id.indexOf(':') + 1);

/** The name in the form `@scope.package:tool`; a bare name stays as it is. */
export function canonicalizeToolId(name: string): string {
  const id = name.trim().replace(SCOPED_ID, '@$1.$2:$3');
  const current = id.startsWith(CORE_SCOPE) && LEGACY_CORE_NAMES.get(id.slice(CORE_SCOPE.length));
  return current ? CORE_SCOPE + current : id;
}

/** The one id by which the screen knows a tool, whatever name a call gave it. */
export function resolveCanonicalToolId(name: string): string {
  const id = canonicalizeToolId(name);
  const known = TOOL_ID_ALIASES.get(name.trim()) ?? TOOL_ID_ALIASES.get(id);
  if (known !== undefined || !id.includes(':')) return known ?? id;
  const short = afterColon(id);
  if (!id.startsWith(CORE_SCOPE) && OWN_FAMILY.test(short)) return id;
  return TOOL_ID_ALIASES.get(short) ?? id;
}

interface ToolIdentity {
  canonical: string;
  shortName: string;
  /** Empty when the id names no package. */
  namespace: string;
  label: string;
}

const namespaces: ReadonlyMap<string, string> = new Map([
  ['@dravent.feishu', 'feishu'],
  ['@tessarin.feishu', 'feishu'],
  ['@dravent.zuli', 'zuli'],
  ['@brq.zuli', 'zuli'],
]);

/** A tool's names on the screen, in the current language. */
export function describeTool(name: string): ToolIdentity {
  const canonical = resolveCanonicalToolId(name) || '—';
  const packageId = canonical.includes(':') ? canonical.slice(0, canonical.indexOf(':')) : '';
  const shortName = afterColon(canonical) || canonical;
  const legacyId = canonicalizeToolId(name);
  const label =
    LEGACY_TOOL_LABELS.get(name.trim()) ??
    LEGACY_TOOL_LABELS.get(legacyId) ??
    LEGACY_TOOL_LABELS.get(legacyId.slice(legacyId.lastIndexOf(':') + 1)) ??
    TOOL_LABELS.get(canonical) ??
    TOOL_LABELS.get(shortName);
  return {
    canonical,
    shortName,
    namespace: namespaces.get(packageId) ?? packageId.replace(/^@(?:tessarin\.)?/, ''),
    label: label ? inLocale(label) : shortName,
  };
}
