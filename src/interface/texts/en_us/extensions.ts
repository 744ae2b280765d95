/*
 * Joins five partial English catalogs into one flat object.
 */
import type { extensions as reference } from '../zh_cn/extensions';
import { assetFlows } from './extensions/asset_flows';
import { bundles } from './extensions/bundles';
import { mcpServers } from './extensions/mcp_servers';
import { packages } from './extensions/packages';
import { toolModules } from './extensions/tool_modules';

/**
 * Nothing is nested here, so where two parts share a key, the one spread later wins.
 */
export const extensions: typeof reference = {
  ...packages,
  ...bundles,
  ...toolModules,
  ...mcpServers,
  ...assetFlows,
};
