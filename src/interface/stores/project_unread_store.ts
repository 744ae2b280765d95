import { atom, computed, readonlyType } from 'nanostores';
import { createSeenIdStore, type SeenIdStore } from './seen_id_store';

/** A conversation inside a project group: the lead's, or that of the member with this id. */
export type UnreadLane = 'principal' | (string & {});

const NO_LANES: ReadonlySet<UnreadLane> = new Set();

/** Conversations of project groups in which someone has answered since the user last looked. */
export function createProjectUnreadStore(seenIds: SeenIdStore) {
  const unreadLanes = atom<ReadonlyMap<string, ReadonlySet<UnreadLane>>>(new Map());
  /** Groups as a whole at which the user has looked since their last new answer. */
  const seenTeams = atom<ReadonlySet<string>>(new Set());
  const unreadTeams = computed([unreadLanes, seenTeams], (lanes, seen) => {
    const teamIds = [...lanes].filter(([teamId, { size }]) => size > 0 && !seen.has(teamId));
    return new Set(teamIds.map(([teamId]) => teamId));
  });
  /** By session, with its group: somebody waits there for the user, also where no conversation of a member shows it. */
  const waitingSessions = atom<ReadonlyMap<string, string>>(new Map());
  const seenKey = (teamId: string, lane: UnreadLane) => `${teamId}:${lane}`;
  const lanesOf = (teamId: string) => unreadLanes.get().get(teamId) ?? NO_LANES;

  function setTeamSeen(teamId: string, isSeen: boolean): void {
    if (seenTeams.get().has(teamId) === isSeen) return;
    const next = new Set(seenTeams.get());
    if (isSeen) next.add(teamId);
    else next.delete(teamId);
    seenTeams.set(next);
  }

  return {
    /** By group. */
    unreadLanes: readonlyType(unreadLanes),
    /** The groups in which an answer is new. */
    unreadTeams,
    waitingSessions: readonlyType(waitingSessions),
    /** The groups that carry a mark: looking at one doesn't end what waits in it. */
    markedTeams: computed(
      [unreadTeams, waitingSessions],
      (unread, waiting) => new Set([...unread, ...waiting.values()]),
    ),
    anyUnread: computed(
      [unreadLanes, waitingSessions],
      (lanes, waiting) => waiting.size > 0 || [...lanes.values()].some(({ size }) => size > 0),
    ),

    seenElsewhere: seenIds.seenElsewhere,
    seenId: (teamId: string, lane: UnreadLane) => seenIds.seenId(seenKey(teamId, lane)),
    hasSeen: (teamId: string, lane: UnreadLane) => seenIds.hasSeen(seenKey(teamId, lane)),
    markSeen: (teamId: string, lane: UnreadLane, messageId: string) =>
      seenIds.markSeen(seenKey(teamId, lane), messageId),

    memberUnread: (teamId: string, lane: UnreadLane) => lanesOf(teamId).has(lane),
    teamUnread: (teamId: string) => unreadTeams.get().has(teamId),

    setMemberUnread(teamId: string, lane: UnreadLane, isUnread: boolean): void {
      if (lanesOf(teamId).has(lane) === isUnread) return;
      const lanes = new Set(lanesOf(teamId));
      if (isUnread) lanes.add(lane);
      else lanes.delete(lane);
      unreadLanes.set(new Map(unreadLanes.get()).set(teamId, lanes));
      if (isUnread) setTeamSeen(teamId, false);
    },

    setWaiting(teamIdBySession: ReadonlyMap<string, string>): void {
      const known = waitingSessions.get();
      const isSame =
        known.size === teamIdBySession.size &&
        [...teamIdBySession].every(([sessionId, teamId]) => known.get(sessionId) === teamId);
      if (!isSame) waitingSessions.set(teamIdBySession);
    },

    /** The marks of its conversations stay, the group's own goes until someone answers anew. */
    markTeamSeen: (teamId: string) => setTeamSeen(teamId, true),

    forgetTeam(teamId: string): void {
      if (teamId === '') return;
      if (unreadLanes.get().has(teamId)) {
        unreadLanes.set(new Map([...unreadLanes.get()].filter(([id]) => id !== teamId)));
      }
      setTeamSeen(teamId, false);
      seenIds.removeByPrefix(`${teamId}:`);
    },
  };
}

export const projectUnreadStore = createProjectUnreadStore(
  createSeenIdStore('tessarin:project-unread-seen:v1'),
);
