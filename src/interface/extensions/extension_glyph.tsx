import { Puzzle } from 'lucide-react';
import { mergeClasses } from '../design/merge_classes';

/** The extension's own sign where it has one: a character or an emoji, but no word. */
export function ExtensionGlyph({ icon, className }: { icon: unknown; className?: string }) {
  const glyph = typeof icon === 'string' && icon.trim().length <= 4 ? icon.trim() : '';
  return (
    <span
      aria-hidden
      className={mergeClasses(
        'grid size-control-lg shrink-0 place-content-center rounded-lg bg-accent-soft text-accent-foreground text-lg',
        className,
      )}
    >
      {glyph || <Puzzle strokeWidth={1.75} className="size-icon-md" />}
    </span>
  );
}
