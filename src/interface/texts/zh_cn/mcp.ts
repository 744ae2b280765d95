/**
 * Chinese labels for an MCP server's tools, sandbox and transport.
 */
export const mcp = {
  runtimeSpec: '运行规格',
  exportedTools: '提供的工具',
  sandboxPolicy: '沙箱与安全策略',
  stdioMode: '标准输入输出 (stdio)',
};
