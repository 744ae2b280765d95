/*
 * Finds the sessions whose project can no longer own them, archived ones included, adds up the
 * messages and bytes they hold, and removes them unless the call is a dry run.
 */
import type { RouteTable } from '../wire/method_table';
import type { SessionRecord } from './session_records';
import type { SessionStore } from './session_store';

interface Parts {
  canOwnSessions(projectId: string): boolean;
  removeSession(session: SessionRecord): void;
  sessions: SessionStore;
}

/** Sessions whose project is gone: nobody can reach them any more. */
function orphans(daemon: Parts): SessionRecord[] {
  return daemon.sessions.all().filter((session) => !daemon.canOwnSessions(session.projectId));
}

export const sessionRoutes: RouteTable<Parts> = {
  async 'POST /api/v1/sessions/gc'(daemon, call) {
    // Only an explicit false deletes: a body without dryRun gives undefined !== false, so it
    // merely counts.
    const isDryRun = (await call.json()).dryRun !== false;
    const sessions = orphans(daemon);
    const report = {
      dryRun: isDryRun,
      deletedSessions: sessions.length,
      deletedMessages: 0,
      reclaimedBytes: 0,
    };
    for (const session of sessions) {
      // Measured before the removal, which takes the history away; one that can't be read counts
      // as 0 messages.
      report.deletedMessages += daemon.sessions.findHistory(session)?.messages.length ?? 0;
      report.reclaimedBytes += daemon.sessions.historyBytes(session);
      if (!isDryRun) daemon.removeSession(session);
    }
    return report;
  },
};
