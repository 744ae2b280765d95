import type { SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import type { MethodTable } from '../server/method_table';
import { optionalText } from '../server/request_fields';
import { coreSkills, coreTools } from './core_capabilities';

export const capabilityMethods: MethodTable = {
  GetSpaceCapabilities(daemon, request) {
    const spaceId = daemon.spaces.require(optionalText(request, 'spaceId')).id;
    return {
      snapshot: {
        spaceId,
        connectedData: [],
        eventSubscriptions: [],
        skills: [...coreSkills],
        mcpServers: [],
        workflows: [],
        tools: [...coreTools],
        providerDrivers: daemon.extensions.providerDrivers(),
        renderers: daemon.extensions.renderers(),
      },
    } satisfies SpaceCapabilitiesAnswer;
  },
};
