import type { EntityRefDisplay } from '../../rich_content/entities/entity_titles';
import { inLocale } from '../../texts/bilingual_text';

interface MailAuthor {
  agentId: string;
  name: string;
  /** Empty when nothing is known. */
  role: string;
  avatar?: string;
  spaceId?: string;
}

/** Words that stand for agents that nobody has named. */
const genericWords: ReadonlySet<string> = new Set([
  '项目组成员',
  '团队成员',
  '项目成员',
  '智能体',
  '智能体成员',
  '成员',
  'Project group member',
]);

/** The sender of a mail, from what the screens know of the agent. */
export function describeMailAuthor(
  agentId: string,
  { title, subtitle, avatar, spaceId }: Pick<EntityRefDisplay, 'title' | 'subtitle' | 'avatar' | 'spaceId'>,
): MailAuthor {
  const isMeaningful = (text: string) => text !== '' && text !== agentId && !genericWords.has(text);
  const known = title.trim();
  const name = isMeaningful(known) ? known : inLocale({ zh: '团队成员', en: 'Team member' });
  const role = subtitle.trim();
  return {
    agentId,
    name,
    role: isMeaningful(role) && role !== name && !/^agt[_-]/i.test(role) ? role : '',
    avatar: avatar?.trim() || undefined,
    spaceId: spaceId?.trim() || undefined,
  };
}
