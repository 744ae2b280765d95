/*
 * Draws one model group as a list item on which models can be dropped. The components read the
 * shared state from editor.state and send changes back through the editor, so nothing here alters
 * a group itself. The first member decides the body: without one, DraftBody asks for a primary;
 * with one, GroupBody shows the members and ways to extend them. The name field sits above both.
 * The only state kept here is whether a dragged model is over the card.
 */
import { useStore } from '@nanostores/react';
import { Plus, Trash2 } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { ArmedButton } from '../design/armed_button';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { handFocusTo } from '../design/focus_handover';
import { Input } from '../design/input';
import { mergeClasses } from '../design/merge_classes';
import { Switch } from '../design/switch';
import { useUnsavedWork } from '../design/use_unsaved_work';
import { useMessages } from '../texts/message_formatter';
import type { CategoryEditor } from './category_editor';
import { GroupMembers } from './group_members';
import { validateGroupName } from './group_names';
import { listMemberOptions, nameGroup } from './model_choices';
import { takeModel } from './model_drag';
import { type EditableModelGroup, filledIdOf, isDefaultGroup, isDraft } from './model_groups';
import { isSameIdentity, isSameModel } from './model_identity';
import { useModelsTexts } from './models_texts';
import { PickerPopover } from './picker_popover';

interface GroupProps {
  group: EditableModelGroup;
  editor: CategoryEditor;
}

/**
 * Each keystroke goes to the editor, while leaving the field or pressing Enter asks it to commit.
 * In between, name and committedName differ, and that difference drives both the validation and
 * the report of unsaved work. Both comparisons trim: with "Fast" stored, typing "Fast " counts as
 * no change and shows no problem.
 */
function NameField({ group, editor }: GroupProps) {
  const t = useMessages();
  const { groups } = useStore(editor.state);
  const { id, name, committedName } = group;
  // A stored name has been accepted once, whatever it looks like.
  const problem = name.trim() === committedName.trim() ? null : validateGroupName(name, id, groups);
  // Links the message to the input for screen readers; the group's id keeps it unique among
  // several cards.
  const problemId = `group-name-problem-${id}`;
  useUnsavedWork({
    getName: () => t('settings.space.groupVirtualNameAriaLabel'),
    hasChanges: () => name.trim() !== committedName.trim(),
  });
  return (
    <div className="flex min-w-none flex-1 flex-col gap-micro">
      <Input
        size="xs"
        autoFocus={isDraft(group)}
        testid={`group-virtual-name-${id}`}
        aria-label={t('settings.space.groupVirtualNameAriaLabel')}
        aria-invalid={problem !== null}
        aria-describedby={problem ? problemId : undefined}
        placeholder={t('settings.space.groupVirtualNamePlaceholder')}
        className="text-ellipsis border-transparent bg-transparent px-control-tight font-semibold shadow-none hover:border-border"
        value={name}
        onValueChange={(text) => editor.typeGroupName(id, text)}
        onBlur={() => editor.commitGroupName(id)}
        onKeyDown={(event) => {
          // While an input method is composing, Enter accepts a candidate and must not commit a
          // half-written name.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          event.preventDefault();
          editor.commitGroupName(id);
        }}
      />
      {problem && (
        <p
          id={problemId}
          role="alert"
          data-testid={`group-name-error-${id}`}
          className="px-control-tight text-destructive-text text-xs"
        >
          {t(problem)}
        </p>
      )}
    </div>
  );
}

/**
 * Shown while the group has no members. The successor names the button that GroupBody shows once a
 * primary is picked: for the id draft_7, filledIdOf gives grp_7, and so
 * select-add-member-for-group-grp_7. Both test ids have to keep the same pattern.
 */
function DraftBody({ group, editor, isTarget }: GroupProps & { isTarget: boolean }) {
  const t = useMessages();
  const texts = useModelsTexts();
  const state = useStore(editor.state);
  // A draft gives undefined here, this one included, which is why the filter below tests primary
  // first.
  const primaries = state.groups.map(({ members }) => members[0]);
  // The callback tells which models to leave out. isSameModel ignores the protocol, so a model
  // that leads a group under one protocol is left out under its others too.
  const unused = listMemberOptions(state, editor.category, (model) =>
    primaries.some((primary) => primary && isSameModel(primary, model)),
  );
  // Where all models lead a group already, one of them may lead another.
  const options = unused.length > 0 ? unused : listMemberOptions(state, editor.category, () => false);
  const hint = t('settings.space.selectPrimaryModelPlaceholder');
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-item-gap rounded-lg border border-border/shade border-dashed p-card-compact text-center text-muted-foreground text-xs">
      {isTarget ? t('settings.space.dropToAddToGroup') : t('settings.space.emptyGroupDraftNotice')}
      {options.length > 0 && (
        <PickerPopover
          options={options}
          searchPlaceholder={texts.searchPrimary}
          emptyText={texts.noPrimary}
          successor={`select-add-member-for-group-${filledIdOf(group)}`}
          onPick={({ identity }) => editor.addModelToGroup(group.id, identity)}
          trigger={({ props }) => (
            <Button {...props} variant="outline" size="sm" testid={`select-primary-for-group-${group.id}`}>
              {hint}
            </Button>
          )}
        />
      )}
    </div>
  );
}

function GroupBody({ group, editor, isConnected }: GroupProps & { isConnected: boolean }) {
  const t = useMessages();
  const texts = useModelsTexts();
  const state = useStore(editor.state);
  const { id, members, degradeEnabled } = group;
  // Here the protocol counts, unlike in DraftBody: only an exact duplicate of a member is left
  // out, so the same model can join again under another protocol.
  const options = listMemberOptions(state, editor.category, (model) =>
    members.some((member) => isSameIdentity(member, model)),
  );
  // The switch below needs a second member, since a lone primary has nothing to fall back on. Its
  // test id is built from the primary, so it changes when another model takes the first place.
  const [primary] = members;
  const degradeLabel = t('settings.space.groupDegradeToggleLabel');
  return (
    <>
      <GroupMembers group={group} supply={state} editor={editor} />
      {options.length > 0 && (
        <PickerPopover
          options={options}
          searchPlaceholder={texts.searchMember}
          emptyText={texts.noMember}
          onPick={({ identity }) => editor.addModelToGroup(id, identity)}
          trigger={({ props }) => (
            <Button
              {...props}
              variant="ghost"
              size="xs"
              testid={`select-add-member-for-group-${id}`}
              className="border border-border/shade border-dashed text-muted-foreground"
            >
              <Plus aria-hidden />
              {texts.addMember}
            </Button>
          )}
        />
      )}
      {primary && members.length > 1 && (
        <div className="mt-auto flex flex-col gap-micro border-border-subtle border-t pt-card-pad-sm">
          <div className="flex items-center justify-between gap-item-gap text-xs">
            {degradeLabel}
            <Switch
              size="sm"
              testid={`group-degrade-toggle-${primary.providerInstanceId}-${primary.modelId}`}
              aria-label={degradeLabel}
              checked={degradeEnabled}
              disabled={!isConnected}
              onCheckedChange={(checked) => editor.setDegradeEnabled(id, checked)}
            />
          </div>
          {!degradeEnabled && (
            <p data-testid={`group-degrade-disabled-hint-${id}`} className="text-muted-foreground text-xs">
              {t('settings.space.groupDegradeDisabledHint')}
            </p>
          )}
        </div>
      )}
    </>
  );
}

interface ModelGroupCardProps extends GroupProps {
  /**
   * Passed on to GroupBody, where it locks the degrade switch while there is no connection.
   */
  isConnected: boolean;
  /** A model is on its way and can be dropped here. */
  isDropPlace: boolean;
}

export function ModelGroupCard({ group, editor, isConnected, isDropPlace }: ModelGroupCardProps) {
  const t = useMessages();
  const isDefault = isDefaultGroup(group, useStore(editor.state));
  // Colours the card and changes the words in DraftBody while a model is held over it.
  const [isTarget, setTarget] = useState(false);
  const { id, members } = group;
  const [primary] = members;
  const deleteLabel = t('common.delete');
  // Serves dragenter and dragover alike. A browser allows a drop only where these events are
  // cancelled, so the early return is what turns a drag away. The effect 'copy' lies within the
  // 'copyMove' that putModel permits; a member from putMember permits only 'move', so it can't be
  // dropped under this effect.
  const offerPlace = (event: DragEvent) => {
    if (!isDropPlace) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setTarget(true);
  };
  return (
    <li
      data-testid={`group-drop-target-${id}`}
      aria-label={nameGroup(group) || t('settings.space.emptyGroupDraftBadge')}
      onDragEnter={offerPlace}
      onDragOver={offerPlace}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // Leaving a child element fires this too, as the event bubbles. relatedTarget is the
        // element being entered, so the highlight stays while that lies inside the card. A null
        // target, as when the pointer leaves the window, fails the instanceof test and clears it.
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setTarget(false);
      }}
      onDrop={(event) => {
        // A drop isn't followed by a dragleave, so the highlight has to be cleared here, whatever
        // was dropped.
        setTarget(false);
        const model = takeModel(event);
        if (!model) return;
        // Cancelled only once a model has been read, so other text keeps the browser's usual
        // handling, such as landing in the name field.
        event.preventDefault();
        editor.addModelToGroup(id, model);
      }}
      className={mergeClasses(
        'flex min-h-card-bind flex-col gap-item-gap rounded-xl border border-border-subtle bg-card p-card-pad-sm shadow-sm transition-colors',
        isDefault && 'border-accent-border',
        isTarget && 'border-primary bg-accent/half ring-2 ring-ring/veil',
      )}
    >
      <div
        data-testid={
          primary
            ? `primary-card-${primary.providerInstanceId}-${primary.modelId}`
            : `primary-card-draft-${id}`
        }
        className="flex items-start gap-control-tight"
      >
        <NameField group={group} editor={editor} />
        <div className="flex h-control-sm shrink-0 items-center gap-control-tight">
          {isDefault && (
            <Badge variant="success" size="2xs" testid={`group-default-primary-${id}`}>
              {t('settings.space.modelDefaultPrimaryIndicator')}
            </Badge>
          )}
          {isDraft(group) ? (
            <Badge variant="outline" size="2xs" testid="empty-group-badge">
              {t('settings.space.emptyGroupDraftBadge')}
            </Badge>
          ) : (
            <Badge variant="secondary" size="2xs">
              {members.length}
            </Badge>
          )}
          <ArmedButton
            size="icon-xs"
            testid={`btn-delete-group-${id}`}
            label={`${deleteLabel} ${nameGroup(group)}`.trim()}
            onConfirm={() => {
              // The button disappears together with its card, so the focus moves to the button
              // that creates groups instead of getting lost.
              editor.deleteGroup(id);
              handFocusTo('create-model-group-btn');
            }}
          >
            <Trash2 aria-hidden />
          </ArmedButton>
        </div>
      </div>
      {primary ? (
        <GroupBody group={group} editor={editor} isConnected={isConnected} />
      ) : (
        <DraftBody group={group} editor={editor} isTarget={isTarget} />
      )}
    </li>
  );
}
