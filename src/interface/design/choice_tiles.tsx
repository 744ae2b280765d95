/*
 * Draws a row of equally wide tiles under a visible legend, with the tile whose id equals `value`
 * marked as pressed. The caller owns the value: a click passes the tile's id through the handler
 * from `useFormEdit`, and the mark moves when `value` changes. The marked state is styled through
 * `aria-pressed`, so looks and accessibility can't drift apart.
 */
import type { LucideIcon } from 'lucide-react';
import { useFormEdit } from './form_edits';
import { mergeClasses } from './merge_classes';

export interface Choice<Id extends string> {
  /**
   * Compared with `value` and used as the React key, so it must be unique within the list.
   */
  id: Id;
  label: string;
  icon?: LucideIcon;
  testid: string;
  /** Of the element. */
  elementId?: string;
}

interface ChoiceTilesProps<Id extends string> {
  label: string;
  choices: readonly Choice<Id>[];
  value: Id;
  /**
   * The click handler compares nothing, so a click on the tile already chosen is passed on too.
   */
  onChange: (id: Id) => void;
  /** The icon above the label, for few choices that matter. */
  isTall?: boolean;
  /**
   * Goes to the fieldset, which disables the buttons inside it natively.
   */
  disabled?: boolean;
  className?: string;
}

/** Few choices that all show at once. */
export function ChoiceTiles<Id extends string>({
  label,
  choices,
  value,
  onChange,
  isTall = false,
  disabled,
  className,
}: ChoiceTilesProps<Id>) {
  const change = useFormEdit(onChange);
  return (
    <fieldset
      disabled={disabled}
      className={mergeClasses('grid auto-cols-fr grid-flow-col gap-item-gap', className)}
    >
      <legend className="mb-item-gap font-medium text-sm">{label}</legend>
      {choices.map(({ id, label: text, icon: Icon, testid, elementId }) => (
        <button
          key={id}
          id={elementId}
          type="button"
          data-testid={testid}
          aria-pressed={id === value}
          onClick={() => change(id)}
          className={mergeClasses(
            `flex min-w-none items-center justify-center gap-item-gap rounded-lg border border-border/shade bg-card px-card-pad-sm
             text-muted-foreground text-sm outline-none transition-colors hover:border-accent-border hover:text-foreground
             focus-visible:ring-2 focus-visible:ring-ring aria-pressed:border-primary aria-pressed:bg-accent/half
             aria-pressed:font-medium aria-pressed:text-foreground
             disabled:pointer-events-none disabled:opacity-half`,
            isTall ? 'min-h-settings-radio flex-col' : 'h-control-lg',
          )}
        >
          {Icon && <Icon aria-hidden className={isTall ? 'size-icon-md' : 'size-icon-sm'} />}
          <span className="truncate">{text}</span>
        </button>
      ))}
    </fieldset>
  );
}
