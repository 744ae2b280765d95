/*
 * Lists a group's members with controls to reorder, remove and tune them. The component never
 * changes the order itself: dragging and the arrow buttons both end in `editor.moveMember`, and
 * the new order arrives through the `group` prop. Members are addressed by their position in the
 * list, so each call to the editor relies on the positions of the current render. Local state
 * covers only a drag in progress, from its start to the drop or the end of the drag.
 */
import { ArrowDown, ArrowUp, GripVertical, type LucideIcon, Trash2 } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { Badge } from '../design/badge';
import { IconButton } from '../design/icon_button';
import { ModelLabel } from '../model_choice/model_label';
import { useModelTexts } from '../model_choice/model_texts';
import { useMessages } from '../texts/message_formatter';
import { isMemberAvailable, type ModelSupply } from './candidate_pool';
import type { CategoryEditor } from './category_editor';
import { MemberTuningRow } from './member_tuning';
import { type DraggedMember, putMember } from './model_drag';
import type { EditableModelGroup } from './model_groups';
import { nameModel } from './model_identity';
import { useModelsTexts } from './models_texts';

interface MemberButtonProps {
  icon: LucideIcon;
  /**
   * Serves as the tip. The callers add the model's name, so that the buttons of different rows can
   * be told apart.
   */
  label: string;
  testid?: string;
  disabled?: boolean;
  onClick: () => void;
}

/**
 * `icon` is renamed to `Icon` because JSX takes a lowercase tag for an HTML element. The remaining
 * props go to the button after the fixed ones.
 */
function MemberButton({ icon: Icon, label, ...rest }: MemberButtonProps) {
  return (
    <IconButton
      variant="ghost"
      size="icon-xs"
      tip={label}
      className="min-h-none min-w-none text-muted-foreground"
      {...rest}
    >
      <Icon aria-hidden />
    </IconButton>
  );
}

interface GroupMembersProps {
  group: EditableModelGroup;
  /**
   * Consulted for each member's availability and for the tuning its model offers.
   */
  supply: ModelSupply;
  editor: CategoryEditor;
}

/** The models of a group in the order in which they are tried. */
export function GroupMembers({ group, supply, editor }: GroupMembersProps) {
  const t = useMessages();
  const texts = useModelsTexts();
  const { unavailable } = useModelTexts();
  const { id, members } = group;
  // Only members of this very group can be dropped here: its state doesn't know of the others.
  const [dragged, setDragged] = useState<DraggedMember | null>(null);
  // The position under the pointer, used only to highlight that row. Rows set it with `dragged &&
  // position`: null when the drag did not begin in this group, else the position, including 0,
  // because the test is on `dragged` and not on the number.
  const [target, setTarget] = useState<number | null>(null);
  // Runs after a drop and also on `dragend`, which covers a drag that is cancelled or let go
  // elsewhere. Without the latter, the group would go on accepting drops for a drag that is over.
  const endDrag = () => {
    setDragged(null);
    setTarget(null);
  };
  // On entering too, and on the way between two places: the browser judges a drop by the pointer's last step but one.
  const allowDrop = (event: DragEvent) => {
    // A drag from elsewhere keeps its default handling, so this list does not offer itself as a
    // place to drop.
    if (!dragged) return;
    // Browsers refuse a drop unless the default action is prevented.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
  };
  // The handlers sit on the list and not on the rows, so events bubbling up from a row and those
  // in the gaps between rows are both covered.
  return (
    <ol className="flex flex-col gap-item-gap-xs" onDragEnter={allowDrop} onDragOver={allowDrop}>
      {members.map((member, position) => {
        // The first place makes a member the primary; no flag is stored. It has no button for
        // moving up, and the one for moving down appears once there are two members, disabled on
        // the last. Test ids count the others from 0 while the screen counts from 1: position 1
        // shows `#1` but its tuning row ends in `-0`.
        const isPrimary = position === 0;
        const name = nameModel(member);
        return (
          <li
            key={name}
            draggable
            data-drop-target={target === position}
            onDragStart={(event) => {
              // Keeps the start of the drag from reaching draggable ancestors, which could
              // otherwise take it for their own.
              event.stopPropagation();
              // The same data goes two ways: with the event, for whoever receives the drop, and
              // into local state, which the handlers here read while the drag is under way.
              putMember(event, { groupId: id, position });
              setDragged({ groupId: id, position });
            }}
            onDragEnter={() => setTarget(dragged && position)}
            onDrop={(event) => {
              // A drop that did not begin here is left to bubble to outer handlers. One that did
              // is stopped, so that it isn't handled twice.
              if (!dragged) return;
              event.preventDefault();
              event.stopPropagation();
              editor.moveMember(id, dragged.position, position);
              endDrag();
            }}
            onDragEnd={endDrag}
            className="group/member flex flex-col gap-control-tight rounded-lg border border-border-subtle bg-background px-card-pad-sm py-control-tight data-[drop-target=true]:border-primary"
          >
            <div className="flex items-center gap-control-tight">
              <GripVertical
                aria-hidden
                className="size-icon-2xs shrink-0 cursor-grab text-muted-foreground"
              />
              {isPrimary ? (
                <Badge variant="default" size="2xs">
                  {t('settings.space.groupPrimaryLabel')}
                </Badge>
              ) : (
                <span className="shrink-0 font-mono text-2xs text-muted-foreground">#{position}</span>
              )}
              <ModelLabel label={name} className="flex-1 text-sm" />
              {!isMemberAvailable(supply, member) && (
                <Badge variant="warning" size="2xs">
                  {unavailable}
                </Badge>
              )}
              {!isPrimary && (
                <MemberButton
                  icon={ArrowUp}
                  label={`${texts.moveUp}: ${name}`}
                  onClick={() => editor.moveMember(id, position, position - 1)}
                />
              )}
              {members.length > 1 && (
                <MemberButton
                  icon={ArrowDown}
                  label={`${texts.moveDown}: ${name}`}
                  testid={isPrimary ? `btn-move-primary-down-${id}` : undefined}
                  disabled={position === members.length - 1}
                  onClick={() => editor.moveMember(id, position, position + 1)}
                />
              )}
              <MemberButton
                icon={Trash2}
                label={`${texts.remove}: ${name}`}
                testid={isPrimary ? `btn-remove-primary-${id}` : undefined}
                onClick={() => editor.removeMember(id, position)}
              />
            </div>
            <MemberTuningRow
              supply={supply}
              member={member}
              suffix={`${id}-${isPrimary ? 'primary' : position - 1}`}
              onChange={(tuning) => editor.setMemberTuning(id, position, tuning)}
            />
          </li>
        );
      })}
    </ol>
  );
}
