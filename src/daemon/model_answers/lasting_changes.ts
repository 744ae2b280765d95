import type { JsonRecord } from '../../shared/api/json_record';
import { hasForeignWords } from '../chat/foreign_words';
import type { Turn } from '../chat/turn';
import { Refusal } from '../common/refusal';
import type { Lasting } from '../models/model_function';
import { isReflection } from '../scripts/reflection';
import type { SessionRecord, StoredMessage } from '../sessions/session_records';
import type { AnswerParts } from './answer_parts';

/** The group that the conversation belongs to. Alone with the user, an agent has the files of its group, too. */
function groupOf({ agents, teams, teamSessions }: AnswerParts, session: SessionRecord): string {
  const { projectId } = session;
  const findOwn = () => teams.findOfAgent(projectId, agents.require(projectId).spaceId)?.id;
  return teamSessions.teamIdOf(session) ?? findOwn() ?? '';
}

/**
 * Whether an agent is to look back on what strangers may have told it: on all that it has had alone with the user. Nobody may
 * be looking when it remembers that, so it is given no more than the user's own words.
 */
export function looksBackOnStrangers(daemon: AnswerParts, session: SessionRecord, text: string): boolean {
  const { agents, connectors, sessions, teamSessions, teamWork } = daemon;
  const isAlone = (other: SessionRecord) => teamSessions.teamIdOf(other) === undefined;
  return (
    isReflection(text) &&
    agents.has(session.projectId) &&
    isAlone(session) &&
    connectors.list(groupOf(daemon, session)).length > 0 &&
    sessions.list(session.projectId).some((other) => isAlone(other) && teamWork.hasHeardStrangers(other))
  );
}

/** Whether the same was refused there: it may have been a job's wish, and a later word to the agent is no yes to that. */
function hasFailedCall({ orderedParts = [] }: StoredMessage, input: JsonRecord): boolean {
  const wanted = JSON.stringify(input);
  return orderedParts.some(
    (part) => part.type === 'tool' && part.status === 'error' && part.argumentsJson === wanted,
  );
}

/**
 * Whether the user is asked before something changes that outlives the conversation, whatever he has approved. Strangers
 * write to a group that has a connector, and nobody knows which of its files are theirs: there he is asked once they may
 * have been heard, and about all that a job or an event wants. Nothing changes while nobody is there to be asked, or all
 * that comes after it would wait, too.
 */
export function needsUser(daemon: AnswerParts, turn: Turn, lasts: Lasting, input: JsonRecord): boolean {
  const { chats, connectors, sessions, teamSessions, teamWork } = daemon;
  const { session, isUnattended, isJoined } = turn;
  const isUserThere = !isUnattended || isJoined;
  const teamId = groupOf(daemon, session);
  const hearsStrangers = teamSessions.connectorOf(session) !== null || connectors.list(teamId).length > 0;
  if (hearsStrangers && !isUserThere) {
    throw new Refusal('permission_denied', {
      zh: '项目组会收到外部消息，而现在没有人可以确认：你的档案和记忆、隐藏文件以及其他程序的文件都保持不变。请写进普通文件，或者告诉用户。',
      en: 'This group hears from outside, and nobody is here to agree: your profile and memories, hidden files and those of other programs stay as they are. Write it into an ordinary file, or tell the user.',
    });
  }
  const said = [...sessions.history(session).messages, ...chats.draftOf(session)];
  if (hearsStrangers) {
    return (
      isUnattended ||
      teamSessions.isOfJob(session) ||
      said.some((message) => hasFailedCall(message, input)) ||
      teamWork.hasHeardStrangers(session)
    );
  }
  if (lasts === 'profile' && said.some(hasForeignWords)) {
    if (isUserThere) return true;
    // The next runs of the job would wait with this one.
    throw new Refusal('permission_denied', {
      zh: '这段对话里有别人写的内容，而现在没有人可以确认：你的档案保持不变。如果需要修改，请告诉用户。',
      en: 'There are words of others in this conversation, and nobody is here to agree: your profile stays as it is. Tell the user what you would change.',
    });
  }
  return false;
}
