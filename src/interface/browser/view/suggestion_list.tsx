import { useEffect, useLayoutEffect, useRef } from 'react';
import type { BrowserViewSuggestions } from '../../../shared/api/browser_view';
import { mergeClasses } from '../../design/merge_classes';
import { useViewTexts } from './view_texts';

interface SuggestionListProps {
  suggestions: BrowserViewSuggestions;
  onPick(value: string): void;
}

/**
 * The suggestions for a field of the page, right below it or, where there is more room, above. The field keeps the
 * focus and works the list by its keys.
 */
export function SuggestionList({ suggestions, onPick }: SuggestionListProps) {
  const texts = useViewTexts();
  const list = useRef<HTMLDivElement>(null);
  const { area, options, highlight } = suggestions;
  useEffect(() => {
    list.current?.children[highlight]?.scrollIntoView({ block: 'nearest' });
  }, [highlight]);
  useLayoutEffect(() => {
    const element = list.current;
    if (!element?.parentElement) return;
    const bottom = area.y + area.height;
    const room = element.parentElement.clientHeight - bottom;
    const isAbove = room < element.offsetHeight && room < area.y;
    element.style.top = `${isAbove ? area.y - element.offsetHeight : bottom}px`;
  });
  return (
    <div
      ref={list}
      role="listbox"
      aria-label={texts.suggestions}
      data-testid="inapp-browser-suggestions"
      onMouseDown={(event) => event.preventDefault()}
      className="absolute max-h-48 overflow-y-auto overscroll-contain rounded-lg border border-border bg-popover p-stack text-popover-foreground text-sm shadow-lg"
      style={{ left: area.x, minWidth: area.width }}
    >
      {options.map(({ value, label }, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the page works the list by keyboard
        // biome-ignore lint/a11y/useFocusableInteractive: and keeps the focus
        <div
          key={value}
          role="option"
          aria-selected={index === highlight}
          onClick={() => onPick(value)}
          className={mergeClasses(
            'flex cursor-default justify-between gap-panel rounded-md px-badge-inset py-control-tight hover:bg-accent/half',
            index === highlight && 'bg-accent text-accent-foreground',
          )}
        >
          <span>{value}</span>
          {label !== value && <span className="text-muted-foreground">{label}</span>}
        </div>
      ))}
    </div>
  );
}
