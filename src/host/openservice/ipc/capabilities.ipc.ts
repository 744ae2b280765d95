/*
 * Asks the daemon what a space can do and normalizes its answer before returning it. The space's
 * id is checked first, so a request with a wrong type fails without needing a hub.
 */
import { capabilitiesBridge } from '../../../shared/api/bridge/capabilities.bridge';
import { isRecord } from '../../../shared/api/json_record';
import { UNNAMED_SPACE_ID } from '../../../shared/api/team_records';
import { normalizeCapabilities } from '../dto/normalized_answers.dto';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

export function registerCapabilitiesIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  gate.handle(capabilitiesBridge.getSpaceCapabilities, async (binding, input) => {
    const requested = isRecord(input) ? input.spaceId : undefined;
    if (requested !== undefined && requested !== null && typeof requested !== 'string')
      throw new Error('Invalid spaceId');
    const hub = await rpc.requireHub(binding);
    // A missing, null or blank id, such as '  ', falls back to the unnamed space, and ' a ' is
    // sent as 'a'.
    const request = { spaceId: requested?.trim() || UNNAMED_SPACE_ID };
    return normalizeCapabilities(await hub.invoke('GetSpaceCapabilitiesAsync', request));
  });
}
