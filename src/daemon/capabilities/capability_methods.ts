/*
 * Answers what a space can do as one snapshot, gathered anew at each call from the extension
 * store, the skill list and the fixed core tools. The other kinds are always empty lists.
 */
import type { SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import { optionalText } from '../common/request_fields';
import type { ExtensionStore } from '../extensions/extension_store';
import { listSkills } from '../extensions/skill_calls';
import type { ProviderStore } from '../providers/provider_store';
import { coreTools } from '../scripts/core_capabilities';
import type { SpaceStore } from '../spaces/space_store';
import type { MethodTable } from '../wire/method_table';

/**
 * `listSkills` gets the whole object, so the stores that it needs must be named here too.
 */
interface Parts {
  extensions: ExtensionStore;
  providers: ProviderStore;
  spaces: SpaceStore;
}

export const capabilityMethods: MethodTable<Parts> = {
  GetSpaceCapabilities(daemon, request) {
    // The snapshot carries the id of the space that was found, not the text of the request.
    const spaceId = daemon.spaces.require(optionalText(request, 'spaceId')).id;
    return {
      snapshot: {
        spaceId,
        connectedData: [],
        eventSubscriptions: [],
        skills: listSkills(daemon),
        mcpServers: [],
        workflows: [],
        tools: [...coreTools],
        providerDrivers: daemon.extensions.providerDrivers(),
        renderers: daemon.extensions.renderers(),
      },
    } satisfies SpaceCapabilitiesAnswer;
  },
};
