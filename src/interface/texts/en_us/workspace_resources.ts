/*
 * English texts for a search without results, typed by the Chinese catalog.
 */
import type { workspaceResources as reference } from '../zh_cn/workspace_resources';

export const workspaceResources: typeof reference = {
  noMatchesTitle: 'No matches',
  noMatchesBody: 'Try another keyword or clear the search.',
  clearSearch: 'Clear search',
};
