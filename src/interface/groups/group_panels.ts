import type { Agent } from '../../shared/api/agent_records';
import type { Expert } from '../../shared/api/space_settings';
import type { Team, TeamAgentSession, TeamCreateInput, TeamPlanItem } from '../../shared/api/team_records';
import type { DraftPart } from '../composer/draft/draft_parts';

export type Experts = Readonly<Record<string, Expert>>;

/** What a member of a group is doing right now. */
export interface LiveAction {
  memberName: string;
  verbPhrase: string;
}

/** The conversation that a group shows: its lead's, a member's, or one session of a member. */
export type GroupConversation =
  | { type: 'principal' }
  | { type: 'agent'; memberId: string }
  | { type: 'session'; session: TeamAgentSession };

export interface OverviewBoardProps {
  teams: readonly Team[];
  plansByTeamId: Readonly<Record<string, readonly TeamPlanItem[]>>;
  liveActionsByTeamId: Readonly<Record<string, LiveAction>>;
  profiles: readonly Agent[];
  experts: Experts;
  loading: boolean;
  error: string;
  /** The group whose name is being edited. */
  renameId: string | null;
  renameDraft: string;
  saving: boolean;
  onOpenTeam(team: Team): void;
  onOpenSettings(team: Team): void;
  onBeginRename(team: Team): void;
  onRenameDraft(title: string): void;
  onSaveRename(): void;
  onCancelRename(): void;
  onCreate(): void;
}

export interface GroupSwitcherProps {
  teams: readonly Team[];
  currentTeamId: string | null;
  onSelect(team: Team): void;
}

/** The body of the conversation tab: the rail, and beside it the conversation that is chosen there. */
export interface ProjectRailProps {
  team: Team;
  experts: Experts;
  spaceId: string | null;
  conversation: GroupConversation;
  railOpen: boolean;
  onSetRailOpen(isOpen: boolean): void;
  onSelectConversation(conversation: GroupConversation): void;
  onOpenMembers(): void;
  onOpenKnowledgeDoc(docId: string): void;
}

export interface KnowledgeTabProps {
  team: Team;
  spaceId: string | null;
  selectedDocId: string | null;
  onSelectedDocIdChange(docId: string | null): void;
  onOpenGoal(goalId: string): void;
}

export interface FilesTabProps {
  team: Team;
  spaceId: string | null;
  onQuoteToConversation(parts: readonly DraftPart[]): void;
  onOpenSettings(): void;
}

export interface SettingsTabProps {
  spaceId: string | null;
  team: Team;
  teams: readonly Team[];
  profiles: readonly Agent[];
  profilesLoaded: boolean;
  experts: Experts;
  /** A member is at work. */
  hasActiveRuns: boolean;
  onChanged(team: Team): void;
  onDeleted(teamId: string): void;
  onBackToCanvas(): void;
}

export interface CreateGroupDialogProps {
  open: boolean;
  onOpenChange(isOpen: boolean): void;
  /** Rejects with what the dialog then shows. */
  onCreate(input: Pick<TeamCreateInput, 'title' | 'description' | 'assetFolder'>): Promise<void>;
}
