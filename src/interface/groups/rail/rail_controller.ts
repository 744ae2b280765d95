/*
 * Keeps the state of a project group's rail and decides which conversation, job or connector comes
 * on show. Lists of sessions arrive through the subscription made by open(), are sorted by agent
 * into a nanostores map, and may correct the conversation on the page, which lives outside and is
 * reached through callbacks. What the user opens goes through show or selectResource, and both
 * raise a shared counter. Slow operations note that counter before they wait and navigate
 * afterwards if it hasn't moved. Saves and removals go to the client first, then to the local
 * record list, and then start a fresh read.
 */
import { map, readonlyType } from 'nanostores';
import type {
  ConnectorEvent,
  ScheduleRun,
  Team,
  TeamAgentSession,
  TeamConnector,
  TeamConnectorInput,
  TeamMember,
  TeamSchedule,
  TeamScheduleInput,
} from '../../../shared/api/team_records';
import { withOwnChanges } from '../../data/own_changes';
import type * as teamOperations from '../../data/team_operations';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import type { LiveRead } from '../../stores/live_read';
import { createRecordList } from '../../stores/record_list';
import { keepSameItems } from '../../stores/share_unchanged';
import { leadOf, ownerKeyOf } from '../../team_store/group_state';
import { connectorInput, scheduleInput } from '../job_inputs';
import { describeMainSession, isPlaceholder } from '../main_session';
import { leadFirst } from '../settings/roster';
import type { GroupConversation } from '../work_view';
import {
  attributeSessions,
  findMainSession,
  listSessions,
  type RailResource,
  type ResourceKey,
  resourceKeyOf,
  type SessionLists,
} from './rail_sessions';
import { getRailTexts } from './rail_texts';

/**
 * Contains the resource kinds as they are, so that a kind can be set as the filter directly after
 * saving.
 */
export type RailFilter = 'all' | 'goal' | RailResource['kind'] | 'member';

/**
 * Exists from the request until the removal is cancelled or succeeds. A failure keeps it, with
 * isRemoving false again and the message in error.
 */
interface RemoveTarget {
  resource: RailResource;
  name: string;
  isRemoving: boolean;
  error: string;
}

/**
 * A missing schedule or a null connector means that the editor creates a new one. Otherwise the
 * record is the copy that the user began to edit, which saving needs as the base for comparison.
 */
type RailEditor =
  { kind: 'schedule'; schedule?: TeamSchedule } | { kind: 'connector'; connector: TeamConnector | null };

interface RailState {
  filter: RailFilter;
  /** The job or connector that is on show. */
  resource: RailResource | null;
  /**
   * Lists by agent id. Members without a session get a placeholder entry, so they can be opened
   * too.
   */
  sessions: SessionLists;
  /** Agent ids. */
  expandedMembers: ReadonlySet<string>;
  expandedResources: ReadonlySet<ResourceKey>;
  removal: RemoveTarget | null;
  editor: RailEditor | null;
}

/**
 * Takes the signatures from the real operations, so the compiler notices when they drift apart,
 * while tests can pass a fake.
 */
export type RailClient = Pick<
  typeof teamOperations,
  | 'listTeamSchedules'
  | 'upsertTeamSchedule'
  | 'removeTeamSchedule'
  | 'triggerTeamSchedule'
  | 'listTeamConnectors'
  | 'upsertTeamConnector'
  | 'removeTeamConnector'
  | 'ensureTeamConnectorSession'
>;

interface RailSurroundings {
  client: RailClient;
  /** Those of the group. */
  sessions: Pick<LiveRead<readonly TeamAgentSession[]>, 'known' | 'read'>;
  /**
   * A function, because the members can change while the controller lives.
   */
  getTeam(): Team;
  /** The conversation on the page, also while a job or connector covers it. */
  getConversation(): GroupConversation;
  /**
   * For what the user asked for, in contrast to correctConversation.
   */
  showConversation(conversation: GroupConversation): void;
  /** Shows another conversation that the user hasn't asked for: nobody is moved to another tab or page by it. */
  correctConversation(conversation: GroupConversation): void;
  activeSessionIdFor(ownerKey: string): string | undefined;
  isUnread(sessionId: string): boolean;
}

/** Equal for the same conversation, however often the page describes it anew. */
export const conversationKeyOf = (conversation: GroupConversation): string =>
  JSON.stringify([
    conversation.type,
    conversation.type === 'agent' && conversation.memberId,
    conversation.type === 'session' && conversation.session.sessionId,
  ]);

/**
 * Returns a new set, so the store gets a changed reference and the old state stays as it was. The
 * delete answers false for an item that wasn't there, which is then added.
 */
const toggled = <Item>(items: ReadonlySet<Item>, item: Item): ReadonlySet<Item> => {
  const next = new Set(items);
  if (!next.delete(item)) next.add(item);
  return next;
};

/** The rail of a project group: its rows, and the conversations that they open. */
export function createRailController(surroundings: RailSurroundings) {
  const { client, getTeam, getConversation, showConversation, correctConversation, activeSessionIdFor } =
    surroundings;
  const { known: knownSessions, read: readSessions } = surroundings.sessions;
  // Read once: a controller stays with one group, and another group needs its own.
  const teamId = getTeam().id;
  const schedules = createRecordList({ zh: '定时任务', en: 'the scheduled tasks' }, () =>
    client.listTeamSchedules(teamId),
  );
  const connectors = createRecordList({ zh: '连接器', en: 'the connectors' }, () =>
    client.listTeamConnectors(teamId),
  );
  // Lets reload, retry, save and remove pick the record list by the resource's kind.
  const listOf = { schedule: schedules, connector: connectors };
  const state = map<RailState>({
    filter: 'all',
    resource: null,
    sessions: new Map(),
    expandedMembers: new Set(),
    expandedResources: new Set(),
    removal: null,
    editor: null,
  });
  const change = changerOf(state);
  // Set by the function that open() returns, so that operations still under way don't navigate
  // after the rail is gone.
  let isClosed = false;
  /** Grows with everything that the user opens: what comes back later leads nowhere then. */
  let navigations = 0;

  let latestMembers: readonly TeamMember[] = [];
  const members = () => {
    latestMembers = keepSameItems(latestMembers, leadFirst(getTeam().members));
    return latestMembers;
  };
  const activeSessionOf = (member: TeamMember) => activeSessionIdFor(ownerKeyOf(getTeam(), member));
  const placeholderOf = (member: TeamMember) => describeMainSession(teamId, member, activeSessionOf(member));
  const sessionsOf = (agentId = '') => state.get().sessions.get(agentId) ?? [];
  // Falls back to a placeholder, so callers get a session to show even when the member has none
  // yet.
  const mainSessionOf = (member: TeamMember) =>
    findMainSession(sessionsOf(member.agentId), activeSessionOf(member)) ?? placeholderOf(member);

  // Call it before the first await, since it remembers the counter of that moment. If the count
  // was 3 and the user opens something meanwhile, it is 4 and the returned function answers false.
  function watchNavigation(): () => boolean {
    const own = navigations;
    return () => !isClosed && navigations === own;
  }

  // Clearing the resource matters as much as the conversation, which a job or connector would
  // otherwise keep covered.
  function show(conversation: GroupConversation): void {
    navigations += 1;
    change({ resource: null });
    showConversation(conversation);
  }

  /** Both are stored whole, and another window may have changed the rest since this one has read it. */
  async function saveSchedule(input: TeamScheduleInput, known?: TeamSchedule): Promise<TeamSchedule> {
    // Without a known record, or when it is no longer listed, there is nothing to merge with and
    // the input is stored as given.
    const latest = known && (await client.listTeamSchedules(teamId)).find(({ id }) => id === known.id);
    // Compares three versions: the stored one, the one the user saw and the one the user wants. If
    // the user saw template 'Old' and changed just the name, while 'New' is stored by now, the
    // result has the new name and 'New'. All go through scheduleInput first, so they have the same
    // shape.
    const own = latest
      ? withOwnChanges(scheduleInput(teamId, latest), scheduleInput(teamId, known), input)
      : input;
    const schedule = await client.upsertTeamSchedule(own);
    // Puts the answer into the list at once, so the row needn't wait for the next read.
    schedules.put(schedule);
    return schedule;
  }

  async function saveConnector(
    input: TeamConnectorInput,
    known?: TeamConnector | null,
  ): Promise<TeamConnector> {
    // The same merge as for schedules. Here null as well as undefined stands for a new connector.
    const latest = known && (await client.listTeamConnectors(teamId)).find(({ id }) => id === known.id);
    const own = latest
      ? withOwnChanges(connectorInput(teamId, latest), connectorInput(teamId, known), input)
      : input;
    const connector = await client.upsertTeamConnector(own);
    connectors.put(connector);
    return connector;
  }

  const openDirectChat = () => show({ type: 'principal' });

  // Leaves the conversation on the page alone: it stays underneath and is visible again once the
  // resource is cleared.
  function selectResource(resource: RailResource): void {
    navigations += 1;
    change({ resource });
    // Jobs and connectors may have begun sessions since the last look.
    void readSessions();
  }

  function attribution() {
    const { sessions } = state.get();
    const conversation = getConversation();
    const shownId = conversation.type === 'session' ? conversation.session.sessionId : undefined;
    // Lists that haven't been read yet count as empty. Until they arrive, sessions of jobs and
    // connectors can't be matched with them.
    const [jobs, channels] = [schedules.live.get().value ?? [], connectors.live.get().value ?? []];
    return attributeSessions(members(), sessions, jobs, channels, shownId);
  }

  // Unfolds the member, and for a side session also its job or connector, so that the row of the
  // opened conversation isn't hidden. A session of the member's own has no key, and then the
  // spread adds nothing.
  function showSession(session: TeamAgentSession, member: TeamMember): void {
    const key = attribution().resourceKeyBySessionId.get(session.sessionId);
    const { expandedMembers, expandedResources } = state.get();
    change({
      expandedMembers: new Set(expandedMembers).add(member.agentId ?? ''),
      ...(key && { expandedResources: new Set(expandedResources).add(key) }),
    });
    show({ type: 'session', session });
  }

  /** In the member's own conversations: those of jobs and connectors have their marks there. */
  function unreadOf({ agentId }: TeamMember): TeamAgentSession | undefined {
    const { resourceKeyBySessionId } = attribution();
    return sessionsOf(agentId).find(
      ({ sessionId }) => surroundings.isUnread(sessionId) && !resourceKeyBySessionId.has(sessionId),
    );
  }

  /** Shows the real session in the place of the one that stood for it, and the lead's when its member has left. */
  function replacePlaceholder(): void {
    // A placeholder under an open job or connector is left for later, and real sessions need no
    // replacing.
    const conversation = getConversation();
    if (state.get().resource || conversation.type !== 'session' || !isPlaceholder(conversation.session))
      return;
    const member = members().find(({ id }) => id === conversation.session.memberId);
    if (!member) {
      correctConversation({ type: 'principal' });
      return;
    }
    const main = mainSessionOf(member);
    // Without a real session the member's main one is still the same placeholder, and no
    // correction is needed.
    if (main.sessionId !== conversation.session.sessionId) {
      correctConversation({ type: 'session', session: main });
    }
  }

  /** A run's conversation goes with its record, and all of a job's with the job. */
  function leaveRemoved(
    sessions: readonly TeamAgentSession[],
    before: readonly TeamAgentSession[] | null,
  ): void {
    // Placeholders are skipped, because they are absent from the list by nature and would look
    // removed.
    const conversation = getConversation();
    if (conversation.type !== 'session' || isPlaceholder(conversation.session)) return;
    const { sessionId } = conversation.session;
    // Used on the old and the new list. A session that was in the old one and is missing now was
    // removed. One that is in neither may be new and stays on show. With no old list to compare,
    // being absent is enough to leave.
    const isIn = (list: readonly TeamAgentSession[]) =>
      list.some((session) => session.sessionId === sessionId);
    // A session that has just begun may not be listed yet.
    if (!isIn(sessions) && (!before || isIn(before))) correctConversation({ type: 'principal' });
  }

  /** At the beginning the rail leads to where someone has answered. */
  function openUnread(): void {
    // Looks at main sessions alone, so unread topics and runs don't move the page at the start.
    const member = members().find((each) => surroundings.isUnread(mainSessionOf(each).sessionId));
    const { type } = getConversation();
    // The lead's own conversation is the principal one, so unread messages there lead to it and
    // not to a session.
    if (member?.isLead && type !== 'principal') correctConversation({ type: 'principal' });
    // A session that is already on show isn't replaced by another member's.
    if (!member || member.isLead || type === 'session') return;
    change({ expandedMembers: new Set(state.get().expandedMembers).add(member.agentId ?? '') });
    correctConversation({ type: 'session', session: mainSessionOf(member) });
  }

  /** Every member has a conversation, though perhaps not a session yet. */
  function arrangeSessions(): void {
    // With neither a value nor an error the first read is still under way. After a failed one the
    // empty list goes on, so the members appear with their placeholders.
    const { value, error } = knownSessions.get();
    if (!value && !error) return;
    change({ sessions: listSessions(members(), value ?? [], placeholderOf) });
    replacePlaceholder();
  }

  /** The members' sessions at first; only members with topics of their own are unfolded. */
  function beginWithSessions(): void {
    const lists = listSessions(members(), knownSessions.get().value ?? [], placeholderOf);
    // Earlier conversations are many before long, and would push the other members out of sight.
    const isOwnTopic = ({ role, originSourceType }: TeamAgentSession) =>
      role === 'topic' && !originSourceType;
    // Runs carry an originSourceType and main sessions another role, so a member who has nothing
    // else stays folded.
    const busy = [...lists].filter(([, sessions]) => sessions.some(isOwnTopic));
    change({ sessions: lists, expandedMembers: new Set(busy.map(([agentId]) => agentId)) });
    openUnread();
  }

  return {
    state: readonlyType(state),
    schedules: schedules.live,
    connectors: connectors.live,
    attribution,

    // May be called again after closing, as it resets isClosed. The function it returns ends the
    // subscription and has to be called when the rail goes away.
    open(): () => void {
      isClosed = false;
      // Taken before subscribing, since a nanostores subscription calls back at once with the
      // current value.
      const isUndisturbed = watchNavigation();
      let isFirst = true;
      let before: readonly TeamAgentSession[] | null = null;
      const stop = knownSessions.subscribe(({ value, error }) => {
        if (!value && !error) return;
        // Runs before the old list is overwritten, because it compares the two. On the first list
        // it is skipped if the user has already opened something, which may be too new to be
        // listed.
        if (value && (before || isUndisturbed())) leaveRemoved(value, before);
        before = value;
        // Unfolding and the jump to unread messages happen on the first result alone. Later
        // results refresh the lists without touching what the user has folded, and so does the
        // first if the user was faster.
        if (isFirst && isUndisturbed()) beginWithSessions();
        else arrangeSessions();
        isFirst = false;
      });
      return () => {
        isClosed = true;
        stop();
      };
    },

    /** Members have come or gone, or begun a conversation. */
    arrangeSessions,

    /** The page has opened another conversation by itself. */
    followConversation(): void {
      // Doesn't raise the counter, which is why saveFromEditor also compares the conversation
      // itself.
      if (state.get().resource) change({ resource: null });
    },

    setFilter: (filter: RailFilter) => change({ filter }),
    toggleMember: (agentId: string) =>
      change({ expandedMembers: toggled(state.get().expandedMembers, agentId) }),
    toggleResource: (resource: RailResource) =>
      change({ expandedResources: toggled(state.get().expandedResources, resourceKeyOf(resource)) }),
    reload: (kind: RailResource['kind']) => listOf[kind].read(),
    retry: (kind: RailResource['kind']) => listOf[kind].retry(),

    selectResource,
    openDirectChat,
    showSession,
    /** Opens the conversation with something new, else the member's main one. */
    openMemberMain: (member: TeamMember) => showSession(unreadOf(member) ?? mainSessionOf(member), member),
    // Goes straight to the main session and, unlike openMemberMain, ignores unread ones.
    openLeadSession(): void {
      const lead = leadOf(getTeam());
      if (lead) showSession(mainSessionOf(lead), lead);
    },

    /** The session in which a run was done or an event was handled. */
    openTrace({ traceSessionId, traceAgentId }: ScheduleRun | ConnectorEvent): void {
      // A trace without an agent is taken to be the lead's.
      const agentId = traceAgentId || leadOf(getTeam())?.agentId;
      if (!traceSessionId || !agentId) return;
      // The session may be missing from the lists read so far. A minimal record with the traced id
      // is then enough to open it.
      const session = sessionsOf(agentId).find(({ sessionId }) => sessionId === traceSessionId) ?? {
        sessionId: traceSessionId,
        teamId,
        agentId,
        role: 'topic',
        title: getRailTexts().linkedSession,
        status: 'idle',
        createdAtUnixMs: 0,
        updatedAtUnixMs: 0,
      };
      const member = members().find((each) => each.agentId === agentId);
      if (member) showSession(session, member);
      else show({ type: 'session', session });
    },

    async openConnectorSession(connectorId: string): Promise<void> {
      // Noted before the wait, since the client may first have to provide the session.
      const isUndisturbed = watchNavigation();
      const agentId = leadOf(getTeam())?.agentId ?? '';
      const key: ResourceKey = `connector:${connectorId}`;
      const { resourceKeyBySessionId } = attribution();
      // A session already listed for this connector is reused, which spares the request.
      const known = sessionsOf(agentId).find(
        ({ sessionId }) => resourceKeyBySessionId.get(sessionId) === key,
      );
      const session = known ?? (await client.ensureTeamConnectorSession(teamId, connectorId));
      const { resource, sessions, expandedResources } = state.get();
      // The user must still be on this same connector. Otherwise a late answer would pull them
      // away from what they opened since.
      if (!isUndisturbed() || !resource || resourceKeyOf(resource) !== key) return;
      if (!known) {
        // A read may have brought the same session in the meantime, so that entry is dropped
        // before the new one goes to the front. Otherwise it would be listed twice.
        const others = sessionsOf(session.agentId).filter(({ sessionId }) => sessionId !== session.sessionId);
        change({ sessions: new Map(sessions).set(session.agentId ?? '', [session, ...others]) });
      }
      change({ expandedResources: new Set(expandedResources).add(key) });
      show({ type: 'session', session });
    },

    async triggerSchedule({ id }: TeamSchedule): Promise<ScheduleRun> {
      // If this fails, the error goes to the caller and no reads are started. On success the reads
      // run in the background and the run is returned without waiting for them.
      const run = await client.triggerTeamSchedule(teamId, id);
      void schedules.read();
      void readSessions();
      return run;
    },

    async changeSchedule(schedule: TeamSchedule, changes: Partial<TeamScheduleInput>): Promise<void> {
      // The changes are laid over the copy that the caller saw, and that copy is passed along as
      // the base. So { enabled: false } pauses the job without undoing edits stored elsewhere.
      await saveSchedule(scheduleInput(teamId, { ...schedule, ...changes }), schedule);
      void schedules.read();
    },

    async changeConnector(connector: TeamConnector, changes: Partial<TeamConnectorInput>): Promise<void> {
      await saveConnector(connectorInput(teamId, { ...connector, ...changes }), connector);
      void connectors.read();
    },

    openEditor: (editor: RailEditor) => change({ editor }),
    closeEditor: () => change({ editor: null }),

    /** Stores what the open editor gives, and shows it unless the user has gone elsewhere meanwhile. */
    async saveFromEditor(input: TeamScheduleInput | TeamConnectorInput): Promise<void> {
      const isUndisturbed = watchNavigation();
      const { editor } = state.get();
      // Editor, counter and conversation are all noted before the save, to tell afterwards what
      // has changed while it ran.
      const conversation = conversationKeyOf(getConversation());
      let resource: RailResource;
      // The two inputs are told apart by scheduleExpr. If saving fails, the error leaves the
      // method here and the editor stays open with the user's entries.
      if ('scheduleExpr' in input) {
        const known = editor?.kind === 'schedule' ? editor.schedule : undefined;
        resource = { kind: 'schedule', id: (await saveSchedule(input, known)).id };
      } else {
        const known = editor?.kind === 'connector' ? editor.connector : undefined;
        resource = { kind: 'connector', id: (await saveConnector(input, known)).id };
      }
      void listOf[resource.kind].read();
      // Compares by identity: if the user has closed this editor or opened another one, neither
      // that editor nor the page is touched.
      if (isClosed || state.get().editor !== editor) return;
      change({ editor: null });
      if (!isUndisturbed() || conversationKeyOf(getConversation()) !== conversation) return;
      const { filter } = state.get();
      // A new record could be hidden by the current filter, for example a job under 'connector',
      // so the filter follows its kind. An edited record has an id and leaves the filter alone.
      if (!input.id && filter !== 'all') change({ filter: resource.kind });
      selectResource(resource);
    },

    requestRemove(resource: RailResource, name: string): void {
      // One removal at a time: a second request is ignored while the first is still open.
      if (!state.get().removal) change({ removal: { resource, name, isRemoving: false, error: '' } });
    },

    cancelRemove(): void {
      // A removal already sent to the client can't be called back, so the question stays until the
      // answer comes.
      if (!state.get().removal?.isRemoving) change({ removal: null });
    },

    /** Answers whether it is gone. */
    async confirmRemove(): Promise<boolean> {
      const { removal } = state.get();
      // Keeps a second confirmation from sending the request twice.
      if (!removal || removal.isRemoving) return false;
      const { kind, id } = removal.resource;
      change({ removal: { ...removal, isRemoving: true, error: '' } });
      const isUndisturbed = watchNavigation();
      try {
        const remove = kind === 'schedule' ? client.removeTeamSchedule : client.removeTeamConnector;
        // The client may also refuse by answering false. Throwing sends that down the same path as
        // a failed request.
        if (!(await remove(teamId, id))) throw new Error(getRailTexts().removeFailed[kind]);
      } catch (error) {
        const text = formatErrorMessage(error, String(error));
        change({ removal: { ...removal, isRemoving: false, error: text } });
        return false;
      }
      // Read after the wait, because the user may have opened something else during the removal.
      const { resource } = state.get();
      listOf[kind].remove(id);
      void listOf[kind].read();
      // The reports of a job have gone with it.
      void readSessions();
      // The page moves to the lead's chat just when the removed item is still on show. Otherwise
      // the user stays where they are.
      if (isUndisturbed() && resource?.kind === kind && resource.id === id) openDirectChat();
      change({ removal: null });
      return true;
    },
  };
}

export type RailController = ReturnType<typeof createRailController>;
