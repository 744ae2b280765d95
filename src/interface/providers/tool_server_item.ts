/*
 * Prepares capability items for display as flat views of a tool's runtime or a connection.
 * toolRuntimeView reads what it can through parseToolServerItem, which yields null for items that
 * aren't tool servers, and puts a placeholder text wherever nothing is known.
 */
import { parseRecord } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { inLocale } from '../texts/bilingual_text';
import { formatMessage } from '../texts/message_formatter';
import type { CapabilityItem } from './capability_item';

interface ToolServerDescription {
  id: string;
  serverName: string;
  command: string;
  transport: string;
  tools: string[];
  policy: string;
}

/** The stored description of a tool server; nothing for any other item. */
function parseToolServerItem(item: CapabilityItem | null | undefined): ToolServerDescription | null {
  const stored = item?.category === 'mcp' ? parseRecord(item.content) : undefined;
  if (!item || !stored) return null;
  const { command, transport, tools, policy } = stored;
  // Each field is checked by itself, so one unusable value costs only that field and not the whole
  // description.
  return {
    id: item.id,
    serverName: item.title,
    command: isNonBlankText(command) ? command : '',
    transport: isNonBlankText(transport) ? transport : inLocale({ zh: '未知', en: 'unknown' }),
    tools: Array.isArray(tools) ? tools.filter(isNonBlankText) : [],
    policy: isNonBlankText(policy) ? policy : inLocale({ zh: '未知', en: 'unknown' }),
  };
}

/**
 * A function and not a constant, so that the text is chosen at each call instead of once when the
 * module loads.
 */
const notProvided = () => inLocale({ zh: '未提供', en: 'Not provided' });
const notKnown = () => formatMessage('common.unknown');

/** The runtime of a tool, as far as its daemon tells of it. */
export function toolRuntimeView(item: CapabilityItem) {
  const server = parseToolServerItem(item);
  // The environment, isolation and network policy are placeholders for every item; the other
  // fields fall back only when server is null.
  return {
    protocol: server?.transport ?? notProvided(),
    command: server?.command ?? notProvided(),
    environment: notKnown(),
    isolation: notKnown(),
    exportedTools: server?.tools ?? [],
    securityPolicy: server?.policy ?? notKnown(),
    networkPolicy: notKnown(),
  };
}

/** How a connection reaches the outside; today's daemons tell its status alone. */
export const connectionSpecView = ({ statusText }: CapabilityItem) => ({
  protocol: notProvided(),
  endpointUrl: notProvided(),
  authType: notProvided(),
  appIdOrSecret: notProvided(),
  statusText,
  latencyText: notKnown(),
});
