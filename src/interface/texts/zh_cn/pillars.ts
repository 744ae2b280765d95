/**
 * Chinese labels for the chain of assets, memory and patterns.
 */
export const pillars = {
  chainAssets: '资产 (Assets)',
  chainEpisodic: '情景记忆 (Episodic)',
  chainVault: '保险库 (Vault)',
  chainPatterns: '模式 (Patterns)',
  evolutionChainTitle: '能力资产演化链',
  securitySovereigntyBadge: '数据仅存于本机',
};
