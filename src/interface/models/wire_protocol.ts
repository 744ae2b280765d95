import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { inferModelWireProtocol as inferFrom, type ProtocolModel } from '../../shared/wire_protocol';
import { providerDriverCatalog } from './driver_catalog';

/** The protocol in which the daemon has to speak to a model, as far as the window knows the drivers. */
export const inferModelWireProtocol = (
  model: ProtocolModel,
  providerProtocols: readonly string[] = [],
  drivers: readonly ProviderDriverSpec[] = providerDriverCatalog,
): string => inferFrom(model, providerProtocols, drivers);
