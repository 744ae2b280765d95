import { useState } from 'react';
import { ProjectGroupSwitcher } from '../groups/board/project_group_switcher';
import { ProjectOverviewBoard } from '../groups/board/project_overview_board';
import { CreateProjectGroupDialog } from '../groups/creation/create_project_group_dialog';
import type { OverviewBoardProps } from '../work/group_panels';
import { sampleActions, sampleExperts, samplePlans, sampleProfiles, sampleTeams } from './groups_sample';

const ignore = () => {};

/** The board with its dialog; cards can be renamed and moved, groups created. */
export function SampleBoard({ teams: firstTeams = sampleTeams, ...rest }: Partial<OverviewBoardProps>) {
  const [teams, setTeams] = useState(firstTeams);
  const [renamed, setRenamed] = useState<{ id: string; title: string } | null>(null);
  const [isCreating, setCreating] = useState(false);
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
        renameId={renamed?.id ?? null}
        renameDraft={renamed?.title ?? ''}
        saving={false}
        onOpenTeam={ignore}
        onOpenSettings={ignore}
        onBeginRename={({ id, title = '' }) => setRenamed({ id, title })}
        onRenameDraft={(title) => renamed && setRenamed({ ...renamed, title })}
        onSaveRename={() => {
          setTeams(teams.map((team) => (team.id === renamed?.id ? { ...team, title: renamed.title } : team)));
          setRenamed(null);
        }}
        onCancelRename={() => setRenamed(null)}
        onCreate={() => setCreating(true)}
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
      </div>
    </section>
  );
}
