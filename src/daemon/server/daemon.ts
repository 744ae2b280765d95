/*
 * Opens the stores and services of the daemon over one data directory and holds the work that
 * touches several of them. Many parts receive the daemon itself and reach the others through its
 * fields, so the constructor's order matters: whatever is used at once must be assigned already,
 * while callbacks may name fields that are set further down. After construction, `settle` clears
 * up what was left over, and `close` stops the timers and the server before it saves what is under
 * way. The remaining methods answer questions that need several stores, such as which folders an
 * id stands for, or carry a change from one store to the next.
 */
import { join } from 'node:path';
import type { JsonRecord } from '../../shared/api/json_record';
import { ASSISTANT_PROJECT_ID } from '../../shared/api/sessions/assistant_records';
import { modelTargetOf } from '../agents/agent_model';
import { TALK_TITLE } from '../agents/agent_routes';
import { AgentStore } from '../agents/agent_store';
import { ApprovalDesk } from '../approvals/approval_desk';
import { AttachmentStore } from '../attachments/attachment_store';
import { keepMentionedFiles, type MentionedFile } from '../attachments/mentioned_files';
import type { AgentActions, Assignment } from '../chat/agent_actions';
import type { ChatMessage } from '../chat/chat_message';
import { type Answers, ChatService } from '../chat/chat_service';
import type { Turn } from '../chat/turn';
import { awaitFolders } from '../common/answering_folder';
import { ExtensionRows } from '../extensions/extension_rows';
import { ExtensionStore } from '../extensions/extension_store';
import { FeedbackStore } from '../feedback/feedback_store';
import { ModelAnswers } from '../model_answers/model_answers';
import { ServiceCalls } from '../model_answers/service_calls';
import type { ChosenModel } from '../models/choose_model';
import { awaitFirstModels, chooseAwaited, followFirstModel } from '../models/first_model';
import { ProjectEvents } from '../projects/project_events';
import { type ProjectFolders, rootsOf } from '../projects/project_files';
import { ProjectStore } from '../projects/project_store';
import { AwaitedModels } from '../providers/awaited_models';
import { ModelWindows } from '../providers/model_windows';
import { ProviderStore } from '../providers/provider_store';
import { EARLIER_SCRIPTED_PROVIDER, SCRIPTED_PROVIDER } from '../providers/scripted_models';
import { QueueService } from '../queue/queue_service';
import { QueueStore } from '../queue/queue_store';
import { DueClock } from '../schedules/due_clock';
import { isReflection } from '../scripts/reflection';
import type { SessionRecord } from '../sessions/session_records';
import { SessionStore } from '../sessions/session_store';
import { SpaceSettings } from '../settings/space_settings';
import { SpaceStore } from '../spaces/space_store';
import { followUp } from '../state/follow_up';
import { tidyDueFile, tidyGrowingFiles } from '../state/growing_file';
import { JsonList } from '../state/json_list';
import { Unwritten } from '../state/unwritten';
import { ArtifactStore } from '../tasks/artifact_store';
import { TaskStore } from '../tasks/task_store';
import { findReceiver, keepCutOffEvents, readLeftEvents } from '../teams/connector_calls';
import { ConnectorStore } from '../teams/connector_store';
import { KnowledgeStore, type MemberNames } from '../teams/knowledge_store';
import { removeTeam } from '../teams/remove_team';
import { ScheduleService } from '../teams/schedule_service';
import { TeamSessions } from '../teams/team_sessions';
import { refuseWhileDisabled, requireLead, type StoredTeam, TeamStore } from '../teams/team_store';
import { TeamWork } from '../teams/team_work';
import type { IdleRecord } from '../triggers/trigger_calls';
import { TriggerService } from '../triggers/trigger_service';
import { UsageLog } from '../usage/usage_log';
import { VaultStore } from '../vault/vault_store';
import { EventHub } from '../wire/event_hub';
import { removeClearedWords } from './cleared_words';
import { WebhookServer } from './webhook_server';

/** Inside the data directory; the real daemon keeps its state elsewhere, so the two never meet. */
export const STATE_FOLDER = 'stand-in';

/** The host gives the daemon three seconds to end. */
const TIDYING_LIMIT_MS = 1500;
const TIDYING_INTERVAL_MS = 2000;

/** Everything that the methods and routes work on. */
export class Daemon {
  readonly version = '0.1.0';
  readonly startedAtUnixMs = Date.now();
  readonly events = new EventHub();
  readonly approvals = new ApprovalDesk();
  /**
   * Field initializers run from top to bottom, so `events` has to stay above this line.
   */
  readonly projectEvents = new ProjectEvents(this.events);
  readonly agents: AgentStore;
  readonly artifacts: ArtifactStore;
  readonly attachments: AttachmentStore;
  readonly awaitedModels: AwaitedModels;
  readonly chats: ChatService;
  readonly connectors: ConnectorStore;
  readonly eventSources: JsonList<IdleRecord>;
  readonly extensionRows: ExtensionRows;
  readonly extensions: ExtensionStore;
  readonly feedback: FeedbackStore;
  readonly knowledge: KnowledgeStore;
  readonly projects: ProjectStore;
  readonly providers: ProviderStore;
  readonly queues: QueueService;
  readonly schedules: ScheduleService;
  readonly sessions: SessionStore;
  readonly services: ServiceCalls;
  readonly settings: SpaceSettings;
  readonly skillChannels: JsonList<JsonRecord & { channelId: string }>;
  readonly spaces: SpaceStore;
  readonly tasks: TaskStore;
  readonly teams: TeamStore;
  readonly teamSessions: TeamSessions;
  /**
   * Made before the constructor's body has opened any store. It can keep the daemon but must not
   * read the stores until later.
   */
  readonly teamWork = new TeamWork(this);
  readonly triggerChannels: JsonList<IdleRecord>;
  readonly triggers: TriggerService;
  readonly unwritten = new Unwritten();
  readonly usage: UsageLog;
  readonly vault: VaultStore;
  readonly webhooks: WebhookServer;
  private readonly clock: DueClock;
  /**
   * Starts with the object and runs until `close` clears it.
   */
  private readonly tidying = setInterval(tidyDueFile, TIDYING_INTERVAL_MS);

  constructor(readonly dataDir: string) {
    const folder = join(dataDir, STATE_FOLDER);
    // Opened first, because the task, usage and schedule stores below are handed its
    // `reportDamage`.
    this.feedback = new FeedbackStore(folder);
    // Taken off its object and passed around as a bare function, so it has to work without `this`.
    const { reportDamage } = this.feedback;
    this.artifacts = new ArtifactStore(join(folder, 'artifacts'));
    // Attachments and the projects' own folders lie directly in the data directory, beside the
    // state folder and not in it.
    this.attachments = new AttachmentStore(join(dataDir, 'attachments'));
    this.projects = new ProjectStore(folder, join(dataDir, 'projects'));
    this.sessions = new SessionStore(folder);
    this.settings = new SpaceSettings(folder);
    this.spaces = new SpaceStore(folder);
    // The spaces must be open by now, as the id of the default one is read here. The callback
    // names `this.teams`, which is assigned further down, so no agent may be renamed before that.
    // A rename is reported for each group it changes, and then carried into the knowledge of the
    // agent's group; a missing new name counts as an empty one.
    this.agents = new AgentStore(folder, this.spaces.require(null).id, (agent, from) => {
      for (const team of this.teams.renameAgent(agent, from)) {
        this.projectEvents.addOfTeam(team, 'team.member.updated');
      }
      const team = this.teams.findOfAgent(agent.id, agent.spaceId);
      if (team) this.renameRole(team, 'name', from, agent.name ?? '');
    });
    // Settings and agents may still name the scripted provider as it was called earlier. They are
    // brought up to date before the provider store opens.
    for (const part of [this.settings, this.agents]) {
      followUp(() => part.renameProvider(EARLIER_SCRIPTED_PROVIDER, SCRIPTED_PROVIDER));
    }
    this.teams = new TeamStore(folder, (team, from, to) => this.renameRole(team, 'title', from, to));
    this.connectors = new ConnectorStore(folder);
    // The members are looked up at each call, so the names follow later changes to the group. An
    // unknown group has none.
    this.knowledge = new KnowledgeStore(folder, (teamId) =>
      (this.teams.find(teamId)?.members ?? []).map((member) => this.teamWork.namesOf(member)),
    );
    this.extensions = new ExtensionStore(folder);
    this.extensionRows = new ExtensionRows(folder);
    // A renamed provider is renamed in the settings and in the agents as well, since both refer to
    // it by name; otherwise their choice of model would point to nothing.
    this.providers = new ProviderStore(
      dataDir,
      (before) => followFirstModel(this, before),
      (from, to) => {
        this.settings.renameProvider(from, to);
        this.agents.renameProvider(from, to);
      },
      new ModelWindows((guess) => this.settings.usualWindowTokens(guess)),
    );
    // Has to follow the assignment of `this.providers`, as does the next line, which calls a
    // method on it.
    followUp(() => awaitFirstModels(this));
    followUp(() => this.providers.dropForsakenKeys());
    this.awaitedModels = new AwaitedModels(this.providers, () => this.projectEvents.tellOfModels());
    this.services = new ServiceCalls(this.providers);
    this.tasks = new TaskStore(folder, reportDamage);
    this.skillChannels = new JsonList(join(folder, 'skill_channels.json'), {
      noun: { zh: '技能渠道', en: 'Skill channel' },
      idOf: ({ channelId }) => channelId,
    });
    const idOf = ({ id }: IdleRecord) => id;
    this.eventSources = new JsonList(join(folder, 'event_sources.json'), {
      noun: { zh: '事件源', en: 'Event source' },
      idOf,
    });
    this.triggerChannels = new JsonList(join(folder, 'trigger_channels.json'), {
      noun: { zh: '渠道', en: 'Channel' },
      idOf,
    });
    this.usage = new UsageLog(folder, reportDamage);
    this.vault = new VaultStore(folder);
    // Chats and queues need each other. The callback looks up `this.queues` only when a turn ends,
    // which lets the queues be made on the next line.
    this.chats = new ChatService(this, (turn) => this.queues.handleTurnEnd(turn), folder);
    this.queues = new QueueService(this, new QueueStore(folder, this.unwritten));
    // Comes after the queues, because the end of a turn is reported to them.
    this.chats.endUnfinished();
    this.teamSessions = new TeamSessions(folder, this);
    this.schedules = new ScheduleService(folder, this, reportDamage);
    this.triggers = new TriggerService(folder, this);
    // The clock is given the schedules and the triggers themselves, not a way to look them up, so
    // both must exist before it.
    this.clock = new DueClock([this.schedules, this.triggers]);
    this.webhooks = new WebhookServer(folder, (connectorId, secret, path) =>
      findReceiver(this, connectorId, secret, path),
    );
    // The last step, when every field is set. It is the counterpart of `keepCutOffEvents` in
    // `close`.
    readLeftEvents(this);
  }

  /** Keeps what is still under way. */
  close(): void {
    // The clock, the timer and the webhook server stop first, so that they start nothing new while
    // the rest is being saved.
    this.clock.close();
    clearInterval(this.tidying);
    this.webhooks.close();
    keepCutOffEvents(this);
    this.chats.close();
    // Half of the three seconds at most, which leaves the other half for everything else that
    // ending takes.
    tidyGrowingFiles(TIDYING_LIMIT_MS);
  }

  /** Does work that an earlier version or a crash has left, and that nobody waits for. */
  async settle(): Promise<void> {
    // Not awaited: the search for models goes on beside the steps below and does not hold them up.
    void this.awaitedModels.find();
    followUp(() => this.knowledge.keepRoles());
    followUp(() => this.usage.dropImpossibleCounts());
    followUp(() => this.usage.sumUpOlder());
    // One group after another. A failure is logged and the next group still gets its turn, whereas
    // a failure in one of the awaited steps below ends the method and leaves the later ones
    // undone.
    for (const team of this.teams.listDeleted()) await removeTeam(this, team).catch(console.error);
    await this.schedules.settle();
    await this.sessions.removeForgottenChanges();
    // Must come before the cleared words are removed. That step passes over records without
    // compactions, because their figures can still be read only from the words; once noted here,
    // they can be dealt with in the same run.
    await this.sessions.noteEarlierCompactions();
    await removeClearedWords(this);
  }

  /**
   * `by` says whether a member's name or title has changed. Clients are told only if the knowledge
   * store reports that the rename affected something.
   */
  private renameRole(team: StoredTeam, by: keyof MemberNames, from: string, to: string): void {
    if (this.knowledge.renameRole(team.id, by, from, to))
      this.projectEvents.addOfTeam(team, 'team.knowledge.updated');
  }

  /** Whether the id names a project in the eyes of sessions: an agent is the project of its own ones. */
  canOwnSessions(id: string): boolean {
    // The id of a project group does not count here, which is why `awaitNamedFolders` asks for
    // groups separately.
    return id === ASSISTANT_PROJECT_ID || this.projects.has(id) || this.agents.has(id);
  }

  /** The folders of a project; those of a project group and an agent are read like a project's. */
  foldersOf(id: string): ProjectFolders {
    // Used for the assistant, while there is no project, and for agents; groups and projects bring
    // their own folders.
    const ownPath = join(this.dataDir, 'agents', id);
    // The assistant works in the user's first project, as long as there is one.
    if (id === ASSISTANT_PROJECT_ID)
      return this.projects.list()[0] ?? { rootPath: ownPath, linkedDirectories: [] };
    const team = this.teams.find(id);
    if (team) return { rootPath: team.assetFolder, linkedDirectories: [] };
    // Whatever is neither the assistant, a group nor an agent is taken for a project, and an
    // unknown id is left to `require`.
    if (!this.agents.has(id)) return this.projects.require(id);
    // An agent that speaks in its group means the files that the group shares.
    const shared = this.teams.findOfAgent(id, this.agents.require(id).spaceId)?.assetFolder;
    // The agent's own folder stays the root and the group's is linked as a secondary one. Without
    // a group, nothing is linked.
    return {
      rootPath: ownPath,
      linkedDirectories: shared ? [{ path: shared, isPrimary: false }] : [],
    };
  }

  /**
   * Objects by throwing; a plain return means that the work may begin.
   */
  refuseNewWork(session: SessionRecord): void {
    // It may have gone while the message waited.
    this.sessions.require(session.sessionId);
    const team = this.teams.find(this.teamSessions.teamIdOf(session) ?? '');
    // Looking back on its work is a member's own affair.
    if (team && !this.teamSessions.isReflection(session)) refuseWhileDisabled(team);
  }

  /** The conversation with the lead of a project group, and the lead's model; null where the id names no group. */
  findLeadConversation(teamId: string): { session: SessionRecord; model: JsonRecord } | null {
    // An unknown id gives null, so the caller can try it as something else. A group that is
    // disabled or has no lead is refused instead.
    const team = this.teams.find(teamId);
    if (!team) return null;
    refuseWhileDisabled(team);
    const lead = requireLead(team);
    const session = this.teamSessions.conversationOf(team, lead);
    return { session, model: modelTargetOf(this.providers, this.agents.require(lead.agentId)) };
  }

  /** Another member of the session's project group, for work to be done; null when there is none. */
  assignWork(session: SessionRecord, message: string, signal: AbortSignal): Assignment | null {
    // Takes the first colleague of the list. A session without a post in a group has no
    // colleagues, so both cases end in null.
    const post = this.teamWork.postOf(session);
    const [member] = post ? this.teamWork.colleaguesOf(post) : [];
    if (!post || !member) return null;
    // Nothing is assigned yet. The work starts when the caller runs this function, which lets the
    // recipient be shown beforehand.
    const getAnswer = () => this.teamWork.assign(session, post.team, member, message, signal);
    return { recipient: member.agentId, getAnswer };
  }

  /** To be awaited by whatever reaches a conversation. */
  awaitArrival(session: SessionRecord, text?: unknown): Promise<unknown> | undefined {
    // The reading of the folders begins here, while the argument is worked out, and the arrival
    // then waits for it.
    return this.chats.arrivals.waitFor(session, this.awaitNamedFolders(session.projectId, text));
  }

  /** To be awaited before a message is taken: the files that it may name are read at once. */
  awaitNamedFolders(projectId: string, text: unknown): Promise<void> | undefined {
    const isKnown = this.canOwnSessions(projectId) || this.teams.find(projectId);
    if (!isKnown || !String(text).includes('@')) return undefined;
    return awaitFolders(rootsOf(this.foldersOf(projectId)));
  }

  /** Nobody has chosen the files that a webhook or the material of a reflection names. */
  keepMentionedFiles(session: SessionRecord, message: ChatMessage): MentionedFile[] {
    const { projectId, sessionId, title } = session;
    // The wording alone is not enough: in the conversation titled `TALK_TITLE`, a user may type
    // the same opening, and the files named there do count as chosen. In an agent's other
    // sessions, such a message keeps none.
    const isTold = title !== TALK_TITLE && this.agents.has(projectId) && isReflection(message.text);
    const isChosen = message.origin?.originSourceType !== 'connector' && !isTold;
    if (!isChosen || !this.canOwnSessions(projectId)) return [];
    // Tells the attachment side whether the session belongs to a project group.
    const isShared = this.teamSessions.teamIdOf(session) !== undefined;
    return keepMentionedFiles(this.attachments, sessionId, this.foldersOf(projectId), message, isShared);
  }

  /**
   * The name inside is the imported function, not this method, so the call does not go round in a
   * circle.
   */
  chooseAwaited(chosen: ChosenModel): Promise<ChosenModel> | null {
    return chooseAwaited(this, chosen);
  }

  beginAnswers(turn: Turn, actions: AgentActions): Answers {
    return new ModelAnswers(this, turn, actions);
  }

  /**
   * Clearing comes first, since the removal looks for records that are already archived. It is not
   * awaited, and a failure is only logged: `settle` goes over the same records at the next start.
   * For a session that is not the assistant's, the old words stay.
   */
  clearSession(session: SessionRecord): void {
    this.sessions.clear(session);
    removeClearedWords(this).catch(console.error);
  }

  /** Removes a session with everything that belongs to it. */
  removeSession(session: SessionRecord): void {
    // The queue is dropped here and not in `removeSessions`, which is meant for sessions that have
    // nothing waiting.
    this.removeSessions([session]);
    this.queues.drop(session);
  }

  /** Removes sessions for which nothing waits. What tells of them goes last: where this is cut off, they can still be found. */
  removeSessions(sessions: readonly SessionRecord[]): void {
    // Files go before the session records, because the session id is the only key by which they
    // are found.
    for (const { sessionId } of sessions) followUp(() => this.attachments.removeSession(sessionId));
    this.sessions.remove(...sessions);
    followUp(() => this.teamSessions.forgetSessions(sessions));
  }
}
