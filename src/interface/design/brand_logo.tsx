import { BrandMark } from './brand_mark';
import { mergeClasses } from './merge_classes';

interface BrandLogoProps {
  /** On a small raised tile. */
  withTile?: boolean;
  className?: string;
}

export function BrandLogo({ withTile = false, className }: BrandLogoProps) {
  if (!withTile) {
    return (
      <BrandMark
        role="img"
        aria-label="tessarin"
        aria-hidden={false}
        className={mergeClasses('size-icon-sm', className)}
      />
    );
  }
  return (
    <span
      role="img"
      aria-label="tessarin"
      className={mergeClasses(
        'flex size-control-xs items-center justify-center rounded-md bg-foreground text-background shadow-sm',
        className,
      )}
    >
      <BrandMark className="size-icon-xs" />
    </span>
  );
}
