import type { SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import { optionalText } from '../common/request_fields';
import type { ExtensionStore } from '../extensions/extension_store';
import { coreSkills, coreTools } from '../scripts/core_capabilities';
import type { SpaceStore } from '../spaces/space_store';
import type { MethodTable } from '../wire/method_table';

interface Parts {
  extensions: ExtensionStore;
  spaces: SpaceStore;
}

export const capabilityMethods: MethodTable<Parts> = {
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
