/*
 * Shows the group views side by side on sample data, with just enough state for the user to try
 * them. On import it copies the members of a group service and a knowledge service onto the
 * bridge, so the bridge has to exist by then; otherwise they land on an object that nobody keeps.
 * Each sample component holds its own state, so a change made in one view doesn't show in the
 * others. Handlers that have nothing to show here share one empty function.
 */
import { useState } from 'react';
import { getBridge } from '../data/bridge_access';
import { ScheduleActivityPanel } from '../groups/activity/schedule_activity_panel';
import { ProjectGroupSwitcher } from '../groups/board/project_group_switcher';
import { type OverviewBoardProps, ProjectOverviewBoard } from '../groups/board/project_overview_board';
import { CreateProjectGroupDialog } from '../groups/creation/create_project_group_dialog';
import { TeamKnowledgeWorkspace } from '../groups/knowledge/team_knowledge_workspace';
import { ProjectGroupSettingsPanel } from '../groups/settings/project_group_settings_panel';
import { createGroupService } from '../groups/testing/group_service';
import { createKnowledgeService } from '../groups/testing/knowledge_service';
import {
  sampleActions,
  sampleDocs,
  sampleExperts,
  samplePlans,
  sampleProfiles,
  sampleRuns,
  sampleSchedule,
  sampleTeams,
} from './groups_sample';

const ignore = () => {};

// The other sections have their answers in the same bridge.
Object.assign(
  getBridge() ?? {},
  createGroupService(sampleTeams, ['/home/lin/projects/open-platform']).members,
  createKnowledgeService(sampleDocs).members,
);

/** The board with its dialog; cards can be renamed and moved, groups created. */
function SampleBoard({ teams: firstTeams = sampleTeams, ...rest }: Partial<OverviewBoardProps>) {
  // Only the first value of the prop counts; from then on the board's own list is shown, with its
  // new titles and groups.
  const [teams, setTeams] = useState(firstTeams);
  // Holds the card under renaming together with its unsaved title. Null means that no card is
  // being renamed, and then a new draft is dropped.
  const [renamed, setRenamed] = useState<{ id: string; title: string } | null>(null);
  // A new group gets its id from the length of the list: with five teams the next is team_6. That
  // stays unique only because this board never removes a team.
  const [isCreating, setCreating] = useState(false);
  // The caller's remaining props are spread last, so they win over the values set here, handlers
  // included.
  return (
    <>
      <ProjectOverviewBoard
        teams={teams}
        plansByTeamId={samplePlans}
        liveActionsByTeamId={sampleActions}
        profiles={sampleProfiles}
        experts={sampleExperts}
        loading={false}
        error=""
        listError=""
        renameId={renamed?.id ?? null}
        renameDraft={renamed?.title ?? ''}
        saving={false}
        onOpenTeam={ignore}
        onOpenSettings={ignore}
        onBeginRename={({ id, title = '' }) => setRenamed({ id, title })}
        onRenameDraft={(title) => renamed && setRenamed({ ...renamed, title })}
        onSaveRename={() => {
          // With no rename under way the id compared is undefined, which matches no team, so the
          // titles stay as they are.
          setTeams(teams.map((team) => (team.id === renamed?.id ? { ...team, title: renamed.title } : team)));
          // Ends the renaming; without it the board would go on getting the id and draft of the
          // saved card.
          setRenamed(null);
        }}
        onCancelRename={() => setRenamed(null)}
        onCreate={() => setCreating(true)}
        onRetry={ignore}
        {...rest}
      />
      <CreateProjectGroupDialog
        open={isCreating}
        onOpenChange={setCreating}
        onCreate={async (input) => setTeams([...teams, { ...input, id: `team_${teams.length + 1}` }])}
      />
    </>
  );
}

/**
 * The fallback keeps sampleTeam from being undefined if the list is ever empty; as the list
 * stands, this is its first team.
 */
const [sampleTeam = { id: 'team_1' }] = sampleTeams;

/**
 * The team is also the only entry in the list of teams, so both props follow a change together,
 * and no other group's data reaches the panel.
 */
function SampleSettings() {
  const [team, setTeam] = useState(sampleTeam);
  return (
    <ProjectGroupSettingsPanel
      spaceId="space_default"
      team={team}
      teams={[team]}
      profiles={sampleProfiles}
      profilesLoaded
      experts={sampleExperts}
      hasActiveRuns={false}
      onChanged={setTeam}
      onDeleted={ignore}
      onBackToCanvas={ignore}
    />
  );
}

/**
 * The workspace gets the team and the selection but no documents as props. The selected id lives
 * here, and null means that none is selected.
 */
function SampleKnowledge() {
  const [docId, setDocId] = useState<string | null>(null);
  return (
    <TeamKnowledgeWorkspace
      team={sampleTeam}
      spaceId="space_default"
      selectedDocId={docId}
      onSelectedDocIdChange={setDocId}
      onOpenGoal={ignore}
    />
  );
}

/**
 * The switcher keeps its choice here and lists the fixed sample teams, so a group created on the
 * board doesn't turn up in it. In the schedule panel each load answers with the same two runs, and
 * a run started by hand, run_new, is never among them.
 */
export function GroupsSection() {
  const [currentTeamId, setCurrentTeamId] = useState('team_1');
  return (
    <section className="gallery-section" data-testid="gallery-groups">
      <h2>Project groups</h2>
      <div className="gallery-rows">
        <div className="gallery-row">
          <ProjectGroupSwitcher
            teams={sampleTeams}
            currentTeamId={currentTeamId}
            onSelect={({ id }) => setCurrentTeamId(id)}
          />
        </div>
        <div className="gallery-frame">
          <SampleBoard />
        </div>
        <div className="gallery-frame">
          <SampleSettings />
        </div>
        <div className="gallery-frame">
          <SampleKnowledge />
        </div>
        <div className="gallery-frame">
          <ScheduleActivityPanel
            schedule={sampleSchedule}
            onLoadRuns={async () => sampleRuns}
            onTrigger={async () => ({ id: 'run_new', status: 'running', triggerSource: 'manual' })}
            onSetEnabled={async () => {}}
            onEdit={ignore}
            onRequestRemove={ignore}
            onOpenTrace={ignore}
          />
        </div>
      </div>
    </section>
  );
}
