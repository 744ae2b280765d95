/*
 * Finds the last browser call among a message's parts and gathers the page, its host, a reason and
 * a driver from it. Each is looked up in the call's result, its input and an approval's target, in
 * an order of its own, and the first text that isn't blank wins. Arguments or results that are
 * absent or can't be parsed count as empty records, so any field may be missing while the handoff
 * itself exists.
 */
import { parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import type { MessagePart, ToolApprovalPart, ToolPart } from '../../messages/records/chat_message';
import { isApproval, isToolPart } from '../../messages/records/message_reading';
import { readWrittenAddress } from '../../rich_content/links/written_address';

/** The page on which an agent has worked, for the user to go on with. */
export interface BrowserHandoff {
  url?: string;
  host?: string;
  reason?: string;
  driver?: string;
}

/**
 * 'browser.' may stand anywhere in the name, 'browser_' only at its start: 'tools.browser.open'
 * and 'Browser_click' match, 'my_browser_click' doesn't.
 */
const isBrowserCall = (part: MessagePart): part is ToolPart | ToolApprovalPart =>
  (isToolPart(part) || isApproval(part)) && /browser\.|^browser_/i.test(part.name);

/** The first web address in a text. */
function findAddress(text: string): string | undefined {
  // The character before the address goes along. For an address in brackets at the very start
  // `index` is 1 and that character is '('; at index 0 it is undefined.
  const index = text.search(/https?:\/\//i);
  return index < 0 ? undefined : readWrittenAddress(text.slice(index), text[index - 1]);
}

const hostOf = (url: string): string | undefined =>
  URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') || undefined : undefined;

/** The page of the last browser call; nothing when the message holds no such call. */
export function deriveBrowserHandoff(parts: readonly MessagePart[]): BrowserHandoff | undefined {
  const part = parts.findLast(isBrowserCall);
  if (!part) return undefined;
  // A result part has no arguments and an approval no result text; the empty object lets the
  // default '' apply.
  const { argumentsJson = '' } = part.type === 'tool-result' ? {} : part;
  const { resultText = '' } = isApproval(part) ? {} : part;
  const input = parseRecord(argumentsJson) ?? {};
  const result = parseRecord(resultText) ?? {};
  const { target: told, reason = null } = isApproval(part) ? part : {};
  const target = recordOf(told);
  const first = (...texts: string[]) => texts.map((text) => text.trim()).find(Boolean);
  // The result comes before the input, so the page a call reports wins over the one it was asked
  // for. Running text is searched only when no field names an address.
  const url =
    first(textOf(result, 'url', 'tabUrl'), textOf(input, 'url', 'tabUrl'), textOf(target, 'url')) ??
    findAddress(resultText);
  // The reason is looked for in the input first, while the driver, like the address, is taken from
  // the result first.
  return {
    url,
    host: url && hostOf(url),
    reason: first(textOf(input, 'reason'), textOf(result, 'reason'), reason ?? '', textOf(target, 'reason')),
    driver: first(textOf(result, 'driver'), textOf(input, 'driver'), textOf(target, 'driver')),
  };
}
