/*
 * Draws the brand mark alone or on a tile, and gives either form one accessible name.
 */
import { BrandMark } from './brand_mark';
import { joinClasses } from './join_classes';

interface BrandLogoProps {
  /** On a small raised tile. */
  withTile?: boolean;
  /** Its size, and with a tile the tile's corners. */
  className?: string;
}

export function BrandLogo({ withTile = false, className }: BrandLogoProps) {
  // BrandMark hides itself by default, so the bare form has to undo that to be announced.
  if (!withTile) {
    return (
      <BrandMark
        role="img"
        aria-label="tessarin"
        aria-hidden={false}
        className={className ?? 'size-icon-sm'}
      />
    );
  }
  // Here the span has the name and the mark stays hidden. A className replaces both default size
  // and corners.
  return (
    <span
      role="img"
      aria-label="tessarin"
      className={joinClasses(
        'flex items-center justify-center bg-foreground text-background shadow-sm',
        className ?? 'size-control-xs rounded-md',
      )}
    >
      <BrandMark className="size-icon-xs" />
    </span>
  );
}
