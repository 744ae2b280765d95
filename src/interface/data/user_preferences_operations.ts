import type { UserPreferences } from '../../shared/api/user_preferences';
import { requestOperation } from './bridge_operation';

/** An empty record when the host keeps none. */
export const getUserPreferences = requestOperation('getUserPreferences', (): UserPreferences => ({}));
/** Changes only the given members; answers whether they are stored. */
export const setUserPreferences = requestOperation('setUserPreferences', () => false);
