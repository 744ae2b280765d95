import { type Agent, MODEL_GROUP_PREFIX } from '../../shared/api/agent_records';
import type { JsonRecord } from '../../shared/api/json_record';
import { type ChosenModel, chooseModel, type ModelServices, readTarget } from '../models/choose_model';
import { listModels } from '../models/model_catalog';
import type { ProviderStore } from '../providers/provider_store';
import type { SessionRecord } from '../sessions/session_records';
import type { AgentStore } from './agent_store';

/** The agent's model in the form in which requests name one; an empty record means the default. */
export function modelTargetOf(providers: ProviderStore, { model = '' }: Agent): JsonRecord {
  if (model.startsWith(MODEL_GROUP_PREFIX)) return { groupId: model.slice(MODEL_GROUP_PREFIX.length) };
  // A provider's name may hold a slash itself.
  const known = listModels(providers).find((each) => `${each.providerInstanceId}/${each.modelId}` === model);
  const slash = known?.providerInstanceId.length ?? model.indexOf('/');
  return slash < 0 ? {} : { providerInstanceId: model.slice(0, slash), modelId: model.slice(slash + 1) };
}

export interface SessionModelServices extends ModelServices {
  agents: AgentStore;
}

/** The model that a request names, else that of the session's agent, else the space's default. */
export function chooseSessionModel(
  services: SessionModelServices,
  { projectId }: SessionRecord,
  request: JsonRecord,
): ChosenModel {
  const { groupId, modelId } = readTarget(request);
  const isNamed = groupId !== null || modelId !== null;
  const target =
    isNamed || !services.agents.has(projectId)
      ? {}
      : modelTargetOf(services.providers, services.agents.require(projectId));
  return chooseModel(services, { ...request, ...target });
}
