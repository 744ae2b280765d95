/*
 * Lists the schedules or the connectors of a group, one kind per section, each row with its menu
 * and, when opened, the sessions that came from it. Records come from the controller's store for
 * that kind, sessions from its attribution, and the two meet through the resource key. Selection
 * and expansion live in the controller's state, so rows only read them and report clicks. The
 * session list is memoized with its own comparison, because the arrays it gets may be new while
 * their contents are not.
 */
import { useStore } from '@nanostores/react';
import { Clock, Ellipsis, Plus } from 'lucide-react';
import { memo, useMemo } from 'react';
import type { TeamConnector, TeamSchedule } from '../../../shared/api/team_records';
import { Button } from '../../design/button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { mergeClasses } from '../../design/merge_classes';
import { router } from '../../navigation/router';
import { useShownStore } from '../../stores/use_shown_store';
import { groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { useFormats } from '../../texts/formats';
import { ConnectorIcon } from '../connectors/connector_icon';
import type { RailController } from './rail_controller';
import { RailRow, RailSection, RailToggle } from './rail_row';
import { type LinkedSession, type RailResource, resourceKeyOf, sessionLabel } from './rail_sessions';
import { useRailTexts } from './rail_texts';
import { SessionMarks, SessionRows } from './session_rows';

interface LinkedSessionsProps {
  controller: RailController;
  kind: RailResource['kind'];
  sessions: readonly LinkedSession[];
  shownSessionId?: string;
}

/**
 * Compares the session and the member by identity, not the pair around them: the attribution
 * builds new pairs on each run, which would make equal lists look different. The order counts too.
 * It relies on changed records arriving as new objects; one altered in place would go unnoticed.
 */
const isSameList = (before: readonly LinkedSession[], after: readonly LinkedSession[]): boolean =>
  before.length === after.length &&
  before.every(
    ({ session, member }, index) => session === after[index]?.session && member === after[index]?.member,
  );

/** The sessions below a job or connector. Drawn anew only with news of its own: there may be thousands. */
const LinkedSessions = memo(
  function LinkedSessions({ controller, kind, sessions, shownSessionId }: LinkedSessionsProps) {
    const texts = useRailTexts();
    const { formatMoment } = useFormats();
    // Store news reaches this component through the hook even when the memo comparison finds the
    // props unchanged, so a renamed agent still shows.
    const agents = useStore(groupLiveStore.agents);
    const rows = useMemo(() => {
      /** All of them have the name of the job or connector: runs differ in their time, talks with a channel in who led the group. */
      const labelOf = ({ session, member }: LinkedSession) => {
        // A lone session has nothing to be told apart from, so a general text will do.
        if (sessions.length === 1) return texts.linkedSession;
        const { createdAtUnixMs } = session;
        // The lead is filed under the PRINCIPAL key in this store, other members under their own
        // id. An agent that is not there gives undefined.
        const reader = agents[member.isLead ? PRINCIPAL : member.id]?.name;
        // A schedule without a creation time, or a connector whose agent has no name, leaves this
        // empty, and the session's own label takes its place.
        const difference = kind === 'schedule' ? createdAtUnixMs && formatMoment(createdAtUnixMs) : reader;
        return difference || sessionLabel(session);
      };
      // Runs without a time count as 0 and go to the end. Sorting makes a copy, since the list is
      // shared with the attribution; talks of a connector keep the order in which they came.
      const startOf = ({ session }: LinkedSession) => session.createdAtUnixMs ?? 0;
      /** Runs go by their time, whoever led the group then. */
      const listed =
        kind === 'schedule' ? sessions.toSorted((left, right) => startOf(right) - startOf(left)) : sessions;
      // The tip keeps the title in full, which the label often leaves out. An empty title falls
      // back to the session label.
      return listed.map((linked) => ({
        ...linked,
        label: labelOf(linked),
        tip: linked.session.title || sessionLabel(linked.session),
      }));
    }, [kind, sessions, agents, texts, formatMoment]);
    return <SessionRows controller={controller} rows={rows} shownSessionId={shownSessionId} />;
  },
  ({ sessions: before, ...props }, { sessions: after, ...next }) =>
    isSameList(before, after) &&
    props.kind === next.kind &&
    props.controller === next.controller &&
    props.shownSessionId === next.shownSessionId,
);

interface ResourceRowProps {
  controller: RailController;
  kind: RailResource['kind'];
  /**
   * Both kinds share id, name and enabled, which is all the row needs, apart from the pluginId
   * that it looks for before it draws a connector's icon.
   */
  record: TeamSchedule | TeamConnector;
  sessions: readonly LinkedSession[];
  shownSessionId?: string;
}

/**
 * While the row is closed, its marks stand in for all the sessions below it; once open, each
 * session row shows its own. The toggle and the list both need at least one session, so a resource
 * that stays expanded after its last session has gone shows neither.
 */
function ResourceRow({ controller, kind, record, sessions, shownSessionId }: ResourceRowProps) {
  const texts = useRailTexts();
  const { resource: selected, expandedResources } = useStore(controller.state);
  // Only an explicit false counts as disabled below; a record without the field looks enabled.
  const { id, name = '', enabled } = record;
  const resource = { kind, id };
  // The selected resource is compared by this key, because the resource object is made anew on
  // each drawing and would never be identical. The same key names the row in the expanded set.
  const key = resourceKeyOf(resource);
  const isExpanded = expandedResources.has(key);
  const iconClass = mergeClasses('size-icon-xs shrink-0', enabled === false && 'opacity-half');
  return (
    <>
      <RailRow
        testid={`team-${kind}-${id}`}
        tip={name}
        isCurrent={selected !== null && resourceKeyOf(selected) === key}
        onClick={() => controller.selectResource(resource)}
        controls={
          <>
            {sessions.length > 0 && (
              <RailToggle
                testid={`toggle-resource-sessions-${key}`}
                label={isExpanded ? texts.hideSessions(name) : texts.showSessions(name)}
                isOpen={isExpanded}
                onClick={() => controller.toggleResource(resource)}
              />
            )}
            <DropdownMenu>
              <DropdownMenuTrigger
                child={({ props }) => (
                  <Button
                    {...props}
                    variant="ghost"
                    size="icon-xs"
                    testid={`project-rail-more-${kind}-${id}`}
                    aria-label={`${texts.more}: ${name}`}
                    className="opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100 data-[state=open]:opacity-100 pointer-coarse:opacity-100"
                  >
                    <Ellipsis aria-hidden />
                  </Button>
                )}
              />
              <DropdownMenuContent align="end">
                <DropdownMenuItem
                  variant="destructive"
                  onSelect={() => controller.requestRemove(resource, name)}
                >
                  {texts.remove[kind]}
                </DropdownMenuItem>
              </DropdownMenuContent>
            </DropdownMenu>
          </>
        }
      >
        {kind === 'schedule' ? (
          <Clock aria-hidden className={iconClass} />
        ) : (
          <ConnectorIcon
            pluginId={'pluginId' in record ? record.pluginId : undefined}
            className={iconClass}
          />
        )}
        <span className="min-w-none flex-1 truncate text-foreground">{name}</span>
        {enabled === false && <span className="shrink-0 text-2xs">{texts.disabled}</span>}
        {!isExpanded && <SessionMarks sessionIds={sessions.map(({ session }) => session.sessionId)} />}
      </RailRow>
      {isExpanded && sessions.length > 0 && (
        <div data-testid={`resource-sessions-${key}`} className="flex flex-col gap-micro">
          <LinkedSessions
            controller={controller}
            kind={kind}
            sessions={sessions}
            shownSessionId={shownSessionId}
          />
        </div>
      )}
    </>
  );
}

interface ResourceSectionProps {
  controller: RailController;
  kind: RailResource['kind'];
  shownSessionId?: string;
}

/** The jobs or connectors of the group; while there are none, nothing unless they are asked for by themselves. */
export function ResourceSection({ controller, kind, shownSessionId }: ResourceSectionProps) {
  const texts = useRailTexts();
  // The choice is made inside the argument, so the hook is called once on each drawing whatever
  // the kind.
  const { value: items, error } = useShownStore(
    kind === 'schedule' ? controller.schedules : controller.connectors,
  );
  const { filter } = useStore(controller.state);
  const { byResource } = controller.attribution();
  // Before the records have arrived the value is undefined, which is not empty: the text for an
  // empty list must not appear while nothing is known yet. An error rules it out as well, since
  // then the list may be empty for want of an answer.
  const isEmpty = items?.length === 0 && !error;
  // Comes after all the hooks, whose number must not vary between drawings. Under the filter 'all'
  // an empty kind vanishes; under its own filter it stays and offers to add the first one. A
  // section with an error remains in both cases, so that the reload button can be reached.
  if (isEmpty && filter !== kind) return null;
  return (
    <RailSection
      label={kind === 'schedule' ? texts.schedules : texts.connectors}
      testid={`team-${kind}s-section`}
    >
      {items?.map((record) => (
        <ResourceRow
          key={record.id}
          controller={controller}
          kind={kind}
          record={record}
          sessions={byResource.get(resourceKeyOf({ kind, id: record.id })) ?? []}
          shownSessionId={shownSessionId}
        />
      ))}
      {error && (
        <div
          role="alert"
          className="flex items-center gap-item-gap px-item-gap text-destructive-text text-xs"
        >
          <span className="min-w-none flex-1 break-words">{error}</span>
          <Button variant="outline" size="xs" onClick={() => controller.retry(kind)}>
            {texts.reload}
          </Button>
        </div>
      )}
      {isEmpty && (
        <div className="flex flex-col items-start gap-item-gap px-item-gap text-muted-foreground text-xs">
          <p>{texts.none[kind]}</p>
          <Button
            variant="outline"
            size="xs"
            testid={`rail-add-first-${kind}`}
            onClick={() => controller.openEditor(kind === 'schedule' ? { kind } : { kind, connector: null })}
          >
            <Plus aria-hidden />
            {kind === 'schedule' ? texts.addSchedule : texts.addConnector}
          </Button>
        </div>
      )}
      {kind === 'schedule' && filter === kind && (
        <Button
          variant="link"
          size="xs"
          className="self-start px-item-gap"
          testid="rail-manage-triggers"
          onClick={() => router.navigate('triggers')}
        >
          {texts.manageTriggers}
        </Button>
      )}
    </RailSection>
  );
}
