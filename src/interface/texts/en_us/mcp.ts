/*
 * English labels for the technical details of an MCP server.
 */
import type { mcp as reference } from '../zh_cn/mcp';

export const mcp: typeof reference = {
  runtimeSpec: 'Runtime',
  exportedTools: 'Tools provided',
  sandboxPolicy: 'Sandbox and security',
  stdioMode: 'Standard input and output (stdio)',
};
