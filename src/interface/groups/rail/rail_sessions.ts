/*
 * Works out which sessions belong to whom and what they are called. Sessions are first gathered by
 * agent, with a placeholder for agents that have none; those lists then go through the
 * attribution, which puts topic sessions below the schedule or connector they came from. The label
 * helpers at the end are independent of that path. Nothing here changes the lists it is given.
 */
import type {
  TeamAgentSession,
  TeamConnector,
  TeamMember,
  TeamSchedule,
} from '../../../shared/api/team_records';
import { getRailTexts } from './rail_texts';

/** By agent. */
export type SessionLists = ReadonlyMap<string, readonly TeamAgentSession[]>;

export interface RailResource {
  kind: 'schedule' | 'connector';
  id: string;
}

/**
 * The kind is part of the key, so a schedule and a connector that share an id stay apart:
 * schedule:7 and connector:7.
 */
export type ResourceKey = `${RailResource['kind']}:${string}`;
export const resourceKeyOf = ({ kind, id }: RailResource): ResourceKey => `${kind}:${id}`;

/** The one that the conversation of the member uses, else the latest. */
export function findMainSession(
  sessions: readonly TeamAgentSession[],
  activeSessionId?: string,
): TeamAgentSession | undefined {
  // The filter yields a new array, which is why sorting it in place below leaves the caller's list
  // as it was.
  const mains = sessions.filter(({ role }) => role === 'main');
  // Newest first; a session without a time counts as 0 and so goes last.
  const latest = (a: TeamAgentSession, b: TeamAgentSession) =>
    (b.updatedAtUnixMs ?? 0) - (a.updatedAtUnixMs ?? 0);
  // The active session counts only if it is a main one. With a topic active, or an id that is not
  // in the list, the latest main session is taken, and without main sessions the result is
  // undefined.
  return mains.find(({ sessionId }) => sessionId === activeSessionId) ?? mains.sort(latest)[0];
}

/** A group may have thousands of sessions. */
function addTo<Key, Item>(lists: Map<Key, Item[]>, key: Key, item: Item): void {
  const list = lists.get(key);
  if (list) list.push(item);
  else lists.set(key, [item]);
}

/** Every member's agent gets a list: without sessions one that holds the place of the main one. */
export function listSessions(
  members: readonly TeamMember[],
  sessions: readonly TeamAgentSession[],
  placeholderOf: (member: TeamMember) => TeamAgentSession,
): SessionLists {
  const found = new Map<string, TeamAgentSession[]>();
  // One pass groups all sessions, so that no member has to search the whole list. Those without an
  // agent gather under the empty key, where members without an agent look too.
  for (const session of sessions) addTo(found, session.agentId ?? '', session);
  return new Map(
    members.map((member) => {
      const { agentId = '' } = member;
      return [agentId, found.get(agentId) ?? [placeholderOf(member)]];
    }),
  );
}

export interface LinkedSession {
  session: TeamAgentSession;
  member: TeamMember;
}

/** Which side sessions belong to a job or connector and so stand below it. */
interface SessionAttribution {
  byResource: ReadonlyMap<ResourceKey, readonly LinkedSession[]>;
  resourceKeyBySessionId: ReadonlyMap<string, ResourceKey>;
}

/**
 * The parent session is asked first: connector:c1 yields c1, which counts if that connector is in
 * the set. Otherwise the origin decides. An id that is no longer listed gives undefined, and the
 * session then stands below no resource.
 */
function findResource(
  { parentSessionId, originSourceType, originSourceId }: TeamAgentSession,
  connectorIds: ReadonlySet<string>,
  scheduleIds: ReadonlySet<string>,
): ResourceKey | undefined {
  const parentConnector = /^connector:(.*)$/.exec(parentSessionId ?? '')?.[1];
  if (parentConnector && connectorIds.has(parentConnector)) return `connector:${parentConnector}`;
  const origin = originSourceId ?? '';
  if (originSourceType === 'connector' && connectorIds.has(origin)) return `connector:${origin}`;
  if (originSourceType === 'schedule' && scheduleIds.has(origin)) return `schedule:${origin}`;
  return undefined;
}

const isAtWork = ({ status }: TeamAgentSession) => status === 'running' || status === 'waiting_lease';

export function attributeSessions(
  members: readonly TeamMember[],
  lists: SessionLists,
  schedules: readonly TeamSchedule[],
  connectors: readonly TeamConnector[],
  shownSessionId?: string,
): SessionAttribution {
  const connectorIds = new Set(connectors.map(({ id }) => id));
  const scheduleIds = new Set(schedules.map(({ id }) => id));
  const byResource = new Map<ResourceKey, LinkedSession[]>();
  const resourceKeyBySessionId = new Map<string, ResourceKey>();
  for (const member of members) {
    for (const session of lists.get(member.agentId ?? '') ?? []) {
      const { sessionId } = session;
      // Members may share an agent and so a list. The first member to reach a session keeps it,
      // and it is not listed twice.
      if (session.role !== 'topic' || resourceKeyBySessionId.has(sessionId)) continue;
      const key = findResource(session, connectorIds, scheduleIds);
      if (!key) continue;
      // Recorded before the check for empty sessions, so a session left out of the rows can still
      // be traced to its resource.
      resourceKeyBySessionId.set(sessionId, key);
      // An unknown hasMessages does not count as empty. Empty sessions are still listed while they
      // are at work or are the one on show.
      const isIdleAndEmpty = session.hasMessages === false && !isAtWork(session);
      if (isIdleAndEmpty && sessionId !== shownSessionId) continue;
      addTo(byResource, key, { session, member });
    }
  }
  return { byResource, resourceKeyBySessionId };
}

export function sessionLabel({ role, title = '' }: TeamAgentSession): string {
  const texts = getRailTexts();
  if (role === 'main') return texts.mainSession;
  // The daemon marks reflections by these words, whatever the language.
  if (role === 'reflection') return title.replace(/^每日反思/, texts.reflection);
  // Takes the marker off the end alone: 'Weekly report SubSession' becomes 'Weekly report'.
  return title.replace(/\s*\bSubSession$/, '');
}

/**
 * Names go into a regular expression below, where a dot or bracket would otherwise act as syntax.
 */
const escapePattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** A post often repeats who holds it. */
export function stripNameFromTitle(title = '', name = ''): string {
  const post = title.trim();
  const literal = escapePattern(name.trim());
  // With an empty name the pattern would still match a leading separator and cut it from the post.
  if (!literal) return post;
  // For the name Ada, 'Ada · Editor' and 'Editor - Ada' both give 'Editor', and 'Ada' alone gives
  // an empty string. 'Adam' stays whole, since a separator or the end must follow the name. Case
  // does not matter.
  return post.replace(new RegExp(`^${literal}(?:\\s*[·-]\\s*|$)|\\s*[·-]\\s*${literal}$`, 'i'), '');
}
