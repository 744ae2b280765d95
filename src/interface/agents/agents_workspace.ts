import { atom, computed, readonlyType } from 'nanostores';
import type { Agent } from '../../shared/api/agent_records';
import { isRecord, recordOf, textOf } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import {
  type ApprovalDecision,
  type ChatStreamEnvelope,
  endsTurn,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
} from '../../shared/api/sessions/types';
import type { ComposerSubmission } from '../composer/draft/draft_parts';
import { createAgentSession } from '../data/agent_operations';
import { listSessions } from '../data/session_operations';
import { triggerTeamReflection } from '../data/team_operations';
import { createKeptState } from '../design/collapsible/kept_state';
import type { ChatMessage } from '../messages/records/chat_message';
import { activeRoute } from '../navigation/active_route';
import { router } from '../navigation/router';
import { executionTaskPanel } from '../rich_content/executions/execution_task_panel';
import { createChatDraft, type SentDraft } from '../session_chat/chat_draft';
import { createComposing } from '../session_chat/composing';
import { textSubmission } from '../session_chat/messages/outgoing_message';
import { followPageAnswers } from '../session_chat/page_answers';
import { followSessionNews } from '../session_chat/session_news';
import { followStopRequests } from '../session_chat/stop_requests';
import { learnWhetherTaken } from '../session_chat/taken_messages';
import { agentUnreadStore } from '../stores/agent_unread_store';
import { composerDraftStore } from '../stores/composer_draft_store';
import { isConnected } from '../stores/daemon_status_store';
import { pageEvents } from '../stores/page_events';
import { pageStorage } from '../stores/page_storage';
import { clearRouteBreadcrumb, setRouteBreadcrumb } from '../stores/route_breadcrumbs';
import { onPossibleChange } from '../stores/window_news';
import { activeLocale } from '../texts/active_locale';
import { inLocale } from '../texts/bilingual_text';
import { createAgentSelection } from './agent_selection';
import { createAgentsBanner } from './agents_banner';
import { getAgentsTexts } from './agents_texts';
import type { AgentChat } from './conversations/agent_chat';
import { createAgentConversations } from './conversations/agent_conversations';
import { incubationInstruction, reflectionInstruction } from './conversations/reflection_instruction';
import { pruneAgentGrouping } from './grouping/agent_grouping';
import { createAgentGroupingStore } from './grouping/agent_grouping_store';
import { nameOfAgent } from './list/agent_entries';
import { followAgentModels } from './profile/agent_models';
import { createAgentProfiles, type ProfileMap } from './profile/agent_profiles';

const ROUTE = 'agents';
const PROFILE_UPDATE_TOOL = 'agent.profile.update';
/** The purpose of a daily reflection, as the agent is told: in Chinese, like all its instructions. */
const REFLECTION_REASON = '复盘项目组会话原文、整理沉淀三级长期记忆并按需自省个人档案';

/** The same for an agent that has just been made, in Chinese too. */
const INCUBATION_REASON = '初次孵化，请对照榜样完善自己的档案';

/** Everything that the agents screen knows and does for one space. */
function createAgentsWorkspace(spaceId: string) {
  const banner = createAgentsBanner();
  const selection = createAgentSelection(pageStorage, agentUnreadStore);
  const grouping = createAgentGroupingStore(spaceId, pageStorage, pageEvents);
  const profiles = createAgentProfiles(spaceId, banner);
  const conversations = createAgentConversations({
    spaceId,
    client: { listSessions, createAgentSession },
    storage: pageStorage,
    unread: agentUnreadStore,
    isConnected,
    banner,
    onTurnEnd: readAgain,
  });
  const draftKeyOf = (id: string | null) =>
    `agent:${spaceId}:${conversations.ownerOf(id ?? '') ?? (id || '__default__')}`;
  const draft = createChatDraft(composerDraftStore, draftKeyOf, (message, agentId) =>
    learnWhetherTaken(agentId ?? '', message),
  );
  const composing = createComposing(draft, async () => {
    const agentId = selection.agentId.get();
    if (!agentId) return null;
    const { id: sessionId } = await conversations.ensureUserSession(agentId);
    return { projectId: agentId, sessionId };
  });
  const isCreating = atom(false);
  const keptState = createKeptState();
  const notFound = atom(false);
  /** Nobody would follow a turn that begins after the screen was closed, so none does. */
  let isOpen = false;

  const findAgent = (agentId: string) => profiles.profiles.get().get(agentId);
  const nameOf = (agentId: string) => {
    const agent = findAgent(agentId);
    return agent ? nameOfAgent(agent) : agentId;
  };

  /** A turn may have changed the agent's profile and made new sessions. */
  function readAgain(agentId: string): void {
    void profiles.refresh(agentId);
    void loadSessions(agentId, { force: true, failure: 'turnRereadFailed' });
  }

  async function loadSessions(
    agentId: string,
    {
      force = false,
      failure = 'sessionsFailed',
    }: { force?: boolean; failure?: 'sessionsFailed' | 'turnRereadFailed' } = {},
  ): Promise<void> {
    const isShown = () => agentId === selection.agentId.get();
    try {
      await conversations.loadAgentSessions(agentId, { force });
      if (isShown()) sessionRepeats.end();
    } catch (error) {
      if (isShown()) sessionRepeats.noteFailure(error, failure);
    }
  }

  const sessionRepeats = banner.createRepeats('sessionsFailed', selection.agentId, () =>
    loadSessions(selection.agentId.get()),
  );

  /** Takes back what the banner says of a turn that is in the way. */
  let forgetObstacle = () => {};

  /** Answers whether another turn is in the way, and says so: this screen runs one at a time. */
  function isOccupied(chat?: AgentChat): boolean {
    const running = conversations.running.get();
    if (!running || running === chat) return false;
    const texts = getAgentsTexts();
    // Its own stop button may be in another conversation.
    const stop = () => {
      banner.clear();
      void running.stop();
    };
    const words = texts.turnElsewhere(nameOf(running.agentId));
    forgetObstacle = banner.show(words, 'error', { label: texts.stop, run: stop });
    return true;
  }

  async function sendUserMessage(submission: ComposerSubmission, sent: SentDraft): Promise<boolean> {
    const agentId = selection.agentId.get();
    if (findAgent(agentId)) {
      banner.clear();
      try {
        const chat = await conversations.ensureUserSession(agentId);
        if (isOpen && !isOccupied(chat)) {
          selection.setLane('user');
          return await chat.send(submission, sent);
        }
      } catch (error) {
        banner.reportFailure('startFailed', error);
      }
    }
    sent.giveBack();
    return false;
  }

  /** Sends the answer to a question of the agent, which the composer gets where it can't be sent. */
  function answerQuestion(text: string, sessionId: string): void {
    const answer = textSubmission(text);
    const said = draft.said(answer, sessionId || null);
    const chat = conversations.findChat(sessionId);
    if (!chat) void sendUserMessage(answer, said);
    else if (isOccupied(chat)) said.giveBack();
    else void chat.send(answer, said);
  }

  /** Asks once more what has failed. */
  function retryUserMessage(chat: AgentChat, message: ChatMessage): void {
    // The banner still tells of the failed try.
    banner.clear();
    if (isOccupied(chat)) return;
    // The button that was pressed goes with the question.
    composing.focus();
    void chat.retry(message);
  }

  async function queueUserMessage(submission: ComposerSubmission, sent: SentDraft): Promise<boolean> {
    const agentId = selection.agentId.get();
    if (!findAgent(agentId)) return false;
    banner.clear();
    try {
      return await (await conversations.ensureUserSession(agentId)).queue(submission, sent);
    } catch (error) {
      banner.reportFailure('queueFailed', error);
      return false;
    }
  }

  /** The agent goes through its own conversations or, as long as it has no name, through its role models. */
  async function runAgentReflection({ staysOnMemory = false } = {}): Promise<void> {
    const agentId = selection.agentId.get();
    const agent = findAgent(agentId);
    if (!agent || isOccupied()) return;
    const isIncubation = !isNonBlankText(agent.name);
    if (!staysOnMemory) selection.setTab('sessions');
    selection.setLane('reflection');
    banner.clear();
    try {
      const chat = await conversations.ensureReflectionSession(agentId);
      if (!isIncubation) await reflectInTeams(agentId);
      const talks = conversations.chatsOf(agentId, 'user').map(({ messages }) => messages.get());
      const instruction = isIncubation
        ? incubationInstruction(INCUBATION_REASON)
        : reflectionInstruction(REFLECTION_REASON, talks);
      if (isOpen) await chat.send(textSubmission(instruction));
    } catch (error) {
      banner.reportFailure('reflectionFailed', error);
    }
  }

  /** The agent's posts have conversations of their own, whose reflections come first. */
  async function reflectInTeams(agentId: string): Promise<void> {
    const posts = (profiles.teams.get() ?? []).filter(({ members }) =>
      members?.some((member) => member.agentId === agentId),
    );
    for (const { id: teamId } of posts) await triggerTeamReflection({ teamId, agentId }).catch(() => {});
    if (posts.length > 0) await conversations.loadAgentSessions(agentId, { force: true });
  }

  function followEvents(envelope: ChatStreamEnvelope): void {
    const agentId = conversations.follow(envelope);
    if (agentId === undefined || envelope.type !== 'event') return;
    const { event } = envelope;
    if (event.eventType === 'agent.profile.updated') {
      const output = recordOf(event.output);
      const agent = [recordOf(output.data).agent, output.agent].find(isRecord);
      void profiles.refresh(textOf(agent ?? {}, 'id') || agentId);
    } else if (kindOfEvent(event) === 'tool_result' && !event.isError) {
      if (event.toolName?.includes(PROFILE_UPDATE_TOOL)) void profiles.refresh(agentId);
    } else if (kindOfEvent(event) === 'turn_failed') {
      const isReflection = conversations.findChat(envelope.sessionId)?.lane === 'reflection';
      banner.reportFailure(
        isReflection ? 'reflectionTurnFailed' : 'turnFailed',
        event.toolResult || inLocale({ zh: '后台回合执行失败', en: 'the turn failed in the background' }),
      );
    }
    // Those of this window tell of their end themselves.
    if (endsTurn(event) && envelope.requestId.startsWith(RELAYED_REQUEST_PREFIX)) readAgain(agentId);
  }

  function selectAgent(agentId: string): void {
    notFound.set(false);
    isCreating.set(false);
    selection.select(agentId);
    sessionRepeats.end();
    void loadSessions(agentId);
  }

  /** Follows the address; without an agent in it the screen chooses one itself. */
  function followRoute(): void {
    if (router.currentRouteId.get() !== ROUTE) return;
    const { agentId, tab } = router.currentParams.get();
    if (tab === 'new') isCreating.set(true);
    else if (agentId) isCreating.set(false);
    if (!profiles.isLoaded.get()) return;
    const agentIds = [...profiles.profiles.get().keys()];
    notFound.set(agentId !== undefined && !agentIds.includes(agentId));
    if (notFound.get()) {
      selection.agentId.set('');
      return;
    }
    selection.pick(agentIds, { agentId, tab });
    if (selection.agentId.get()) void loadSessions(selection.agentId.get());
  }

  /** Others may have come, or gone. */
  function followAgents(all: ProfileMap): void {
    // None that are known says nothing: their places in the folders would be gone for good.
    if (!profiles.isLoaded.get()) return;
    grouping.change((current) => pruneAgentGrouping(current, [...all.keys()]));
    if (!findAgent(selection.agentId.get())) followRoute();
  }

  return {
    spaceId,
    banner,
    selection,
    profiles,
    grouping,
    conversations,
    composing,
    isConnected,
    notFound: readonlyType(notFound),
    isCreating,
    keptState,
    selectAgent,
    sendUserMessage,
    retryUserMessage,
    queueUserMessage,
    runAgentReflection,
    stopAgentTurn: () => conversations.running.get()?.stop(),

    setSessionLane: selection.setLane,

    /** Answers whether there is one now. */
    async startNewUserConversation(): Promise<boolean> {
      const agentId = selection.agentId.get();
      if (!findAgent(agentId) || isOccupied()) return false;
      banner.clear();
      try {
        await conversations.startTalk(agentId);
        selection.setTab('sessions');
        selection.setLane('user');
        composing.focus();
        return true;
      } catch (error) {
        banner.reportFailure('newTalkFailed', error);
        return false;
      }
    },

    submitAgentApprovalDecision: (chats: readonly AgentChat[], decision: ApprovalDecision) =>
      (
        chats.find(({ messages }) => messages.get().some(({ id }) => id === decision.runId)) ?? chats[0]
      )?.decide(decision),

    saveAgentProfile(change: (agent: Agent) => Partial<Agent>): void {
      const agentId = selection.agentId.get();
      if (findAgent(agentId)) void profiles.saveProfile(agentId, change);
    },

    /** Answers whether the agent was made; it then thinks about itself first. */
    async createAgentFromRoleModels(text: string): Promise<boolean> {
      const roleModels = text
        .split(/[、,，\n]/)
        .map((name) => name.trim())
        .filter(Boolean);
      if (roleModels.length === 0 || isOccupied()) return false;
      try {
        const id = `agt_${crypto.randomUUID().replaceAll('-', '')}`;
        const likeness = roleModels.join('、');
        const made = { id, likeness, roleModels, model: '', skills: [], tools: [] };
        selectAgent((await profiles.save(() => made)).id);
        void runAgentReflection();
        return true;
      } catch (error) {
        banner.reportFailure('createFailed', error);
        return false;
      }
    },

    /** Begins to follow the daemon; the answer ends that. */
    connect(): () => void {
      isOpen = true;
      const { agentId, tab, lane } = selection;
      const removals = [
        computed([agentId, tab, lane], (id, openTab, openLane) => ({
          agentId: id,
          lane: openLane,
          isOpen: openTab === 'sessions',
        })).subscribe(conversations.show),
        agentUnreadStore.seenElsewhere.listen(conversations.followSeen),
        agentId.subscribe((id) => draft.show(id)),
        draft.followStore(),
        agentId.listen(executionTaskPanel.close),
        // Good news is of the last agent's turn.
        agentId.listen(() => banner.banner.get()?.kind === 'success' && banner.clear()),
        conversations.running.listen(() => forgetObstacle()),
        computed([agentId, profiles.profiles, isCreating, activeLocale], (id, _all, creating) =>
          creating ? getAgentsTexts().newAgent : nameOf(id),
        ).subscribe((label) => setRouteBreadcrumb(ROUTE, [{ label }])),
        followSessionNews({
          follow: followEvents,
          findConversation: conversations.findChat,
          loseConnection: conversations.loseConnection,
          renew: conversations.renew,
        }),
        grouping.follow(),
        onPossibleChange(() => {
          if (!isConnected.get()) return;
          // The click that brings the window forward may be meant for something on the page.
          if (selection.agentId.get()) void loadSessions(selection.agentId.get());
        }),
        followStopRequests(() => conversations.running.get()?.stop()),
        followPageAnswers({
          hasSession: (sessionId) => conversations.ownerOf(sessionId) !== undefined,
          isShown: () => activeRoute.isRouteActive(ROUTE),
          onAnswer: answerQuestion,
        }),
        router.currentParams.subscribe(followRoute),
        profiles.profiles.listen(followAgents),
        profiles.follow(),
        followAgentModels(banner),
        isConnected.subscribe((connected) => {
          if (connected && agentId.get()) void loadSessions(agentId.get(), { force: true });
        }),
      ];
      return () => {
        isOpen = false;
        for (const remove of removals) remove();
        const left = conversations.running.get();
        leaveRunningTurn(left);
        forgetObstacle();
        clearRouteBreadcrumb(ROUTE);
        conversations.stop();
        // Last: as long as the conversation is on show, each change of it counts as seen.
        if (left) agentUnreadStore.setLaneUnread(left.agentId, left.lane, true);
      };
    },
  };

  /** Nobody follows a turn of this screen any more, so it ends; one that others have started goes on. */
  function leaveRunningTurn(running: AgentChat | null): void {
    // The user may be back before it has ended.
    if (running?.request.get()) void running.stop().then(running.history.load);
  }
}

export type AgentsWorkspace = ReturnType<typeof createAgentsWorkspace>;

let latest: AgentsWorkspace | null = null;

/** The workspace of a space. The last one is kept, so that the screen shows at once what it held before. */
export function openAgentsWorkspace(spaceId: string): AgentsWorkspace {
  if (latest?.spaceId !== spaceId) latest = createAgentsWorkspace(spaceId);
  return latest;
}
