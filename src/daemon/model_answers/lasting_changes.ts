import { type JsonRecord, textOf } from '../../shared/api/json_record';
import { foldText } from '../../shared/folded_text';
import { PROFILE_TEXTS } from '../agents/agent_store';
import type { Turn } from '../chat/turn';
import type { Wording } from '../common/language';
import { Refusal } from '../common/refusal';
import type { Lasting } from '../models/model_function';
import { isReflection } from '../scripts/reflection';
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

export const perhapsUnwanted: Wording = {
  zh: '要用你没有说过的话替换智能体档案里的内容，这会影响它以后的所有对话。小模型有时会误用这个工具。',
  en: 'Replaces words in the agent’s profile, which holds for all its later conversations, with others that you haven’t said. Small models sometimes do so by mistake.',
};

const deniedBefore: Wording = {
  zh: '用户刚才拒绝了这样的修改，档案保持不变。请直接回答用户。',
  en: 'The user has just said no to such a change, so the profile stays as it is. Answer the user.',
};

/** The words of a text, and each Chinese sign as one; a text without any is a word itself. */
const wordsOf = (text: string): readonly string[] =>
  foldText(text)
    .replace(/\p{Script=Han}/gu, ' $& ')
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [text];

/**
 * Whether an agent's profile would lose words for others that the user hasn't said to it: small models call whatever they
 * are offered, also at a greeting. Only while he is there, as nobody else could agree, and not again once he has said no.
 */
export function isPerhapsUnwanted(daemon: AnswerParts, turn: Turn, input: JsonRecord): boolean {
  const { session, model, isUnattended, isJob } = turn;
  if (isUnattended || isJob || !daemon.services.isNearby(model)) return false;
  const asked = daemon.sessions.history(session).messages.filter(({ role }) => role === 'user');
  if (isReflection(asked.at(-1)?.content ?? '')) return false;
  const own = asked.filter(({ source = 'user' }) => source === 'user');
  const said = own.flatMap(({ content }) => wordsOf(content));
  const agent = daemon.agents.require(session.projectId);
  const isUnwanted = PROFILE_TEXTS.some((member) => {
    const [before, after] = [textOf(agent, member), textOf(input, member)];
    if (before === '' || after === '') return false;
    const [old, next] = [wordsOf(before), wordsOf(after)];
    const known = new Set([...old, ...said]);
    return old.some((word) => !next.includes(word)) && next.some((word) => !known.has(word));
  });
  const isDenied = turn.parts.some(
    (part) =>
      part.type === 'tool' &&
      part.approval?.decision === 'denied' &&
      Object.values(perhapsUnwanted).includes(part.approval.reason),
  );
  if (isUnwanted && isDenied) throw new Refusal('permission_denied', deniedBefore);
  return isUnwanted;
}
