import { bridgeUnavailable, memberUnavailable, requestOperation } from './bridge_operation';

/** Of the model that a turn would use now. */
export const getActiveModelCapabilities = requestOperation('getActiveModelCapabilities', bridgeUnavailable);
export const getModelCapabilities = requestOperation('getModelCapabilities', bridgeUnavailable);
export const getCategoryModelCatalog = requestOperation('getCategoryModelCatalog', memberUnavailable);
