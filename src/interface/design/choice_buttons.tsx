/*
 * Draws a labelled row of toggle buttons, in which the one whose key equals `chosen` reads as
 * pressed. The component holds no state: a press runs the handler that `useFormEdit` makes from
 * `onChoose`, and the look changes when the caller passes a new `chosen`.
 */
import { useFormEdit } from './form_edits';
import { mergeClasses } from './merge_classes';

interface ChoiceButtonsProps<Key extends string> {
  label: string;
  /**
   * Keys must be unique, as they also serve as React keys.
   */
  choices: readonly { key: Key; text: string; testId?: string; disabled?: boolean }[];
  /**
   * A key that is not among the choices leaves all buttons unpressed.
   */
  chosen: Key;
  onChoose(key: Key): void;
  className?: string;
}

/** A choice among a few things, all in view. */
export function ChoiceButtons<Key extends string>({
  label,
  choices,
  chosen,
  onChoose,
  className,
}: ChoiceButtonsProps<Key>) {
  // Hooks may not run inside the `map` below, so the buttons share one handler.
  const choose = useFormEdit(onChoose);
  return (
    <fieldset
      aria-label={label}
      className={mergeClasses(
        'inline-flex w-fit flex-wrap gap-micro rounded-lg border border-border-subtle bg-muted/subtle p-micro',
        className,
      )}
    >
      {choices.map(({ key, text, testId, disabled }) => (
        <button
          key={key}
          type="button"
          data-testid={testId}
          aria-pressed={key === chosen}
          disabled={disabled}
          onClick={() => choose(key)}
          className="h-control-xs whitespace-nowrap rounded-md border border-transparent px-badge-inset text-muted-foreground text-xs outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-half aria-pressed:border-border-subtle aria-pressed:bg-raised aria-pressed:font-medium aria-pressed:text-foreground aria-pressed:shadow-sm"
        >
          {text}
        </button>
      ))}
    </fieldset>
  );
}
