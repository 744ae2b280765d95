import { Fragment, type MouseEvent } from 'react';
import { mergeClasses } from '../design/merge_classes';
import { useShellTexts } from './shell_texts';

export interface BreadcrumbItem {
  label?: string;
  onClick?: (event: MouseEvent) => void;
}

interface TopbarBreadcrumbProps {
  items?: readonly BreadcrumbItem[];
  ariaLabel?: string;
  testId?: string;
  itemTestId?: string;
  currentTestId?: string;
  className?: string;
}

/** The way to the page on show; the last item is its title. */
export function TopbarBreadcrumb({
  items = [],
  ariaLabel,
  testId = 'topbar-breadcrumb',
  itemTestId = 'topbar-breadcrumb-item',
  currentTestId = 'topbar-breadcrumb-current',
  className,
}: TopbarBreadcrumbProps) {
  const texts = useShellTexts();
  const shown = items
    .map(({ label = '', onClick }) => ({ label: label.trim(), onClick }))
    .filter(({ label }) => label !== '');

  return (
    <nav
      aria-label={ariaLabel ?? texts.breadcrumb}
      data-testid={testId}
      className={mergeClasses(
        'flex min-w-0 items-center gap-item-gap-sm whitespace-nowrap text-sm',
        className,
      )}
    >
      {shown.map(({ label, onClick }, index) => {
        const isLast = index === shown.length - 1;
        const item = { 'data-testid': isLast ? currentTestId : itemTestId, title: label };
        return (
          <Fragment key={`${index}:${label}`}>
            {index > 0 && (
              <span aria-hidden className="text-muted-foreground/half">
                /
              </span>
            )}
            {isLast ? (
              <span
                {...item}
                aria-current="page"
                data-breadcrumb-current="true"
                className="truncate font-semibold"
              >
                {label}
              </span>
            ) : onClick ? (
              <button
                {...item}
                type="button"
                data-desktop-no-drag
                onClick={onClick}
                className="truncate rounded-sm text-muted-foreground transition-colors hover:text-foreground"
              >
                {label}
              </button>
            ) : (
              <span {...item} className="truncate text-muted-foreground">
                {label}
              </span>
            )}
          </Fragment>
        );
      })}
    </nav>
  );
}
