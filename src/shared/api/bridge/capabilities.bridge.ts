/*
 * Declares the one call that fetches the capabilities of a space; `spaceId` may be left out, but
 * the input object may not.
 */
import type { SpaceCapabilitiesAnswer } from '../capability_records';
import { byDaemon, relayedRequest } from './table_entry';

export const capabilitiesBridge = {
  getSpaceCapabilities: byDaemon(
    relayedRequest<{ spaceId?: string }, SpaceCapabilitiesAnswer>(
      'desktop:capabilities-get-snapshot',
      'reads',
    ),
  ),
};
