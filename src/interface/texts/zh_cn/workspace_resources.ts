/**
 * Chinese texts for a search without results.
 */
export const workspaceResources = {
  noMatchesTitle: '没有匹配结果',
  noMatchesBody: '换个关键词，或清除当前搜索条件。',
  clearSearch: '清除搜索',
};
