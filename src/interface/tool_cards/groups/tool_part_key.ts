import type { ToolUiPart } from '../../messages/tools/tool_ui_part';

/** Names a call in a list, where its result may stand beside it. */
export const toolPartKey = ({ toolCallId, id, partKind }: ToolUiPart): string =>
  `${toolCallId || id}:${partKind === 'tool-result' ? 'result' : 'call'}`;
