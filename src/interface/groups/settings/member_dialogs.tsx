/*
 * Three dialogs for a group's members: editing a post, confirming a new lead and adding agents.
 * They write through the `GroupSettings` handed in and follow its store, whose `busyKey` marks
 * them busy while any write of the group runs, not just their own. The first two close once the
 * settings answer true, while the picker stays open after an addition. The edit dialog holds the
 * typed post through `useUnsavedText` and copies the store's error into its footer when a save
 * fails.
 */
import { useStore } from '@nanostores/react';
import { Plus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { TeamMember } from '../../../shared/api/team_records';
import { LongTextarea } from '../../composer/draft/long_textarea';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { ConfirmDialog } from '../../design/confirm_dialog';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../design/dialog';
import { FormDialog } from '../../design/form_dialog';
import { FormField, FormStack } from '../../design/form_field';
import { Input } from '../../design/input';
import { SearchField } from '../../design/search_field';
import { router } from '../../navigation/router';
import { useUnsavedText } from '../../stores/unsaved_texts';
import { fieldKeys } from '../field_keys';
import { MemberAvatar } from '../member_avatar';
import type { GroupSettings } from './group_settings';
import { findCandidates, type MemberCandidate } from './roster';
import { useRosterTexts } from './roster_texts';

interface MemberDialogProps {
  settings: GroupSettings;
  onClose(): void;
}

/**
 * `name` and `avatar` are handed in ready for display; the edited values come from the record and
 * the typed texts.
 */
interface MemberEditDialogProps extends MemberDialogProps {
  member: TeamMember;
  name: string;
  avatar: ReactNode;
}

/** Edits the name and the duties of a member's post. */
export function MemberEditDialog({ settings, member, name, avatar, onClose }: MemberEditDialogProps) {
  const texts = useRosterTexts();
  const { busyKey, server } = useStore(settings.state);
  // Any write of the group counts, even one started outside this dialog.
  const isBusy = busyKey !== null;
  // Other windows may change the members that aren't edited here, and both changes are to last.
  const latest = server.members?.find(({ id }) => id === member.id) ?? member;
  // Group and member are both part of the key, so that texts typed for different members don't
  // mix.
  const draftName = `member:${settings.teamId}:${member.id}`;
  // Null means untouched, and the field then follows the latest record. An emptied field is '',
  // which `??` keeps: with a saved 'Editor', null shows 'Editor' and '' shows an empty field.
  const [typedTitle, setTitle] = useUnsavedText(`${draftName}:title`, null);
  const [typedDescription, setDescription] = useUnsavedText(`${draftName}:duties`, null);
  const title = typedTitle ?? latest.title ?? '';
  const description = typedDescription ?? latest.description ?? '';
  const [error, setError] = useState('');

  // Drops the typed texts before closing, whether after a save or a cancel. Left in place, they
  // would cover the record's values the next time.
  function close() {
    setTitle(null);
    setDescription(null);
    onClose();
  }
  async function save() {
    // Checked here as well as in `saveMember`, so that a blank name is reported in the dialog
    // without queueing a write.
    if (!title.trim()) {
      setError(texts.postMissing);
      return;
    }
    setError('');
    // `saveMember` also answers true when nothing differs, so an unchanged form simply closes. On
    // false the typed texts stay for another try. The store may hold no error, for instance when
    // the member is gone, and the footer then stays empty.
    if (await settings.saveMember(member.id, name, { title: title.trim(), description })) close();
    else setError(settings.state.get().error?.text ?? '');
  }
  return (
    <FormDialog
      hasKeptText={typedTitle !== null || typedDescription !== null}
      isSaving={isBusy}
      onClose={close}
    >
      <DialogContent testid="member-edit-dialog">
        <DialogHeader>
          <DialogTitle>{texts.editTitle}</DialogTitle>
          <DialogDescription>{texts.editHint(name)}</DialogDescription>
        </DialogHeader>
        <div className="flex items-center gap-item-gap">
          {avatar}
          <span className="truncate font-medium text-sm">{name}</span>
          {member.isLead && <Badge size="2xs">{texts.lead}</Badge>}
        </div>
        <FormStack>
          <FormField label={texts.post}>
            <Input
              testid="member-edit-title-input"
              aria-label={texts.postLabel}
              placeholder={texts.postPlaceholder}
              maxLength={80}
              aria-invalid={error !== '' && !title.trim()}
              value={title}
              onValueChange={(text) => {
                setTitle(text);
                // The message goes with the first visible character; spaces alone leave it in
                // place.
                if (text.trim()) setError('');
              }}
              onKeyDown={fieldKeys({ onEnter: save })}
            />
          </FormField>
          <FormField label={texts.duties}>
            <LongTextarea
              rows={4}
              testid="member-edit-description-input"
              aria-label={texts.dutiesLabel}
              placeholder={texts.dutiesPlaceholder}
              value={description}
              onValueChange={setDescription}
            />
          </FormField>
        </FormStack>
        <DialogFooter error={error}>
          <Button variant="outline" disabled={isBusy} onClick={close}>
            {texts.cancel}
          </Button>
          <Button testid="member-edit-save-btn" disabled={isBusy} aria-busy={isBusy} onClick={save}>
            {texts.save}
          </Button>
        </DialogFooter>
      </DialogContent>
    </FormDialog>
  );
}

/**
 * `memberId` is the member to be appointed, and `name` only fills the question.
 */
interface LeadSwitchDialogProps extends MemberDialogProps {
  memberId: string;
  name: string;
}

/**
 * Asks before the lead changes. Both the question and the button take their words from the roster
 * texts, and the switch is marked as not destructive, since `setPrincipal` can offer an undo.
 */
export function LeadSwitchDialog({ settings, memberId, name, onClose }: LeadSwitchDialogProps) {
  const texts = useRosterTexts();
  const isBusy = useStore(settings.state).busyKey !== null;
  return (
    <ConfirmDialog
      title={texts.promoteTitle}
      question={texts.promoteHint(name)}
      action={texts.confirmPromote}
      isDestructive={false}
      isBusy={isBusy}
      testids={{ dialog: 'member-promote-dialog', confirm: 'confirm-set-principal' }}
      onConfirm={async () => {
        // Stays open on false, which comes from a failed request, but also when the member is gone
        // or leads already.
        if (await settings.setPrincipal(memberId)) onClose();
      }}
      onClose={onClose}
    />
  );
}

/**
 * `occupiedIds` is passed on to `addMember`, which refuses those agents. The two profile flags
 * only serve to explain an empty list.
 */
interface MemberPickerDialogProps extends MemberDialogProps {
  spaceId: string;
  candidates: readonly MemberCandidate[];
  occupiedIds: ReadonlySet<string>;
  hasProfiles: boolean;
  profilesLoaded: boolean;
}

/** Stays open, so that several agents can be added in a row. */
export function MemberPickerDialog({
  settings,
  spaceId,
  candidates,
  occupiedIds,
  hasProfiles,
  profilesLoaded,
  onClose,
}: MemberPickerDialogProps) {
  const texts = useRosterTexts();
  // Disables every add button at once, so that the next agent can be chosen only after the running
  // write has ended.
  const isBusy = useStore(settings.state).busyKey !== null;
  const [searchText, setSearchText] = useState('');
  // Worked out anew on each render, so the list follows both the search text and the candidates
  // handed in.
  const found = findCandidates(candidates, searchText);
  // Explains an empty list, and the order matters: until the profiles are loaded, their absence
  // says nothing. After that, no candidates at all gives `noCandidates`, while five candidates of
  // whom none fits the search give `noMatch`.
  const findReason = () => {
    if (!profilesLoaded) return texts.readingProfiles;
    if (!hasProfiles) return texts.noProfiles;
    return candidates.length === 0 ? texts.noCandidates : texts.noMatch;
  };
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent testid="member-picker-dialog">
        <DialogHeader>
          <DialogTitle>{texts.pickTitle}</DialogTitle>
          <DialogDescription>{texts.pickHint}</DialogDescription>
        </DialogHeader>
        <SearchField
          aria-label={texts.searchLabel}
          placeholder={texts.searchPlaceholder}
          value={searchText}
          onValueChange={setSearchText}
        />
        <section
          aria-label={texts.candidates}
          className="-mx-item-gap flex h-empty-sm flex-col gap-micro overflow-y-auto px-item-gap"
        >
          {found.map((candidate) => (
            <div
              key={candidate.id}
              className="flex items-center gap-card-gap rounded-lg px-item-gap py-card-pad-sm transition-colors hover:bg-muted/half"
            >
              <MemberAvatar
                agentId={candidate.id}
                spaceId={spaceId}
                avatar={candidate.avatar}
                name={candidate.name}
                className="size-icon-xl text-sm"
              />
              <div className="flex min-w-none flex-1 flex-col">
                <span className="truncate font-medium text-sm">{candidate.name}</span>
                <span className="truncate text-muted-foreground text-xs">
                  {candidate.signature || texts.noSignature}
                </span>
              </div>
              <Button
                variant="outline"
                size="sm"
                aria-label={texts.joinLabel(candidate.name)}
                disabled={isBusy}
                onClick={() => settings.addMember(candidate, occupiedIds)}
              >
                {texts.join}
              </Button>
            </div>
          ))}
          {found.length === 0 && (
            <div className="m-auto flex max-w-compact flex-col items-center gap-form text-center">
              <p className="text-muted-foreground text-sm leading-relaxed">{findReason()}</p>
              {profilesLoaded && candidates.length === 0 && (
                <Button
                  variant="outline"
                  size="sm"
                  testid="member-picker-new-agent"
                  onClick={() => {
                    // The dialog is open for as long as it is rendered, so its owner is told to
                    // take it away before the page changes to the form for a new agent.
                    onClose();
                    router.navigate('agents', { tab: 'new' });
                  }}
                >
                  <Plus aria-hidden />
                  {texts.newAgent}
                </Button>
              )}
            </div>
          )}
        </section>
        <DialogFooter>
          <Button variant="outline" testid="member-picker-close-btn" onClick={onClose}>
            {texts.close}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
