import { useStore } from '@nanostores/react';
import { useRef } from 'react';
import { Button } from '../../design/button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../design/dialog';
import { ErrorLine } from '../message_lines';
import type { RailController } from './rail_controller';
import { filterButtonId } from './rail_footer';
import { useRailTexts } from './rail_texts';

/** Asks before a job or connector goes for good. */
export function RemoveDialog({ controller }: { controller: RailController }) {
  const texts = useRailTexts();
  const { removal, filter } = useStore(controller.state);
  const isGone = useRef(false);
  if (!removal) return null;
  const { resource, name, isRemoving, error } = removal;
  return (
    <Dialog open onOpenChange={controller.cancelRemove}>
      <DialogContent
        role="alertdialog"
        showCloseButton={false}
        testid="project-rail-remove-dialog"
        onCloseAutoFocus={(event) => {
          // The row from which the user came is gone with its record.
          if (!isGone.current) return;
          isGone.current = false;
          event.preventDefault();
          document.querySelector<HTMLElement>(`[data-testid="${filterButtonId(filter)}"]`)?.focus();
        }}
      >
        <DialogHeader>
          <DialogTitle>{texts.remove[resource.kind]}</DialogTitle>
          <DialogDescription className="leading-relaxed">
            {texts.removeText[resource.kind](name)}
          </DialogDescription>
        </DialogHeader>
        {error && <ErrorLine>{error}</ErrorLine>}
        <DialogFooter>
          <Button type="button" variant="outline" disabled={isRemoving} onClick={controller.cancelRemove}>
            {texts.cancel}
          </Button>
          <Button
            type="button"
            variant="destructive"
            testid="project-rail-remove-confirm"
            disabled={isRemoving}
            onClick={async () => {
              isGone.current = true;
              isGone.current = await controller.confirmRemove();
            }}
          >
            {texts.confirmRemove}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
