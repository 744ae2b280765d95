import type { ModelGroup } from '../../shared/api/category_settings';
import type { ContextStats, ModelIdentity } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import type { DraftEditor } from './draft/draft_editor';
import type { Draft, DraftPart } from './draft/draft_parts';
import type { QueueResumeContext, QueueScope } from './queue/queue_tray';

interface MemberInstance {
  instanceId: string;
  ordinal: number;
}

/** An agent of a team conversation. */
export interface ComposerMember {
  memberId: string;
  memberName: string;
  isLeader: boolean;
  instances: readonly MemberInstance[];
  /** `running`, `approval_pending`, `completed`, `failed`, `canceled` or another word. */
  status: string;
  statusLabel: string;
}

/** The parts that an upload brings into the draft, if there are any. */
export type AddedParts = readonly DraftPart[] | null | undefined | void;
type AddedPartsOrLater = AddedParts | Promise<AddedParts>;

export interface ChatComposerProps {
  /** The user's draft. It is the screen's, which sends and keeps it; one composer has one for good. */
  draft: DraftEditor;
  /** Also the accessible name of the composer. */
  placeholder?: string;
  canType?: boolean;
  /** The screen has something to send. */
  canSend?: boolean;
  canQueue?: boolean;
  /** A turn of this conversation is running. */
  isStreaming?: boolean;
  /** Submitting into a running turn is fine, even when it can be neither steered nor queued behind. */
  allowInFlightSubmit?: boolean;
  isConnected?: boolean;
  textareaTestId?: string;
  sendTestId?: string;
  stopTestId?: string;
  mode?: 'solo' | 'team';
  showModeToggle?: boolean;
  showModelIcon?: boolean;
  modelChoice?: ModelChoiceCommand;
  /** None as long as they are not loaded. */
  primaries?: readonly ModelGroup[] | null;
  defaultPrimary?: Partial<ModelIdentity> | null;
  primariesError?: string | null;
  providerDisplayNames?: Readonly<Record<string, string>>;
  availableProviders?: readonly ProviderRecord[];
  /** The model that answers when nothing is chosen. */
  effectiveProvider?: string | null;
  effectiveModelId?: string | null;
  attachDisabled?: boolean;
  /** Files to mention, in place of a search in the project. */
  projectFiles?: readonly string[];
  projectId?: string;
  sessionId?: string | null;
  /** The screen's own numbers in place of the daemon's, together with what the draft would add. */
  contextStats?(draft: Draft): ContextStats | null;
  /** Raise it to have the context usage read again. */
  contextRevision?: number;
  yoloModeEnabled?: boolean;
  statusText?: string;
  todoPanelOpen?: boolean;
  projectGoalOpen?: boolean;
  members?: readonly ComposerMember[];
  activeMemberId?: string;
  activeInstanceId?: string;
  /** Without it the queue shows when `onQueue` is given. */
  queueEnabled?: boolean;
  queueScope?: QueueScope;
  queueResumeContext?: QueueResumeContext;
  className?: string;

  onSubmit(): void;
  onSteer?(): void;
  onQueue?(): void;
  onStop?(): void;
  /**
   * The index is that of the part before which the files will stand. A message waits for files that the user still
   * chooses only after `expectFiles`.
   */
  onAttachFiles?(partIndex: number, expectFiles: (count: number) => void): AddedPartsOrLater;
  onPasteImages?(files: File[], partIndex: number): AddedPartsOrLater;
  onFilesDrop?(files: File[], partIndex: number): AddedPartsOrLater;
  /** The screen keeps the reference; the mention leaves the text. */
  onAddFileReference?(path: string): void;
  onSelectModel?(choice: ModelChoiceCommand): void;
  onModeChange?(mode: 'solo' | 'team'): void;
  onYoloChange?(isEnabled: boolean): void;
  /** Asks before the context is cleared, where that does something else than usual. */
  clearQuestion?: string;
  /** Names what is lost with the context, in the question before it is cleared. */
  clearWarning?: string;
  /** Does the clearing in place of the composer. */
  onClearContext?(): unknown;
  onContextCleared?(): void;
  onOpenModelSettings?(): void;
  onToggleTodo?(): void;
  onToggleProjectGoal?(): void;
  onSelectMember?(memberId: string): void;
  onSelectInstance?(memberId: string, instance: MemberInstance): void;
  onQueueCountChange?(count: number): void;
}
