import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import type { ExtensionBundle } from '../../shared/api/extension_records';
import { isRecord, type JsonRecord } from '../../shared/api/json_record';
import { type CapabilityKindId, declaredCapabilityGroups } from './declared_capabilities';
import {
  dotPackageId,
  labelOfEntry,
  qualifyResourceId,
  refOfEntry,
  resourceOwnerPackage,
  slashPackageId,
} from './package_ids';

/** A skill or tool of an extension that a space really offers to its agents. */
export interface ExtensionRuntimeMount {
  id: string;
  kind: 'skill' | 'tool';
  name: string;
  description: string;
  /** Skills only: the folder of skills that it lies in. */
  targetRoot?: string;
  /** Tools only, as formatted JSON. */
  parametersSchema?: string;
}

export interface ExtensionCapabilityEntry {
  id: string;
  name: string;
  description: string;
  mountedNow: boolean;
  parametersSchema?: string;
  targetRoot?: string;
  /** As the manifest declares it; absent for what only the space knows. */
  manifestEntry?: unknown;
}

export interface ExtensionCapabilityGroup {
  id: CapabilityKindId;
  entries: ExtensionCapabilityEntry[];
}

export interface ExtensionCapabilitySummary {
  declared: ExtensionCapabilityGroup[];
  /** The capabilities that the space has mounted beyond the declaration. */
  runtimeOnly: ExtensionCapabilityGroup[];
  /** Without the claims of ownership, which provide nothing. */
  declaredCount: number;
  mountedCount: number;
  /** Declared and mounted together, each once. */
  uniqueCount: number;
}

export const formatJson = (value: unknown): string => JSON.stringify(value, null, 2) ?? '';

const descriptionOf = ({ description }: JsonRecord) => (typeof description === 'string' ? description : '');

/** The skills and tools of one package in a space, each once. */
export function collectRuntimeMounts(
  snapshot: CapabilitySnapshot | null | undefined,
  bundleId: string,
): ExtensionRuntimeMount[] {
  const owner = slashPackageId(bundleId);
  if (!snapshot || owner === '') return [];
  const mounts = new Map<string, ExtensionRuntimeMount>();
  const add = (mount: ExtensionRuntimeMount) => {
    if (resourceOwnerPackage(mount.id) === owner && !mounts.has(mount.id)) mounts.set(mount.id, mount);
  };
  for (const { id: skillId = '', name, description = '', extensionId, targetRoot } of snapshot.skills ?? []) {
    if (extensionId && slashPackageId(extensionId) !== owner) continue;
    const id = skillId.trim();
    add({ id, kind: 'skill', name: name || id, description, ...(targetRoot && { targetRoot }) });
  }
  for (const { name = '', description = '', parametersSchema } of snapshot.tools ?? []) {
    const id = name.trim();
    add({
      id,
      kind: 'tool',
      name: id,
      description,
      ...(isRecord(parametersSchema) && { parametersSchema: formatJson(parametersSchema) }),
    });
  }
  return [...mounts.values()];
}

/** Mounts by every spelling of their ids: manifests and spaces don't agree on one. */
function indexMounts(mounts: readonly ExtensionRuntimeMount[], bundleId: string) {
  const index = new Map(mounts.map((mount) => [mount.id, mount]));
  for (const mount of bundleId === '' ? [] : mounts) {
    const name = mount.id.split(/[/:]/).at(-1);
    if (!name) continue;
    index.set(`${slashPackageId(bundleId)}/${name}`, mount);
    index.set(`${dotPackageId(bundleId)}:${name}`, mount);
  }
  return index;
}

/** The capabilities that an extension declares, held against those that a space has mounted of it. */
export function summarizeExtensionCapabilities(
  bundle: ExtensionBundle,
  mounts: readonly ExtensionRuntimeMount[] = [],
): ExtensionCapabilitySummary {
  const bundleId = bundle.bundleId.trim();
  const mountsById = indexMounts(mounts, bundleId);
  const declaredMounts = new Set<ExtensionRuntimeMount>();

  const declared = declaredCapabilityGroups(bundle).map(({ id: kind, entries }): ExtensionCapabilityGroup => {
    const isMountable = kind === 'skill' || kind === 'tool';
    return {
      id: kind,
      entries: entries.map((entry) => {
        const reference = refOfEntry(entry);
        const wholeId = isMountable ? qualifyResourceId(bundleId, reference) : undefined;
        const mount = wholeId === undefined ? undefined : mountsById.get(wholeId);
        if (mount) declaredMounts.add(mount);
        const id = wholeId ?? reference;
        return {
          id,
          name: labelOfEntry(entry, id),
          description: isRecord(entry) ? descriptionOf(entry) : '',
          mountedNow: mount !== undefined,
          parametersSchema: mount?.parametersSchema,
          targetRoot: mount?.targetRoot,
          manifestEntry: entry,
        };
      }),
    };
  });

  const undeclared = mounts.filter((mount) => !declaredMounts.has(mount));
  const runtimeOnly = (['skill', 'tool'] as const).flatMap((kind): ExtensionCapabilityGroup[] => {
    const entries = undeclared.flatMap((mount) =>
      mount.kind === kind ? [{ ...mount, mountedNow: true }] : [],
    );
    return entries.length > 0 ? [{ id: kind, entries }] : [];
  });
  const declaredCount = declared.reduce(
    (sum, { id, entries }) => (id === 'ownership' ? sum : sum + entries.length),
    0,
  );
  return {
    declared,
    runtimeOnly,
    declaredCount,
    mountedCount: mounts.length,
    uniqueCount: declaredCount + undeclared.length,
  };
}
