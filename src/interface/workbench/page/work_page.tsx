import { useStore } from '@nanostores/react';
import { CirclePause, FolderOpen } from 'lucide-react';
import { use, useEffect, useState } from 'react';
import type { Team } from '../../../shared/api/team_records';
import { Button } from '../../design/button';
import { handFocusTo } from '../../design/focus_handover';
import { RetryLine } from '../../design/message_lines';
import { PageShown } from '../../design/page_shown';
import { ProjectOverviewBoard } from '../../groups/board/project_overview_board';
import { CreateProjectGroupDialog } from '../../groups/creation/create_project_group_dialog';
import { TeamFilesWorkspace } from '../../groups/files/team_files_workspace';
import { TeamKnowledgeWorkspace } from '../../groups/knowledge/team_knowledge_workspace';
import { ProjectRail } from '../../groups/rail/project_rail';
import { ProjectGroupSettingsPanel } from '../../groups/settings/project_group_settings_panel';
import { nextSettingsSection } from '../../groups/settings/settings_section';
import { useWorkTexts } from '../../groups/work_texts';
import { DaemonWait } from '../../navigation/daemon_wait';
import { OPEN_ENTITY_EVENT } from '../../navigation/open_requests';
import { groupLiveStore } from '../../team_store/group_live_store';
import { WorkHeader } from './work_header';
import { followWorkKeys } from './work_keys';
import { createWorkPageController, type WorkPageController } from './work_page_controller';
import './work_page.css';

export interface WorkPageProps {
  activeSpaceId: string | null;
  teamId: string | null;
  onTeamSelected(teamId: string | null): void;
  createTeamOpen: boolean;
  onCreateTeamOpenChange(open: boolean): void;
}

/** The project groups of a space. The shell keeps it mounted, and begins anew in another space. */
export function WorkPage(props: WorkPageProps) {
  const texts = useWorkTexts();
  return props.activeSpaceId ? (
    <SpaceWork key={props.activeSpaceId} {...props} activeSpaceId={props.activeSpaceId} />
  ) : (
    <p className="work-note">{texts.noSpace}</p>
  );
}

function SpaceWork({
  activeSpaceId,
  onTeamSelected,
  createTeamOpen,
  onCreateTeamOpenChange,
}: WorkPageProps & { activeSpaceId: string }) {
  const [page] = useState(() => createWorkPageController(activeSpaceId));
  const { isDetail, teamId } = useStore(page.view);
  useEffect(() => page.start(), [page]);
  useEffect(() => followWorkKeys(page), [page]);
  useEffect(() => onTeamSelected(teamId), [onTeamSelected, teamId]);
  useEffect(() => {
    const open = (event: Event) => {
      if (event instanceof CustomEvent) page.openEntityRef(event.detail?.kind, event.detail?.id);
    };
    window.addEventListener(OPEN_ENTITY_EVENT, open);
    return () => window.removeEventListener(OPEN_ENTITY_EVENT, open);
  }, [page]);

  const createGroup = () => onCreateTeamOpenChange(true);
  return (
    <div className="work-page">
      <WorkHeader page={page} onCreateGroup={createGroup} />
      {isDetail ? <GroupDetail page={page} /> : <Overview page={page} onCreateGroup={createGroup} />}
      <CreateProjectGroupDialog
        open={createTeamOpen}
        onOpenChange={onCreateTeamOpenChange}
        onCreate={page.createGroup}
      />
    </div>
  );
}

function Overview({ page, onCreateGroup }: { page: WorkPageController; onCreateGroup(): void }) {
  const rename = useStore(page.rename);
  const board = {
    teams: useStore(page.teams),
    plansByTeamId: useStore(page.plansByTeamId),
    liveActionsByTeamId: useStore(page.liveActionsByTeamId),
    profiles: useStore(groupLiveStore.profiles),
    experts: useStore(page.experts),
    loading: useStore(page.isLoading),
    error: useStore(page.error),
    listError: useStore(page.listError),
  };
  return (
    <ProjectOverviewBoard
      {...board}
      renameId={rename?.teamId ?? null}
      renameDraft={rename?.title ?? ''}
      saving={rename?.isSaving ?? false}
      onOpenTeam={page.openTeam}
      onOpenSettings={page.openTeamSettings}
      onBeginRename={page.beginRename}
      onRenameDraft={page.setRenameDraft}
      onSaveRename={page.saveRename}
      onCancelRename={page.cancelRename}
      onCreate={onCreateGroup}
      onRetry={page.retryList}
    />
  );
}

function GroupDetail({ page }: { page: WorkPageController }) {
  const texts = useWorkTexts();
  const team = useStore(page.selectedTeam);
  const { tab, teamId } = useStore(page.view);
  // Whoever comes back to the overview goes on where they have left it.
  useEffect(() => () => handFocusTo(`project-group-open-${teamId}`), [teamId]);
  const isLoaded = useStore(page.isLoaded);
  const listError = useStore(page.listError);
  const errors = [useStore(page.error), useStore(groupLiveStore.error)].filter(Boolean);
  return (
    <>
      {errors.map((error) => (
        <p key={error} role="alert" className="work-alert">
          {error}
        </p>
      ))}
      {listError && <RetryLine className="m-panel" message={listError} onRetry={page.retryList} />}
      {team?.enabled === false && tab !== 'settings' && (
        <p className="work-notice" data-testid="group-disabled-notice">
          <CirclePause aria-hidden />
          <span>{texts.groupOff}</span>
          <Button size="xs" variant="outline" onClick={() => page.selectTab('settings')}>
            {texts.openSettings}
          </Button>
        </p>
      )}
      {team && !team.assetFolder?.trim() && tab !== 'settings' && (
        <p className="work-notice" data-testid="shared-folder-pending">
          <FolderOpen aria-hidden />
          <span>{texts.folderMissing}</span>
          <Button
            size="xs"
            variant="outline"
            testid="shared-folder-open-settings"
            onClick={() => page.selectTab('settings')}
          >
            {texts.openSettings}
          </Button>
        </p>
      )}
      {team && <GroupContent page={page} team={team} />}
      {!team && !isLoaded && !listError && <DaemonWait>{texts.readingGroups}</DaemonWait>}
      {!team && isLoaded && <p className="work-note">{texts.chooseGroup}</p>}
    </>
  );
}

function GroupContent({ page, team }: { page: WorkPageController; team: Team }) {
  const { tab, conversation } = useStore(page.view);
  const { spaceId } = page;
  const experts = useStore(page.experts);
  const isRailOpen = useStore(page.isRailOpen);
  const selectedDocId = useStore(page.selectedDocId);
  const isPageShown = use(PageShown);
  const openMembers = () => {
    nextSettingsSection.set('members');
    page.selectTab('settings');
  };
  return (
    <>
      {/* Its drafts and places stay while another tab shows. */}
      <div
        className="work-body"
        hidden={tab !== 'conversation'}
        data-testid="conversation-keep-alive"
        data-conversation-shell={tab === 'conversation' ? '' : undefined}
      >
        <PageShown value={isPageShown && tab === 'conversation'}>
          <ProjectRail
            team={team}
            experts={experts}
            spaceId={spaceId}
            conversation={conversation}
            railOpen={isRailOpen}
            onSetRailOpen={(isOpen) => page.isRailOpen.set(isOpen)}
            onSelectConversation={page.selectConversation}
            onCorrectConversation={page.correctConversation}
            onOpenMembers={openMembers}
            onOpenKnowledgeDoc={page.openKnowledgeDoc}
          />
        </PageShown>
      </div>
      {tab === 'knowledge' && (
        <TeamKnowledgeWorkspace
          team={team}
          spaceId={spaceId}
          selectedDocId={selectedDocId}
          onSelectedDocIdChange={(docId) => page.selectedDocId.set(docId)}
          onOpenGoal={page.openGoal}
        />
      )}
      {tab === 'files' && (
        <TeamFilesWorkspace
          team={team}
          spaceId={spaceId}
          onQuoteToConversation={page.quoteFilesToConversation}
          onOpenSettings={() => page.selectTab('settings')}
        />
      )}
      {tab === 'settings' && <Settings page={page} team={team} />}
    </>
  );
}

function Settings({ page, team }: { page: WorkPageController; team: Team }) {
  const shown = {
    teams: useStore(page.teams),
    experts: useStore(page.experts),
    hasActiveRuns: useStore(page.hasActiveRuns),
    profiles: useStore(groupLiveStore.profiles),
    profilesLoaded: useStore(groupLiveStore.profilesLoaded),
  };
  return (
    <ProjectGroupSettingsPanel
      {...shown}
      spaceId={page.spaceId}
      team={team}
      onChanged={page.applyChangedTeam}
      onDeleted={page.removeDeletedTeam}
      onBackToCanvas={() => page.selectTab('conversation')}
    />
  );
}
