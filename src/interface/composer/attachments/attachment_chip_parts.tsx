/*
 * Holds the look of an attachment's chip and the button that takes it away. The button only
 * reports the click, and its owner does the removing.
 */
import { X } from 'lucide-react';

export const attachmentChipClass = `mr-stack inline-flex h-icon-lg max-w-full select-none items-center gap-stack rounded-md border
  border-border/shade bg-secondary px-micro align-middle text-foreground text-xs transition-colors
  hover:border-accent-border`;

interface AttachmentRemoveButtonProps {
  attachmentId: string;
  label: string;
  onRemove(): void;
}

/**
 * Preventing the default on mouse down leaves focus and selection where they were.
 */
export function AttachmentRemoveButton({ attachmentId, label, onRemove }: AttachmentRemoveButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      data-testid={`remove-attachment-${attachmentId}`}
      data-token-remove
      onMouseDown={(event) => event.preventDefault()}
      onClick={(event) => {
        // Keeps the click from also reaching handlers of the elements around the button.
        event.stopPropagation();
        onRemove();
      }}
      className="relative flex size-icon-md shrink-0 items-center justify-center rounded-sm text-muted-foreground outline-none transition-colors after:absolute after:-inset-micro hover:bg-muted hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
    >
      <X aria-hidden className="size-icon-2xs" />
    </button>
  );
}
