import type { SpaceCapabilitiesAnswer } from '../capability_records';
import { relayedRequest } from './table_entry';

export const capabilitiesBridge = {
  getSpaceCapabilities: relayedRequest<{ spaceId?: string }, SpaceCapabilitiesAnswer>(
    'desktop:capabilities-get-snapshot',
  ),
};
