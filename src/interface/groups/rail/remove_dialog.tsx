/*
 * Shows the confirmation while the controller's state holds a removal, and passes confirm and
 * cancel back to the controller. After a removal it moves the focus to the button of the current
 * filter.
 */
import { useStore } from '@nanostores/react';
import { useRef } from 'react';
import { ConfirmDialog } from '../../design/confirm_dialog';
import type { RailController } from './rail_controller';
import { filterButtonId } from './rail_footer';
import { useRailTexts } from './rail_texts';

/** Asks before a job or connector goes for good. */
export function RemoveDialog({ controller }: { controller: RailController }) {
  const texts = useRailTexts();
  const { removal, filter } = useStore(controller.state);
  // Outlives the dialog, as this component stays mounted when it returns null, and changing it
  // draws nothing.
  const isGone = useRef(false);
  if (!removal) return null;
  const { resource, name, isRemoving, error } = removal;
  return (
    <ConfirmDialog
      title={texts.remove[resource.kind]}
      question={texts.removeText[resource.kind](name)}
      action={texts.confirmRemove}
      isBusy={isRemoving}
      error={error}
      testids={{ dialog: 'project-rail-remove-dialog', confirm: 'project-rail-remove-confirm' }}
      onConfirm={async () => {
        // Set before the wait, so that a dialog that closes before the promise settles already
        // counts as a removal; the outcome then replaces it.
        isGone.current = true;
        isGone.current = await controller.confirmRemove();
      }}
      onClose={controller.cancelRemove}
      onCloseAutoFocus={(event) => {
        // The row from which the user came is gone with its record.
        if (!isGone.current) return;
        // Reset, so that a later cancel gives the focus back in the usual way.
        isGone.current = false;
        event.preventDefault();
        document.querySelector<HTMLElement>(`[data-testid="${filterButtonId(filter)}"]`)?.focus();
      }}
    />
  );
}
