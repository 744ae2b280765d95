/*
 * English texts for the list of MCP servers: their run state, their tools and the state of the
 * configuration file. A missing file and an invalid one have separate titles, and the missing one
 * names its path. Names in double braces are placeholders, so a translation must keep their
 * spelling.
 */
import type { mcpServers as reference } from '../../zh_cn/extensions/mcp_servers';

export const mcpServers: typeof reference = {
  mcpTools: 'Tools',
  mcpConnected: 'Connected',
  mcpDisconnected: 'Disconnected',
  mcpStart: 'Start',
  mcpStop: 'Stop',
  mcpRunning: 'Running',
  mcpStopped: 'Stopped',
  mcpStarting: 'Starting…',
  mcpStopping: 'Stopping…',
  mcpToolsCount: '{{count}} tools',
  mcpToolsList: 'Tools',
  mcpPid: 'PID: {{pid}}',
  mcpEmptyTitle: 'No MCP servers yet',
  mcpEmptyDesc: 'Add MCP servers to the configuration file to see them here.',
  mcpLoadFailed: 'Couldn’t load the MCP servers. Try again.',
  mcpConfigMissingTitle: 'No MCP configuration file',
  mcpConfigMissingDesc:
    '{{path}} doesn’t exist yet. Add an MCP server or create the file, and its servers appear here.',
  mcpConfigInvalidTitle: 'The MCP configuration file is invalid',
  loadingMcp: 'Loading MCP servers…',
  hasEnvBadge: 'Has environment variables',
  hasHeadersBadge: 'Has request headers',
  redactedBadge: '{{count}} values hidden',
};
