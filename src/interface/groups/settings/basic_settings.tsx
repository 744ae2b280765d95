/*
 * Shows the basic settings of a group as cards for its identity, duties, shared folder and
 * deletion. The cards share one settings object: they render from its state store and call its
 * methods, keeping no copy of the fields themselves. Typing changes only a draft and leaving a
 * text field commits it, whereas the enabled switch calls its setter at once. Badges and revert
 * buttons come from comparing the draft with the server's copy.
 */
import { useStore } from '@nanostores/react';
import { FolderOpen, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { LongTextarea } from '../../composer/draft/long_textarea';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { ConfirmDialog } from '../../design/confirm_dialog';
import { Input } from '../../design/input';
import { Switch } from '../../design/switch';
import { MAX_GROUP_TITLE_LENGTH } from '../creation/group_form';
import { fieldKeys } from '../field_keys';
import { sharedFolderStatus } from './folder_status';
import type { GroupSettings } from './group_settings';
import type { SettingsTabProps } from './project_group_settings_panel';
import { SettingCard, SettingHint } from './setting_card';
import { useSettingsTexts } from './settings_texts';

interface CardProps {
  settings: GroupSettings;
}

/** Leaving the field is what commits: Enter only leaves it. */
const leave = (field: HTMLElement) => field.blur();

/**
 * Takes the state from its caller, so that it can stand for the stored value while a switch beside
 * it shows the draft.
 */
export function EnabledBadge({ isEnabled, testid }: { isEnabled: boolean; testid: string }) {
  const texts = useSettingsTexts();
  return (
    <Badge variant={isEnabled ? 'success' : 'secondary'} size="2xs" testid={testid}>
      {isEnabled ? texts.enabled : texts.disabled}
    </Badge>
  );
}

function RevertButton({
  testid,
  onClick,
  children,
}: {
  testid: string;
  onClick(): void;
  children: ReactNode;
}) {
  return (
    <Button variant="outline" size="xs" className="shrink-0" testid={testid} onClick={onClick}>
      {children}
    </Button>
  );
}

/**
 * The badge follows the server's copy and the switch the draft, so the two can differ while a
 * change is under way. A group without an enabled value counts as enabled.
 */
export function GroupIdentitySection({ settings }: CardProps) {
  const texts = useSettingsTexts();
  const { server, draft, titleError, error } = useStore(settings.state);
  // A differing draft alone is just typing in progress; the notice needs an error as well. With
  // "A" stored and "B" typed, nothing shows until the store reports an error. A missing title
  // compares as an empty one.
  const isUnsaved = error !== null && draft.title !== (server.title ?? '');
  // The draft must be reset before the blur, because the blur commits whatever the draft then
  // holds. The other way round, Escape would save the name the user wanted to drop.
  const reset = (field: HTMLElement) => {
    settings.resetTitleDraft();
    field.blur();
  };
  return (
    <SettingCard
      label={texts.identity}
      heading={texts.identityHeading}
      badge={<EnabledBadge isEnabled={server.enabled !== false} testid="group-enabled-badge" />}
      hint={texts.savedOnChange}
      testid="group-identity-section"
    >
      <div className="flex flex-col gap-item-gap-sm">
        <div className="flex items-center justify-between text-xs">
          <label htmlFor="group-title-input" className="font-medium">
            {texts.name}
          </label>
          <span className="text-muted-foreground tabular-nums">
            {draft.title.length}/{MAX_GROUP_TITLE_LENGTH}
          </span>
        </div>
        <Input
          id="group-title-input"
          testid="group-title-input"
          maxLength={MAX_GROUP_TITLE_LENGTH}
          autoComplete="off"
          placeholder={texts.namePlaceholder}
          aria-invalid={titleError !== ''}
          value={draft.title}
          onValueChange={settings.typeTitle}
          onBlur={() => settings.commitTitle()}
          onKeyDown={fieldKeys({ onEnter: leave, onEscape: reset })}
        />
        {(titleError || isUnsaved) && (
          <div className="flex items-center gap-item-gap text-destructive-text text-xs">
            <span className="min-w-none flex-1">{titleError || texts.nameUnsaved}</span>
            <RevertButton testid="title-revert-btn" onClick={settings.resetTitleDraft}>
              {texts.revertName}
            </RevertButton>
          </div>
        )}
      </div>
      <div className="flex items-center gap-panel border-border-subtle border-t pt-card-gap">
        <div className="flex min-w-none flex-1 flex-col gap-micro">
          <span className="font-medium text-xs">{texts.enable}</span>
          <SettingHint>{texts.enableHint}</SettingHint>
        </div>
        <Switch
          size="sm"
          aria-label={texts.enable}
          testid="group-enabled-switch"
          checked={draft.enabled}
          onCheckedChange={settings.setEnabled}
        />
      </div>
    </SettingCard>
  );
}

/**
 * Only Escape gets a handler here, so Enter stays free for new lines and the text is committed on
 * leaving the field.
 */
export function GroupDutiesSection({ settings }: CardProps) {
  const texts = useSettingsTexts();
  const { server, draft, error } = useStore(settings.state);
  // Turns the "editing" badge on at the first difference. The revert button waits for an error
  // too, since without one leaving the field saves the text.
  const isChanged = draft.description !== (server.description ?? '');
  const reset = (field: HTMLElement) => {
    // Comes before the blur so that the commit finds nothing of the abandoned text. The text is
    // not lost: undoLastChange can bring it back.
    settings.resetDescriptionDraft();
    field.blur();
  };
  return (
    <SettingCard
      label={texts.duties}
      heading={texts.duties}
      badge={
        isChanged && (
          <Badge variant="warning" size="2xs">
            {texts.editing}
          </Badge>
        )
      }
      hint={texts.savedOnLeave}
      testid="group-duties-section"
    >
      <SettingHint>{texts.dutiesHint}</SettingHint>
      <LongTextarea
        rows={4}
        testid="group-duties-textarea"
        aria-label={texts.duties}
        placeholder={texts.dutiesPlaceholder}
        value={draft.description}
        onValueChange={settings.typeDescription}
        onBlur={() => settings.commitDescription()}
        onKeyDown={fieldKeys({ onEscape: reset })}
      />
      {isChanged && error && (
        <span className="self-end">
          <RevertButton testid="duties-revert-btn" onClick={settings.resetDescriptionDraft}>
            {texts.revertDuties}
          </RevertButton>
        </span>
      )}
    </SettingCard>
  );
}

/**
 * The folder has its own draft, error and finding in the state, apart from the draft object of the
 * other fields, because a path must also be looked up on this computer.
 */
export function SharedFolderField({ settings }: CardProps) {
  const texts = useSettingsTexts();
  const { server, assetFolderDraft, assetFolderLocalExists, assetFolderError } = useStore(settings.state);
  // Kept untrimmed, as a folder name may end in a space. "/new " typed over a bound "/new"
  // therefore counts as a difference and brings up the row with the bound folder.
  const bound = server.assetFolder ?? '';
  const status = sharedFolderStatus(bound, assetFolderDraft, assetFolderLocalExists);
  // Only a definite false marks the field as invalid. While the finding is null or "unknown", the
  // folder may well exist, and an empty field has no folder to miss.
  const isMissing = assetFolderDraft.trim() !== '' && assetFolderLocalExists === false;
  const reset = (field: HTMLElement) => {
    // As with the name, the reset goes first, since the blur calls commitAssetFolder.
    settings.resetAssetFolderDraft();
    field.blur();
  };
  return (
    <SettingCard
      label={texts.folder}
      heading={texts.folder}
      badge={
        <Badge variant={status.variant} size="2xs" testid="shared-folder-status">
          {texts.folderStatus[status.text]}
        </Badge>
      }
      hint={texts.folderSavedHint}
      testid="shared-folder-section"
    >
      <SettingHint>{texts.folderHint}</SettingHint>
      <div className="flex gap-item-gap">
        <Input
          testid="shared-folder-input"
          className="font-mono text-xs"
          aria-label={texts.folderPath}
          aria-invalid={assetFolderError !== '' || isMissing}
          placeholder={texts.folderPlaceholder}
          autoComplete="off"
          spellCheck={false}
          value={assetFolderDraft}
          onValueChange={settings.typeAssetFolder}
          onBlur={settings.commitAssetFolder}
          onKeyDown={fieldKeys({ onEnter: leave, onEscape: reset })}
        />
        <Button
          variant="outline"
          testid="shared-folder-pick"
          aria-label={texts.pickFolderLabel}
          onClick={settings.pickAssetFolder}
        >
          <FolderOpen aria-hidden />
          {texts.pickFolder}
        </Button>
      </div>
      {(assetFolderDraft !== bound || assetFolderError) && (
        <div className="flex items-center gap-item-gap rounded-lg bg-muted/subtle px-card-compact py-card-pad-sm text-xs">
          <div className="flex min-w-none flex-1 flex-col gap-micro">
            {assetFolderError && <span className="text-destructive-text">{assetFolderError}</span>}
            <span data-testid="shared-folder-current" className="break-all text-muted-foreground">
              {texts.boundFolder}
              {bound || texts.noBoundFolder}
            </span>
          </div>
          <RevertButton testid="shared-folder-revert-btn" onClick={settings.resetAssetFolderDraft}>
            {texts.revertFolder}
          </RevertButton>
        </div>
      )}
    </SettingCard>
  );
}

/**
 * Deletion needs two things from the panel: whether runs are active, which adds a warning but does
 * not block the button, and whom to tell afterwards.
 */
type DangerZoneProps = CardProps & Pick<SettingsTabProps, 'hasActiveRuns' | 'onDeleted'>;

/**
 * Opening the dialog deletes nothing; only its confirmation calls deleteTeam. The opening button
 * is disabled while the store is busy with any change or a deletion is running.
 */
export function GroupDangerZone({ settings, hasActiveRuns, onDeleted }: DangerZoneProps) {
  const texts = useSettingsTexts();
  const { server, busyKey, error } = useStore(settings.state);
  const [isOpen, setOpen] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  // The store's error may come from another card's change, so the dialog shows it only if its own
  // deletion has failed.
  const [hasFailed, setFailed] = useState(false);

  async function confirm() {
    setDeleting(true);
    // Clears the message of the previous attempt while a new one is running.
    setFailed(false);
    // Failure is told by a false result, and its text is then read from the store's error.
    const isDeleted = await settings.deleteTeam();
    setDeleting(false);
    setFailed(!isDeleted);
    // After a failure the dialog stays open with the error, so the user can confirm again or
    // cancel.
    if (!isDeleted) return;
    setOpen(false);
    // Comes last and only after success, when the dialog is already closed, as the owner may now
    // take this whole panel away.
    onDeleted(settings.teamId);
  }
  return (
    <SettingCard
      label={texts.danger}
      heading={texts.danger}
      hint={texts.irreversible}
      testid="group-danger-section"
    >
      <div className="flex items-center gap-panel">
        <div className="flex min-w-none flex-1 flex-col gap-micro">
          <span className="font-medium text-xs">{texts.remove}</span>
          <SettingHint>{texts.removeHint}</SettingHint>
        </div>
        <Button
          variant="destructive-outline"
          size="sm"
          testid="delete-team-open-btn"
          disabled={busyKey !== null || isDeleting}
          onClick={() => {
            // Without this, a dialog closed after a failed attempt would open again with the old
            // error.
            setFailed(false);
            setOpen(true);
          }}
        >
          <Trash2 aria-hidden />
          {texts.remove}
        </Button>
      </div>
      <ConfirmDialog
        open={isOpen}
        title={texts.removeTitle(server.title ?? '')}
        question={texts.removeText}
        action={isDeleting ? texts.removing : texts.confirmRemove}
        isBusy={isDeleting}
        error={hasFailed ? error?.text : undefined}
        testids={{
          dialog: 'delete-team-dialog',
          confirm: 'delete-team-confirm-btn',
          cancel: 'delete-team-cancel-btn',
          error: 'delete-team-error',
        }}
        onConfirm={confirm}
        onClose={() => setOpen(false)}
      >
        <ul className="flex list-disc flex-col gap-stack rounded-lg bg-muted/subtle py-card-compact pr-card-compact pl-section text-xs leading-relaxed">
          <li>{texts.removed}</li>
          <li className="break-words">{texts.kept((server.assetFolder ?? '').trim())}</li>
        </ul>
        {hasActiveRuns && (
          <p
            role="status"
            data-testid="delete-team-running-warning"
            className="rounded-lg bg-warning-muted px-card-compact py-card-pad-sm text-warning-foreground-aa text-xs leading-relaxed"
          >
            {texts.stillRunning}
          </p>
        )}
      </ConfirmDialog>
    </SettingCard>
  );
}
