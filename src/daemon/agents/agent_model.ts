import type { Agent } from '../../shared/api/agent_records';
import type { JsonRecord } from '../../shared/api/json_record';

const GROUP_PREFIX = 'group:';

/** The agent's model in the form in which requests name one; an empty record means the default. */
export function modelTargetOf({ model = '' }: Agent): JsonRecord {
  if (model.startsWith(GROUP_PREFIX)) return { groupId: model.slice(GROUP_PREFIX.length) };
  const slash = model.indexOf('/');
  return slash < 0 ? {} : { providerInstanceId: model.slice(0, slash), modelId: model.slice(slash + 1) };
}
