import { inLocale } from '../../texts/bilingual_text';

/** Longer results would only slow the page down; a tool's card shows their beginning. */
const MAX_TOOL_TEXT = 64 * 1024;

export interface StoredToolResult {
  content: string;
  isError: boolean;
  truncated: boolean;
}

/** The results of tool calls, by call id. */
export type ToolResultIndex = ReadonlyMap<string, StoredToolResult>;

export function cutToolText(text: string): { text: string; truncated: boolean } {
  return { text: text.slice(0, MAX_TOOL_TEXT), truncated: text.length > MAX_TOOL_TEXT };
}

/** Cuts a text like `cutToolText` and says so at its end. */
export function truncateToolText(text: string, callId: string): { text: string; truncated: boolean } {
  const cut = cutToolText(text);
  if (!cut.truncated) return cut;
  const address = `result://${callId}`;
  const note = inLocale({
    zh: `结果已截断，完整内容见 ${address}`,
    en: `Cut here; the whole is at ${address}`,
  });
  return { text: `${cut.text}\n… ${note}`, truncated: true };
}
