import { useStore } from '@nanostores/react';
import { memo, useMemo } from 'react';
import type { TeamAgentSession, TeamMember } from '../../../shared/api/team_records';
import { useDrawnParts } from '../../design/drawn_parts';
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

/** Somebody waits for the user in one of the sessions. */
export function WaitingMark({ sessionIds }: { sessionIds: readonly string[] }) {
  const waiting = useStore(projectUnreadStore.waitingSessions);
  const { asks } = useWorkTexts();
  if (!sessionIds.some((id) => waiting.has(id))) return null;
  return <span className="shrink-0 text-2xs text-warning-foreground-aa">{asks}</span>;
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
      <WaitingMark sessionIds={[session.sessionId]} />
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
        // What lies beyond its edge isn't drawn, as the ring of a row that has the focus would.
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
