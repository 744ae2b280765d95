import { atom, computed, readonlyType } from 'nanostores';
import type { Team, TeamAnswer } from '../../shared/api/team_records';
import { pastTime } from '../../shared/past_time';
import { createSeenIdStore, type SeenIdStore } from './seen_id_store';
import { keepSameEntries } from './share_unchanged';

/** By session, the project group that it belongs to. */
export type GroupsBySession = Readonly<Record<string, string>>;

/** So long a window has to tell the others that the user has an answer before him. */
const NOTICE_MS = 1000;

/** The conversations of project groups in which something was last said after the user last had them before him. */
export function createProjectUnreadStore(seenIds: SeenIdStore) {
  const teams = atom<readonly Team[]>([]);
  const waitingSessions = atom<GroupsBySession>({});
  /** Until when this window has shown each conversation: without end as long as it does. */
  const sights = atom<ReadonlyMap<string, number>>(new Map());
  /** As far as the marks have come. */
  const now = atom(Date.now());
  let timer: ReturnType<typeof setTimeout> | undefined;

  function isSeen(sessionId: string, saidAt: number): boolean {
    const until = sights.get().get(sessionId);
    return until === Number.POSITIVE_INFINITY || pastTime(until) >= saidAt;
  }

  /** By session, with what notes that it was read. Earlier versions have kept ids there, which are no times. */
  const listUnread = () =>
    teams
      .get()
      .flatMap(({ id, latestAnswers = [] }) =>
        latestAnswers
          .map((answer: TeamAnswer) => ({ ...answer, teamId: id, key: `${id}:${answer.ownerId}` }))
          .filter(({ key, answeredAtUnixMs }) => answeredAtUnixMs > pastTime(Number(seenIds.seenId(key)))),
      );

  /** For the other windows, and those to come. */
  function noteSeen(): void {
    for (const { key, sessionId, answeredAtUnixMs } of listUnread())
      if (isSeen(sessionId, answeredAtUnixMs)) seenIds.markSeen(key, String(answeredAtUnixMs));
  }

  function setSight(sessionId: string, until: number): void {
    sights.set(new Map(sights.get()).set(sessionId, until));
    noteSeen();
  }

  let known: GroupsBySession = {};
  const unreadSessions = computed([now, waitingSessions, teams, sights, seenIds.seen], (time, waiting) => {
    const answered = listUnread().filter(
      ({ sessionId, answeredAtUnixMs }) =>
        answeredAtUnixMs <= time - NOTICE_MS && !isSeen(sessionId, answeredAtUnixMs),
    );
    // Whoever waits for an answer speaks now, whenever that is.
    const asking = Object.entries(waiting).filter(
      ([sessionId]) => !isSeen(sessionId, Number.POSITIVE_INFINITY),
    );
    const entries = answered.map(({ sessionId, teamId }): [string, string] => [sessionId, teamId]);
    known = keepSameEntries(known, Object.fromEntries([...entries, ...asking]));
    return known;
  });

  return {
    unreadSessions,
    unreadTeams: computed(unreadSessions, (sessions) => new Set(Object.values(sessions))),
    /** Somebody waits there for the user, also where no conversation of a member shows it. */
    waitingSessions: readonlyType(waitingSessions),

    setTeams(next: readonly Team[]): void {
      clearTimeout(timer);
      timer = setTimeout(() => now.set(Date.now()), NOTICE_MS);
      now.set(Date.now());
      teams.set(next);
      noteSeen();
    },

    setWaiting: (sessions: GroupsBySession) =>
      waitingSessions.set(keepSameEntries(waitingSessions.get(), sessions)),

    /** The user has the conversation before him, until the returned function is called. */
    show(sessionId: string): () => void {
      setSight(sessionId, Number.POSITIVE_INFINITY);
      return () => setSight(sessionId, Date.now());
    },

    forgetTeam: (teamId: string) => seenIds.removeByPrefix(teamId && `${teamId}:`),
  };
}

export const projectUnreadStore = createProjectUnreadStore(
  createSeenIdStore('tessarin:project-unread-seen:v1'),
);
