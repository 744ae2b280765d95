import { useStore } from '@nanostores/react';
import { Ellipsis, Globe, PanelLeft } from 'lucide-react';
import { computed } from 'nanostores';
import { inappBrowser } from '../../browser/in_app_browser';
import { Button } from '../../design/button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { IconButton } from '../../design/icon_button';
import { UnreadIndicator } from '../../design/unread_indicator';
import { ProjectGroupSwitcher } from '../../groups/board/project_group_switcher';
import { memberAsks, memberQuestions } from '../../groups/member_questions';
import { NameForm } from '../../groups/name_form';
import { useWorkTexts } from '../../groups/work_texts';
import type { WorkTab } from '../../groups/work_view';
import { WindowControls } from '../../navigation/window_controls';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { useOwner } from '../../team_store/use_owner';
import type { WorkPageController } from './work_page_controller';

/** How many tabs the built-in browser of the window has open. */
const browserTabCount = computed(inappBrowser.state, ({ tabs }) => tabs.length);

export const WORK_TABS: readonly { key: WorkTab; shortcut?: string }[] = [
  { key: 'conversation', shortcut: 'F1' },
  { key: 'knowledge', shortcut: 'F2' },
  { key: 'files', shortcut: 'F3' },
  { key: 'settings' },
];

interface HeaderProps {
  page: WorkPageController;
  onCreateGroup(): void;
}

export function WorkHeader({ page, onCreateGroup }: HeaderProps) {
  const { isDetail, tab } = useStore(page.view);
  return (
    <header className="work-header" data-desktop-drag>
      <div data-desktop-no-drag className="flex items-center">
        <WindowControls routeId="work" />
        {isDetail && <RailToggle page={page} isDisabled={tab !== 'conversation'} />}
      </div>
      <span aria-hidden className="h-icon-xs w-hairline shrink-0 bg-border" />
      <Breadcrumb page={page} />
      {isDetail && <Actions page={page} onCreateGroup={onCreateGroup} />}
    </header>
  );
}

/** Keeps its place where there is no rail, so that the way to the page does, too. */
function RailToggle({ page, isDisabled }: { page: WorkPageController; isDisabled: boolean }) {
  const texts = useWorkTexts();
  const isOpen = useStore(page.isRailOpen);
  const label = isOpen ? texts.hideRail : texts.showRail;
  return (
    <IconButton
      variant="ghost"
      size="icon-sm"
      tip={label}
      aria-pressed={isOpen}
      disabled={isDisabled}
      testid="sidebar-panel-toggle"
      className="work-rail-toggle text-muted-foreground"
      onClick={() => page.isRailOpen.set(!isOpen)}
    >
      <PanelLeft aria-hidden />
    </IconButton>
  );
}

function Breadcrumb({ page }: { page: WorkPageController }) {
  const texts = useWorkTexts();
  const { isDetail, teamId } = useStore(page.view);
  const teams = useStore(page.teams);
  const rename = useStore(page.rename);
  return (
    <nav aria-label={texts.breadcrumb} data-testid="topbar-breadcrumb" className="work-breadcrumb">
      {isDetail ? (
        <>
          <button
            type="button"
            data-desktop-no-drag
            data-testid="breadcrumb-project"
            className="work-crumb"
            onClick={page.backToOverview}
          >
            {texts.groups}
          </button>
          <span aria-hidden>/</span>
          {rename?.teamId === teamId ? (
            <RenameForm page={page} />
          ) : (
            <ProjectGroupSwitcher teams={teams} currentTeamId={teamId} onSelect={page.openTeam} />
          )}
          <span aria-hidden>/</span>
          <PageTitle page={page} />
        </>
      ) : (
        <h1 data-testid="header-title">{texts.groups}</h1>
      )}
    </nav>
  );
}

function PageTitle({ page }: { page: WorkPageController }) {
  const texts = useWorkTexts();
  const { tab, conversation } = useStore(page.view);
  const memberId = tab === 'conversation' && conversation.type === 'agent' ? conversation.memberId : '';
  const member = useOwner(groupLiveStore.agents, memberId);
  const team = useStore(page.selectedTeam);
  return (
    <>
      <h1 className="sr-only">{team?.title?.trim() || texts.groups}</h1>
      <span data-testid="header-title" aria-current="page">
        {member?.name || texts.tabs[tab]}
      </span>
    </>
  );
}

function RenameForm({ page }: { page: WorkPageController }) {
  const texts = useWorkTexts();
  const rename = useStore(page.rename);
  if (!rename) return null;
  return (
    <NameForm
      label={texts.groupName}
      maxLength={120}
      isSaving={rename.isSaving}
      value={rename.title}
      onValueChange={page.setRenameDraft}
      onConfirm={page.saveRename}
      onCancel={page.cancelRename}
    />
  );
}

function Actions({ page, onCreateGroup }: HeaderProps) {
  const texts = useWorkTexts();
  const { tab: openTab, teamId } = useStore(page.view);
  const tabCount = useStore(browserTabCount);
  return (
    <div data-desktop-no-drag className="work-actions">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would be a form's */}
      <div role="group" aria-label={texts.tabSwitch} className="work-tabs">
        {WORK_TABS.map(({ key, shortcut }) => (
          <button
            key={key}
            type="button"
            className="work-tab"
            aria-pressed={key === openTab}
            aria-keyshortcuts={shortcut}
            title={shortcut ? `${texts.tabs[key]} (${shortcut})` : texts.tabs[key]}
            data-testid={`detail-tab-${key}`}
            onClick={() => page.selectTab(key)}
          >
            {texts.tabs[key]}
            {key === 'conversation' && <ChatMark teamId={teamId} />}
          </button>
        ))}
      </div>
      <span aria-hidden className="h-icon-xs w-hairline shrink-0 bg-border" />
      <Button
        variant="ghost"
        size="xs"
        title={texts.openBrowser}
        testid="work-open-browser-btn"
        onClick={() => {
          window.location.hash = '#browser';
        }}
      >
        <Globe aria-hidden />
        <span className="work-browser-label">{texts.browser(tabCount)}</span>
      </Button>
      <MoreMenu page={page} onCreateGroup={onCreateGroup} />
    </div>
  );
}

/** The rows of those who wait for the user stand in the chat, and he may be writing in a document. */
function ChatMark({ teamId }: { teamId: string | null }) {
  const { asks } = useWorkTexts();
  const groups = Object.values(useStore(projectUnreadStore.waitingSessions));
  const asking = { ...useStore(memberQuestions), ...useStore(memberAsks) };
  const isAsked = groups.some((group) => group === teamId) || Object.keys(asking).length > 0;
  return <UnreadIndicator show={isAsked} label={asks} className="work-tab-mark" testId="chat-asks-mark" />;
}

function MoreMenu({ page, onCreateGroup }: HeaderProps) {
  const texts = useWorkTexts();
  const { tab, conversation } = useStore(page.view);
  const team = useStore(page.selectedTeam);
  const lead = useOwner(groupLiveStore.agents, PRINCIPAL);
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        child={({ props }) => (
          <Button
            {...props}
            variant="ghost"
            size="icon-sm"
            aria-label={texts.more}
            title={texts.more}
            testid="work-more-menu-trigger"
          >
            <Ellipsis aria-hidden />
          </Button>
        )}
      />
      <DropdownMenuContent align="end" aria-label={texts.moreMenu}>
        {tab === 'conversation' && conversation.type === 'principal' && (
          <DropdownMenuItem
            testid="drawer-new-conversation"
            disabled={!lead || lead.executing}
            onSelect={page.startNewLeadConversation}
          >
            {texts.newConversation}
          </DropdownMenuItem>
        )}
        <DropdownMenuItem testid="work-menu-settings" onSelect={() => page.selectTab('settings')}>
          {texts.groupSettings}
        </DropdownMenuItem>
        <DropdownMenuItem disabled={!team} onSelect={() => team && page.beginRename(team)}>
          {texts.renameGroup}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={onCreateGroup}>{texts.newGroup}</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
