/*
 * English labels for the stages through which capability assets evolve, and for the badge on local
 * data.
 */
import type { pillars as reference } from '../zh_cn/pillars';

export const pillars: typeof reference = {
  chainAssets: 'Assets',
  chainEpisodic: 'Episodic memory',
  chainVault: 'Vault',
  chainPatterns: 'Patterns',
  evolutionChainTitle: 'How capability assets evolve',
  securitySovereigntyBadge: 'Data stays on this device',
};
