/*
 * Lets a model that works as a member of a project group hand work to colleagues, look up the
 * group and read its documents, next to what fileFunctions adds. What the model wrote is first
 * resolved by readInput, and run counts on that: it looks for an exact agentId or docId, not for a
 * name or title. The session's post is looked up afresh at each step, so a member or post that has
 * gone in the meantime is noticed.
 */
import type { AgentStore } from '../agents/agent_store';
import { Refusal } from '../common/refusal';
import { optionalNumber, optionalText, requiredText } from '../common/request_fields';
import type { ModelFunction } from '../models/model_function';
import type { ProjectEvents } from '../projects/project_events';
import { fileFunctions, type GroupParts } from './file_functions';
import type { KnowledgeStore } from './knowledge_store';
import { documentsFor } from './known_documents';
import { cutLines } from './long_text';
import { hasLeft } from './team_work';

/**
 * The file functions share this daemon with the ones here; teamWork, which those here lean on,
 * comes in through GroupParts.
 */
export interface TeamParts extends GroupParts {
  agents: AgentStore;
  knowledge: KnowledgeStore;
  projectEvents: ProjectEvents;
}

/** The functions by which a member of a project group does more than talk. */
export const teamFunctions: readonly ModelFunction<TeamParts>[] = [
  {
    name: 'chat_send',
    toolName: 'chat.send',
    description:
      'Gives work to another member of your project group and waits for the answer. Calls that you make together run side by side.',
    parameters: {
      type: 'object',
      properties: {
        recipient: { type: 'string', description: 'The id of the member' },
        message: {
          type: 'string',
          description: 'All that there is to know: the member sees nothing of this conversation',
        },
      },
      required: ['recipient', 'message'],
      additionalProperties: false,
    },
    /** Members answer; only their lead asks. So there is an end to it. */
    isOffered(daemon, session) {
      // A lead without colleagues isn't offered the function, since whatever recipient it named
      // would be refused.
      const post = daemon.teamWork.postOf(session);
      return !!post?.isAtWork && post.member.isLead && daemon.teamWork.colleaguesOf(post).length > 0;
    },
    /** Many models write a name where they are to give an id. Members choose their names, and may take another's. */
    readInput(daemon, session, input) {
      const post = daemon.teamWork.postOf(session);
      // Both sides are compared in lower case, so 'ADA' reaches the member 'ada'.
      const wanted = requiredText(input, 'recipient').toLowerCase();
      const colleagues = post ? daemon.teamWork.colleaguesOf(post) : [];
      const isCalled = (...names: (string | undefined)[]) =>
        names.some((name) => name?.toLowerCase() === wanted);
      const named = colleagues.filter(({ agentId, title }) =>
        isCalled(daemon.agents.require(agentId).name, title),
      );
      // Ids are tried before names, so a member who takes another's id as a name doesn't draw that
      // one's work. A name or title counts only if it fits one colleague: with two titled
      // 'Writer', 'writer' finds both and is refused.
      const member =
        colleagues.find(({ agentId, id }) => isCalled(agentId, id)) ??
        (named.length === 1 ? named[0] : undefined);
      if (!member) {
        // The refusal carries the ids, so that the model can call again with one that fits.
        const ids = colleagues.map(({ agentId }) => agentId).join(', ');
        throw new Refusal('not_found', {
          zh: `没有这个成员。可用的 id：${ids}`,
          en: `There is no such member. The ids are: ${ids}`,
        });
      }
      // Whatever spelling was matched, the agentId goes on, because run compares with that alone
      // and minds upper and lower case.
      return { recipient: member.agentId, message: requiredText(input, 'message') };
    },
    runsBesideOthers: true,
    run(daemon, session, input, signal) {
      const post = daemon.teamWork.postOf(session);
      // Searched again among the current members, as the colleague may have left since the input
      // was read.
      const member = post?.team.members.find(({ agentId }) => agentId === input.recipient);
      if (!post || !member) throw hasLeft(requiredText(input, 'recipient'));
      return daemon.teamWork.assign(session, post.team, member, requiredText(input, 'message'), signal);
    },
  },
  {
    name: 'team_member_list',
    toolName: 'team.member.list',
    description: 'Tells all about your project group and the posts in it, yours too.',
    parameters: {
      type: 'object',
      properties: { agentId: { type: 'string', description: 'To read of this member alone' } },
      additionalProperties: false,
    },
    // Unlike chat_send and knowledge_read, this doesn't ask whether the post is at work; having
    // one is enough, provided that 'group' was left out.
    isOffered: (daemon, session, leftOut) => leftOut.has('group') && daemon.teamWork.postOf(session) !== null,
    run(daemon, session, input) {
      const { team } = daemon.teamWork.postOf(session) ?? {};
      const wanted = optionalText(input, 'agentId');
      // Posts with an empty agentId are passed over. An id that nobody has gives an empty list and
      // no refusal, and only the four picked fields reach the model.
      const members = (team?.members ?? [])
        .filter(({ agentId }) => agentId !== '' && (wanted === null || agentId === wanted))
        .map(({ agentId, title, description, isLead }) => ({ agentId, title, description, isLead }));
      return wanted === null ? { title: team?.title, description: team?.description, members } : { members };
    },
  },
  {
    name: 'knowledge_read',
    toolName: 'knowledge.read',
    description: 'Reads a knowledge document of your project group.',
    parameters: {
      type: 'object',
      properties: {
        docId: { type: 'string', description: 'Without one you learn which there are' },
        firstLine: { type: 'integer', description: 'Only to go on in a long document' },
      },
      additionalProperties: false,
    },
    isOffered(daemon, session, leftOut) {
      const post = daemon.teamWork.postOf(session);
      if (!post?.isAtWork) return false;
      const { loaded, listed } = documentsFor(daemon, post);
      // Listed documents are reason enough to offer the function; loaded ones count only where
      // 'documents' was left out.
      return listed.length > 0 || (leftOut.has('documents') && loaded.length > 0);
    },
    readInput(daemon, session, input) {
      const wanted = optionalText(input, 'docId');
      // Without a docId a firstLine is dropped too, and run answers with the list of documents.
      if (wanted === null) return {};
      const post = daemon.teamWork.postOf(session);
      const { loaded = [], listed = [] } = post ? documentsFor(daemon, post) : {};
      // A title has to match to the letter. Where several documents fit, the first wins, and
      // listed ones come before loaded ones.
      const document = [...listed, ...loaded].find(
        ({ docId, title }) => docId === wanted || title === wanted,
      );
      if (!document)
        throw new Refusal('not_found', {
          zh: `没有这篇文档：${wanted}`,
          en: `There is no such document: ${wanted}`,
        });
      const firstLine = optionalNumber(input, 'firstLine');
      return { title: document.title, docId: document.docId, ...(firstLine !== null && { firstLine }) };
    },
    run(daemon, session, input) {
      const post = daemon.teamWork.postOf(session);
      const wanted = optionalText(input, 'docId');
      if (wanted === null) {
        const { loaded = [], listed = [] } = post ? documentsFor(daemon, post) : {};
        return [...loaded, ...listed].map(({ docId, title }) => `${docId}: ${title}`).join('\n');
      }
      const { contentMd } = daemon.knowledge.recall(wanted);
      // Comes after recall, so that a document which can't be recalled announces nothing.
      if (post) daemon.projectEvents.addOfTeam(post.team, 'team.knowledge.updated');
      return cutLines(contentMd, optionalNumber(input, 'firstLine') ?? 1);
    },
  },
  ...fileFunctions,
];
