import { useStore } from '@nanostores/react';
import { memo, useMemo } from 'react';
import type { TeamAgentSession, TeamMember } from '../../../shared/api/team_records';
import { useDrawnParts } from '../../design/drawn_parts';
import { UnreadIndicator } from '../../design/unread_indicator';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { useWorkTexts } from '../work_texts';
import type { RailController } from './rail_controller';
import { RailRow } from './rail_row';

export interface SessionRowProps {
  controller: Pick<RailController, 'showSession'>;
  session: TeamAgentSession;
  member: TeamMember;
  label: string;
  tip?: string;
  shownSessionId?: string;
}

/** Something is new to the user in one of the sessions, or somebody waits for him there. */
export function SessionMarks({ sessionIds }: { sessionIds: readonly string[] }) {
  const unread = useStore(projectUnreadStore.unreadSessions);
  const waiting = useStore(projectUnreadStore.waitingSessions);
  const { asks } = useWorkTexts();
  return (
    <>
      <UnreadIndicator size={8} show={sessionIds.some((id) => id in unread)} />
      {sessionIds.some((id) => id in waiting) && (
        <span className="shrink-0 text-2xs text-warning-foreground-aa">{asks}</span>
      )}
    </>
  );
}

export const SessionRow = memo(function SessionRow({
  controller,
  session,
  member,
  label,
  tip,
  shownSessionId,
}: SessionRowProps) {
  return (
    <RailRow
      isNested
      testid={`agent-session-${session.sessionId}`}
      tip={tip}
      isCurrent={session.sessionId === shownSessionId}
      onClick={() => controller.showSession(session, member)}
    >
      <span className="min-w-none flex-1 truncate">{label}</span>
      <SessionMarks sessionIds={[session.sessionId]} />
    </RailRow>
  );
});

type RowOfSession = Omit<SessionRowProps, 'controller' | 'shownSessionId'>;

interface SessionRowsProps extends Pick<SessionRowProps, 'controller' | 'shownSessionId'> {
  rows: readonly RowOfSession[];
}

const ROWS_IN_PART = 100;
/** With the gap below it. */
const ROW_HEIGHT = 28;

const RowsOfPart = memo(function RowsOfPart({ rows, ...shared }: SessionRowsProps) {
  return rows.map((row) => <SessionRow key={row.session.sessionId} {...row} {...shared} />);
});

/**
 * A job has thousands of runs before long. The first and the last are there at once, the others as soon as the page has time,
 * and only those in sight are laid out.
 */
export function SessionRows({ rows, controller, shownSessionId }: SessionRowsProps) {
  // From the end, since new runs come first: those that are there stay in their part.
  const parts = useMemo(() => {
    const count = Math.ceil(rows.length / ROWS_IN_PART);
    return Array.from({ length: count }, (_part, index) => {
      const end = rows.length - (count - index - 1) * ROWS_IN_PART;
      return rows.slice(Math.max(0, end - ROWS_IN_PART), end);
    });
  }, [rows]);
  const { isDrawn } = useDrawnParts(parts.length);
  return parts.map((part, index) => {
    const height = part.length * ROW_HEIGHT;
    const holdsShown = part.some(({ session }) => session.sessionId === shownSessionId);
    return (
      <div
        key={parts.length - index}
        // Nothing beyond its edge is drawn, so the ring around a focused row needs room inside.
        className="-m-micro flex flex-col gap-micro p-micro [content-visibility:auto]"
        style={{ containIntrinsicHeight: `auto ${height}px` }}
      >
        {isDrawn(index) ? (
          <RowsOfPart
            rows={part}
            controller={controller}
            shownSessionId={holdsShown ? shownSessionId : undefined}
          />
        ) : (
          <div style={{ height }} />
        )}
      </div>
    );
  });
}
