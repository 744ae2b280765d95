import { isRecord, type JsonRecord } from '../../shared/api/json_record';

/** What an extension can bring, in the order of display, and where its manifest may keep the list. */
const CAPABILITY_KINDS = [
  { id: 'skill', fields: ['skills', 'skillSpecs'] },
  { id: 'tool', fields: ['tools', 'toolSpecs'] },
  { id: 'renderer', fields: ['renderers', 'rendererSpecs'] },
  { id: 'provider_driver', fields: ['providerDrivers', 'provider_drivers'] },
  { id: 'connector', fields: ['connectors'] },
  { id: 'genui', fields: ['genui', 'genUi', 'gen_ui'] },
  { id: 'message_channel', fields: ['messageChannels', 'message_channels', 'messageChannelSpecs'] },
  { id: 'event_channel', fields: ['eventChannels', 'event_channels', 'eventChannelSpecs'] },
  { id: 'deliverable_template', fields: ['deliverableTemplates', 'deliverable_templates'] },
  { id: 'mcp_server', fields: ['mcpServers', 'mcp_servers'] },
  { id: 'asset_flow', fields: ['assetFlows', 'asset_flows'] },
  { id: 'connection', fields: ['connections'] },
  { id: 'provider', fields: ['providers'] },
  { id: 'model', fields: ['models'] },
  { id: 'theme', fields: ['themes'] },
  { id: 'service', fields: ['services'] },
  { id: 'channel', fields: ['channels'] },
  { id: 'event', fields: ['events'] },
  // What the package claims to govern, not what it provides.
  { id: 'ownership', fields: ['capabilityOwnership'] },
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

/** The first list among the record's members of these names, else among those of its `capabilities`. */
export function readCapabilityList(record: JsonRecord, fields: readonly string[]): readonly unknown[] {
  for (const place of [record, record.capabilities]) {
    if (!isRecord(place)) continue;
    const list = fields.map((field) => place[field]).find((value) => Array.isArray(value));
    if (list) return list;
  }
  return [];
}

interface DeclaredCapabilities {
  id: CapabilityKindId;
  entries: readonly unknown[];
}

/** What a manifest declares, without the kinds of which it has nothing. */
export const declaredCapabilities = (manifest: JsonRecord): DeclaredCapabilities[] =>
  CAPABILITY_KINDS.map(({ id, fields }) => ({ id, entries: readCapabilityList(manifest, fields) })).filter(
    ({ entries }) => entries.length > 0,
  );

interface CapabilityCount {
  id: CapabilityKindId;
  count: number;
}

export function capabilityCounts(manifest: JsonRecord): CapabilityCount[] {
  const listed: CapabilityCount[] = declaredCapabilities(manifest).map(({ id, entries }) => ({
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
