/*
 * Draws a trail of labels with slashes between them, where an item's place and its `onClick`
 * decide its form. The last one is the current page and stays plain text even if it has an
 * `onClick`. An earlier one is a button when it can be clicked and muted text otherwise. Nothing
 * is kept between renders.
 */
import { Fragment, type MouseEvent } from 'react';
import { useShellTexts } from '../navigation/shell_texts';

interface BreadcrumbItem {
  label: string;
  onClick?: (event: MouseEvent) => void;
}

/** The way to the page on show; the last item is its title. */
export function TopbarBreadcrumb({ items }: { items: readonly BreadcrumbItem[] }) {
  const texts = useShellTexts();
  return (
    <nav
      aria-label={texts.breadcrumb}
      data-testid="topbar-breadcrumb"
      className="flex min-w-0 items-center gap-item-gap-sm whitespace-nowrap text-sm"
    >
      {items.map(({ label, onClick }, index) => {
        // Spread before the other attributes, so the last item's own test id replaces this one.
        // The title shows the whole label where the text is cut short.
        const common = { 'data-testid': 'topbar-breadcrumb-item', title: label };
        // The index keeps equal labels apart: two items 'Shop' get the keys '0:Shop' and '1:Shop'.
        return (
          <Fragment key={`${index}:${label}`}>
            {index > 0 && (
              <span aria-hidden className="text-muted-foreground/half">
                /
              </span>
            )}
            {index === items.length - 1 ? (
              <span
                {...common}
                data-testid="breadcrumb-page-title"
                data-breadcrumb-current="true"
                aria-current="page"
                className="truncate font-semibold"
              >
                {label}
              </span>
            ) : onClick ? (
              <button
                {...common}
                type="button"
                data-desktop-no-drag
                onClick={onClick}
                className="truncate rounded-sm text-muted-foreground transition-colors hover:text-foreground"
              >
                {label}
              </button>
            ) : (
              <span {...common} className="truncate text-muted-foreground">
                {label}
              </span>
            )}
          </Fragment>
        );
      })}
    </nav>
  );
}
