import { describeInternalIdentifier, isInternalIdentifier } from '../../messages/names/internal_identifiers';
import { toolDisplayName } from '../../messages/names/tool_names';
import type { ChatMessage } from '../../messages/records/chat_message';
import { inLocale } from '../../texts/bilingual_text';

/** A name as people read it; an id is described instead. */
function readableName(name?: string | null): string {
  const text = name?.trim() ?? '';
  if (!isInternalIdentifier(text)) return text;
  const description = describeInternalIdentifier(text);
  return description && description !== text ? description : inLocale({ zh: '内部标识', en: 'Internal ID' });
}

export const memberLabelOf = ({ memberName, memberId }: Pick<ChatMessage, 'memberName' | 'memberId'>) =>
  readableName(memberName) || readableName(memberId) || inLocale({ zh: '成员', en: 'Member' });

/** Who says a message: the screen knows its agent, and its user. */
export function speakerOf(message: ChatMessage, name?: string): string {
  if (message.role === 'user')
    return message.senderLabel?.trim() || name?.trim() || inLocale({ zh: '用户', en: 'You' });
  return message.memberId
    ? memberLabelOf(message)
    : name?.trim() || inLocale({ zh: '助手', en: 'Assistant' });
}

const TOOL_ID = /@[\w.-]+(?:\/[\w-]+)?[/:][\w.:/-]*\w/g;

/** Names the tools in a line about what somebody is doing. */
export const readableNarrative = (text: string): string => text.replace(TOOL_ID, (id) => toolDisplayName(id));
