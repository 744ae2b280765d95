import type { Turn } from '../chat/turn';
import { Refusal } from '../common/refusal';
import type { Lasting } from '../models/model_function';
import { isListening } from '../teams/connector_store';
import type { AnswerParts } from './answer_parts';

/** Whether strangers write to the agent's group, or have. Alone with the user, it has the files of its group, too. */
function isOpenToStrangers(daemon: AnswerParts, { session }: Turn): boolean {
  const { agents, connectors, teams, teamSessions } = daemon;
  const { projectId } = session;
  const findOwn = () => teams.findOfAgent(projectId, agents.require(projectId).spaceId)?.id;
  const teamId = teamSessions.teamIdOf(session) ?? findOwn() ?? '';
  return connectors.list(teamId).some(isListening) || teamSessions.hasHadEvents(teamId);
}

/**
 * Whether the user is asked before something changes that outlives the conversation, whatever he has approved: once there
 * are words of others in it, who may want that. Memories and programs need it only where strangers can write.
 */
export function needsUser(daemon: AnswerParts, turn: Turn, lasts: Lasting): boolean {
  if (!daemon.teamWork.hasHeardOthers(turn.session)) return false;
  if (lasts !== 'profile' && !isOpenToStrangers(daemon, turn)) return false;
  if (!turn.isUnattended) return true;
  // All that comes after it would wait, too.
  throw new Refusal('permission_denied', {
    zh: '这段对话里有别人写的内容，而现在没有人可以确认，所以这里保持不变。请写进普通文件，或者告诉用户。',
    en: 'There are words of others in this conversation, and nobody is here to agree, so this stays as it is. Write it into an ordinary file, or tell the user.',
  });
}
