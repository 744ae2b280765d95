import type { WithEveryMember } from '../../shared/api/every_member';
import type {
  TeamConnector,
  TeamConnectorInput,
  TeamSchedule,
  TeamScheduleInput,
} from '../../shared/api/team_records';

/*
 * Jobs and connectors are stored whole, so whoever changes one thing sends back the rest: what the daemon fills in stays
 * out.
 */

export function scheduleInput(
  teamId: string,
  schedule: Partial<TeamSchedule>,
): WithEveryMember<TeamScheduleInput> {
  const { id, name = '', scheduleExpr = '', timezone = '', promptTemplate = '', enabled } = schedule;
  return { teamId, id, name, scheduleExpr, timezone, promptTemplate, enabled: enabled !== false };
}

export function connectorInput(
  teamId: string,
  connector: Partial<TeamConnector>,
): WithEveryMember<TeamConnectorInput> {
  const { id, name = '', pluginId = '', identityId = null, capabilities = [] } = connector;
  const { scopeConfig = {}, enabled, ingressEnabled } = connector;
  return {
    teamId,
    id,
    name,
    pluginId,
    identityId,
    capabilities,
    scopeConfig,
    enabled: enabled !== false,
    ingressEnabled: ingressEnabled === true,
  };
}
