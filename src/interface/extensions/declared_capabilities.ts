import { isRecord, type JsonRecord, recordOf } from '../../shared/api/json_record';

/** The kinds of capabilities in the order of display, each with the list of the manifest that tells them. */
const CAPABILITY_KINDS = [
  { id: 'skill', list: 'skills' },
  { id: 'tool', list: 'tools' },
  { id: 'renderer', list: 'renderers' },
  { id: 'provider_driver', list: 'providerDrivers' },
  { id: 'connector', list: 'connectors' },
  { id: 'genui', list: 'genui' },
  { id: 'message_channel', list: 'messageChannels' },
  { id: 'event_channel', list: 'eventChannels' },
  { id: 'deliverable_template', list: 'deliverableTemplates' },
  { id: 'mcp_server', list: 'mcpServers' },
  { id: 'asset_flow', list: 'assetFlows' },
  { id: 'connection', list: 'connections' },
  { id: 'provider', list: 'providers' },
  { id: 'model', list: 'models' },
  { id: 'theme', list: 'themes' },
  { id: 'service', list: 'services' },
  { id: 'channel', list: 'channels' },
  { id: 'event', list: 'events' },
  // Claims to govern something; they provide nothing.
  { id: 'ownership', list: 'capabilityOwnership' },
] as const;

export type CapabilityKindId = (typeof CAPABILITY_KINDS)[number]['id'];

/** The members of `counts`, in which a registry tells the length of lists that it leaves out. */
const COUNTED_KINDS = [
  { id: 'tool', member: 'tools' },
  { id: 'renderer', member: 'renderers' },
  { id: 'provider_driver', member: 'providerDrivers' },
  { id: 'connector', member: 'connectors' },
  { id: 'skill', member: 'skills' },
  { id: 'genui', member: 'genui' },
] as const;

/** The record's list of this name, else the one among its `capabilities`. */
export function readCapabilityList(record: JsonRecord, name: string): readonly unknown[] {
  const lists = [record[name], recordOf(record.capabilities)[name]];
  return lists.find((list) => Array.isArray(list)) ?? [];
}

interface DeclaredCapabilities {
  id: CapabilityKindId;
  entries: readonly unknown[];
}

/** The capabilities that a manifest declares, without the kinds of which it has none. */
export const declaredCapabilityGroups = (manifest: JsonRecord): DeclaredCapabilities[] =>
  CAPABILITY_KINDS.map(({ id, list }) => ({ id, entries: readCapabilityList(manifest, list) })).filter(
    ({ entries }) => entries.length > 0,
  );

interface CapabilityCount {
  id: CapabilityKindId;
  count: number;
}

export function capabilityCounts(manifest: JsonRecord): CapabilityCount[] {
  const listed: CapabilityCount[] = declaredCapabilityGroups(manifest).map(({ id, entries }) => ({
    id,
    count: entries.length,
  }));
  const { counts } = manifest;
  if (!isRecord(counts)) return listed;
  const told = COUNTED_KINDS.flatMap(({ id, member }) => {
    const count = counts[member];
    const isNew = listed.every((entry) => entry.id !== id);
    return isNew && typeof count === 'number' && count > 0 ? [{ id, count }] : [];
  });
  return [...listed, ...told];
}
