import { describeTool } from '../tools/tool_identity';

/** How tool calls that are replayed to a model spell the punctuation of ids. */
const escapes: Readonly<Record<string, string>> = {
  _dot_: '.',
  _colon_: ':',
  _at_: '@',
  _slash_: '/',
  __: '_',
};

/** The id as it was before it was spelled for a model. */
export const decodeToolId = (id: string): string =>
  id.trim().replace(/_dot_|_colon_|_at_|_slash_|__/g, (name) => escapes[name] ?? name);

export function contextToolKey(id: string): string {
  const decoded = decodeToolId(id);
  return decoded.replace(/^@?tessarin[./]core[:/]/i, '') || decoded;
}

/** The tool's label, unless that is an id itself. */
export function contextToolLabel(id: string): string {
  if (id.trim() === '') return '';
  const { label } = describeTool(id);
  return /[@:._]/.test(label) ? contextToolKey(id) : label;
}
