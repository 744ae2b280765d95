/*
 * Builds the catalog that is saved for a provider from chosen model ids and workflow entries. An
 * id takes its data from the stored objects of that id, else from a preset, and then gets a
 * protocol and a category; workflow entries are converted apart and appended. The id and protocol
 * lists are drawn from the finished objects, so the three parts of the result agree.
 */
import type { ProviderModelObject } from '../../shared/api/provider_records';
import { findPresetModel } from './driver_catalog';
import { inferModelWireProtocol } from './wire_protocol';

const WORKFLOW_PROTOCOL = 'runninghub';

/** A model that is a workflow of an outside service. */
interface WorkflowEntry {
  modelId: string;
  displayName: string;
  workflowId: string;
  parameterMappings: readonly { param: string; nodeId: string; fieldName: string }[];
}

interface ModelObjectsInput {
  selectedIds: readonly string[];
  existingObjects: readonly ProviderModelObject[];
  providerProtocols: readonly string[];
  runningHub: readonly WorkflowEntry[];
}

/** The catalog of a provider, as it is saved. */
export interface ProviderCatalog {
  models: string[];
  protocols: string[];
  modelObjects: ProviderModelObject[];
}

/**
 * Uses || so that an empty protocol also falls back to the wire protocol.
 */
const protocolOf = ({ protocol, wireProtocol }: ProviderModelObject) => protocol || wireProtocol;

/** Models behind which an outside service runs a workflow. */
export const isWorkflow = (model: ProviderModelObject): boolean =>
  protocolOf(model) === WORKFLOW_PROTOCOL || Boolean(model.workflowId);

/**
 * Gives a list of one or none, so that flatMap drops an entry whose model id or workflow id is
 * blank. Mappings with a blank part are left out, but the entry stays.
 */
function toWorkflowObject(entry: WorkflowEntry): ProviderModelObject[] {
  const id = entry.modelId.trim();
  const workflowId = entry.workflowId.trim();
  if (id === '' || workflowId === '') return [];
  const mappings = entry.parameterMappings.map(({ param, nodeId, fieldName }) => ({
    param: param.trim(),
    nodeId: nodeId.trim(),
    fieldName: fieldName.trim(),
  }));
  return [
    {
      id,
      displayName: entry.displayName.trim() || id,
      protocol: WORKFLOW_PROTOCOL,
      wireProtocol: WORKFLOW_PROTOCOL,
      category: 'video',
      workflowId,
      parameterMappings: mappings.filter(({ param, nodeId, fieldName }) => param && nodeId && fieldName),
    },
  ];
}

/** A provider's catalog when exactly these models and workflows are chosen. */
export function buildProviderModelObjects(input: ModelObjectsInput): ProviderCatalog {
  const { selectedIds, existingObjects, providerProtocols, runningHub } = input;
  const chosen = selectedIds.flatMap((id): ProviderModelObject[] => {
    const known = existingObjects.filter((entry) => entry.id === id);
    const bases = known.length > 0 ? known : [findPresetModel(id, providerProtocols)];
    return bases.flatMap((base) => {
      // Workflows come from runningHub alone; a stored one kept here too would appear twice or
      // outlive its removal there.
      if (base && isWorkflow(base)) return [];
      // Entries of one model are told apart by their protocols, which then have to stay.
      const kept = known.length > 1 && base && protocolOf(base);
      // Two stored entries of one id, say under 'openai' and 'anthropic', keep those protocols; a
      // single entry has its protocol inferred anew.
      const protocol = kept || inferModelWireProtocol({ ...base, id }, providerProtocols);
      const category = protocol === 'pellmora' ? 'decision' : base?.category || 'text';
      return { ...base, id, protocol, category };
    });
  });
  const modelObjects = [...chosen, ...runningHub.flatMap(toWorkflowObject)];
  return {
    models: [...new Set(modelObjects.map(({ id }) => id))].sort(),
    protocols: [...new Set(modelObjects.flatMap(({ protocol }) => protocol || []))],
    modelObjects,
  };
}
