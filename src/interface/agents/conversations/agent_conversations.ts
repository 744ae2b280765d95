import { atom, map, type ReadableAtom, readonlyType } from 'nanostores';
import { parseRecord } from '../../../shared/api/json_record';
import type { ChatStreamEnvelope } from '../../../shared/api/sessions/types';
import type { createAgentSession } from '../../data/agent_operations';
import type { listSessions } from '../../data/session_operations';
import type { ChatMessage } from '../../messages/records/chat_message';
import type { AgentSessionLane, AgentUnreadStore } from '../../stores/agent_unread_store';
import type { PageStorage } from '../../stores/page_storage';
import { type Renewal, windowNews } from '../../stores/window_news';
import type { AgentsBanner } from '../agents_banner';
import { type AgentChat, createAgentChat } from './agent_chat';
import {
  type AgentSessionRef,
  currentTalk,
  laneOfTitle,
  mainReflectionSession,
  REFLECTION_TITLE,
  sessionsOfLane,
  TALK_TITLE,
  toSessionRefs,
} from './session_lanes';

/**
 * Tells one answer from the next, also after the page was loaded anew: by its turn, and with a mark of its own while it
 * is still being written. Empty for a conversation without an answer.
 */
function latestAnswerMark(messages: readonly ChatMessage[]): string {
  const answer = messages.findLast(({ role }) => role === 'assistant');
  if (!answer) return '';
  const id = answer.turnId || answer.id;
  return answer.status === 'streaming' ? `${id}…` : id;
}

const CHOSEN_KEY = 'tessarin.agent.userSession.v1';
const FRESH_MS = 10_000;
/** So many of an agent's reflections are read. */
const SHOWN_REFLECTIONS = 3;

interface ConversationsSurroundings {
  spaceId: string;
  client: { listSessions: typeof listSessions; createAgentSession: typeof createAgentSession };
  storage: PageStorage;
  unread: AgentUnreadStore;
  isConnected: ReadableAtom<boolean>;
  banner: AgentsBanner;
  /** A turn that this window has started is over. */
  onTurnEnd(agentId: string): void;
}

/** The agent and lane that the user has before him. */
interface ShownLane {
  agentId: string;
  lane: AgentSessionLane;
  /** False while another module of the agent shows. */
  isOpen: boolean;
}

const NOTHING: ShownLane = { agentId: '', lane: 'reflection', isOpen: false };

type SessionsByAgent = Readonly<Record<string, readonly AgentSessionRef[] | undefined>>;

const NO_SESSIONS: readonly AgentSessionRef[] = [];

/** The sessions of a space's agents, and the conversations that are open in them. */
export function createAgentConversations(surroundings: ConversationsSurroundings) {
  const { spaceId, client, storage, unread, isConnected, banner } = surroundings;
  const sessions = map<SessionsByAgent>({});
  const readChosen = () => parseRecord(storage.read(CHOSEN_KEY) ?? '') ?? {};
  const chosen = map<Record<string, unknown>>(readChosen());
  /** Grows when a conversation is opened. */
  const openings = atom(0);
  /** The conversation whose turn is running. */
  const running = atom<AgentChat | null>(null);
  const chats = new Map<string, AgentChat>();
  const reads = new Map<string, { at: number; end: Promise<void> | null }>();
  const agentsBeingRead = atom<ReadonlySet<string>>(new Set());
  let shown = NOTHING;

  const sessionsOf = (agentId: string) => sessions.get()[agentId] ?? NO_SESSIONS;
  const chosenTalk = (agentId: string) => {
    const sessionId = chosen.get()[agentId];
    return currentTalk(sessionsOf(agentId), typeof sessionId === 'string' ? sessionId : undefined);
  };

  function openChat(agentId: string, sessionId: string): AgentChat {
    const known = chats.get(sessionId);
    if (known) return known;
    const title = sessionsOf(agentId).find((session) => session.sessionId === sessionId)?.title ?? '';
    const chat = createAgentChat({
      agentId,
      sessionId,
      lane: laneOfTitle(title) ?? 'user',
      spaceId,
      isConnected,
      banner,
      onTurnEnd: () => surroundings.onTurnEnd(agentId),
    });
    chats.set(sessionId, chat);
    chat.isTurnRunning.listen(() => {
      running.set([...chats.values()].find((each) => each.isTurnRunning.get()) ?? null);
    });
    chat.messages.listen(() => markLanes());
    openings.set(openings.get() + 1);
    return chat;
  }

  /** The conversations of a lane that are open. */
  function chatsOf(agentId: string, lane: AgentSessionLane): AgentChat[] {
    const wanted =
      lane === 'user' ? [chosenTalk(agentId)] : sessionsOfLane(sessionsOf(agentId), 'reflection');
    return wanted.flatMap((session) => (session && chats.get(session.sessionId)) ?? []);
  }

  function markSeen(agentId: string, lane: AgentSessionLane): void {
    for (const chat of chatsOf(agentId, lane)) {
      unread.markSeen(agentId, lane, chat.id, latestAnswerMark(chat.messages.get()));
    }
    unread.setLaneUnread(agentId, lane, false);
  }

  /** Marks the lanes of the shown agent in which something has been said behind the user's back. */
  function markLanes(isSeenElsewhere = false): void {
    const { agentId, isOpen } = shown;
    for (const lane of ['user', 'reflection'] as const) {
      if (isOpen && lane === shown.lane) {
        // Two windows that show the same conversation would answer each other's marks for ever.
        if (!isSeenElsewhere) markSeen(agentId, lane);
        continue;
      }
      const isUnread = chatsOf(agentId, lane).filter(({ id, messages }) => {
        const mark = latestAnswerMark(messages.get());
        if (!unread.hasSeen(agentId, lane, id)) unread.markSeen(agentId, lane, id, mark);
        return mark !== '' && mark !== unread.seenId(agentId, lane, id);
      });
      unread.setLaneUnread(agentId, lane, isUnread.length > 0);
    }
  }

  function choose(agentId: string, sessionId: string): void {
    if (chosen.get()[agentId] === sessionId) return;
    chosen.setKey(agentId, sessionId);
    // Other windows choose for other agents.
    storage.write(CHOSEN_KEY, JSON.stringify({ ...readChosen(), [agentId]: sessionId }));
  }

  function addSession(agentId: string, sessionId: string, title: string): AgentChat {
    const known = sessionsOf(agentId);
    if (!known.some((session) => session.sessionId === sessionId)) {
      const session = { sessionId, title, updatedAtUnixMs: Date.now() };
      sessions.setKey(agentId, [...known, session]);
    }
    return openChat(agentId, sessionId);
  }

  async function createSession(agentId: string, title: string): Promise<AgentChat> {
    const before = chosenTalk(agentId)?.sessionId ?? '';
    const { sessionId } = await client.createAgentSession({ agentId, title, spaceId });
    const chat = addSession(agentId, sessionId, title);
    if (title === TALK_TITLE) {
      windowNews.tellRenewal({ ownerId: agentId, sessionId: before, nextId: sessionId });
    }
    void chat.history.load();
    return chat;
  }

  async function readSessions(agentId: string): Promise<void> {
    const listed = toSessionRefs(await client.listSessions({ projectId: agentId }), agentId);
    sessions.setKey(agentId, listed);
    const shownSessions = [
      chosenTalk(agentId),
      ...sessionsOfLane(listed, 'reflection').slice(-SHOWN_REFLECTIONS),
    ];
    const opened = shownSessions.flatMap((session) => (session ? openChat(agentId, session.sessionId) : []));
    await Promise.all(opened.map((chat) => chat.history.load()));
    markLanes();
  }

  /** Reads an agent's sessions unless that has just been done. */
  function loadAgentSessions(agentId: string, { force = false } = {}): Promise<void> {
    const last = reads.get(agentId);
    if (last?.end && !force) return last.end;
    if (last && !force && performance.now() - last.at < FRESH_MS) return Promise.resolve();
    const read = { at: 0, end: null as Promise<void> | null };
    reads.set(agentId, read);
    const noteReading = () =>
      agentsBeingRead.set(new Set([...reads].flatMap(([id, { end }]) => (end ? id : []))));
    read.end = readSessions(agentId).then(
      () => {
        read.at = performance.now();
        read.end = null;
        noteReading();
      },
      (error) => {
        if (reads.get(agentId) === read) reads.delete(agentId);
        noteReading();
        throw error;
      },
    );
    noteReading();
    return read.end;
  }

  const ownerOf = (sessionId: string) =>
    Object.entries(sessions.get()).find(([, list]) =>
      list?.some((session) => session.sessionId === sessionId),
    )?.[0];

  return {
    sessions: readonlyType(sessions),
    chosen: readonlyType(chosen),
    openings: readonlyType(openings),
    followSeen: () => markLanes(true),
    running: readonlyType(running),
    agentsBeingRead: readonlyType(agentsBeingRead),
    chatsOf,
    loadAgentSessions,
    ownerOf,
    findChat: (sessionId: string) => chats.get(sessionId),

    show(next: ShownLane): void {
      shown = next;
      markLanes();
    },

    /** Shows another conversation with the user. */
    async chooseTalk(agentId: string, sessionId: string): Promise<void> {
      choose(agentId, sessionId);
      await openChat(agentId, sessionId).history.load();
    },

    /** Opens an empty conversation, unless the present one is. */
    async startTalk(agentId: string): Promise<AgentChat> {
      const present = chats.get(chosenTalk(agentId)?.sessionId ?? '');
      const chat = present?.isEmpty() ? present : await createSession(agentId, TALK_TITLE);
      choose(agentId, chat.id);
      return chat;
    },

    /** The conversation that a message of the user goes to. */
    async ensureUserSession(agentId: string): Promise<AgentChat> {
      if (!sessions.get()[agentId]) await loadAgentSessions(agentId);
      const talk = chosenTalk(agentId);
      const chat = talk ? openChat(agentId, talk.sessionId) : await createSession(agentId, TALK_TITLE);
      choose(agentId, chat.id);
      return chat;
    },

    async ensureReflectionSession(agentId: string): Promise<AgentChat> {
      if (!sessions.get()[agentId]) await loadAgentSessions(agentId);
      const session = mainReflectionSession(sessionsOf(agentId));
      return session ? openChat(agentId, session.sessionId) : createSession(agentId, REFLECTION_TITLE);
    },

    /** Hands an envelope to its conversation, which a turn may also open. Answers the agent that it is about. */
    follow(envelope: ChatStreamEnvelope): string | undefined {
      const { sessionId } = envelope;
      const agentId = ownerOf(sessionId);
      if (agentId === undefined) return undefined;
      openChat(agentId, sessionId).follow(envelope);
      return agentId;
    },

    /** The user has begun a conversation in another window. */
    renew({ ownerId, sessionId, nextId }: Renewal): void {
      // Who has never looked at the agent will read what it has.
      if (!sessions.get()[ownerId]) return;
      const goesOn = (chosenTalk(ownerId)?.sessionId ?? '') === sessionId;
      void addSession(ownerId, nextId, TALK_TITLE).history.load();
      // The window that has begun it has also stored the choice.
      if (goesOn) chosen.setKey(ownerId, nextId);
    },

    loseConnection(): void {
      for (const chat of chats.values()) chat.loseConnection();
    },

    stop(): void {
      // Nobody sees the last words of turns that end now.
      shown = NOTHING;
      for (const chat of chats.values()) chat.dispose();
      // The sessions go on while nobody listens, and have to be read anew.
      reads.clear();
    },
  };
}
