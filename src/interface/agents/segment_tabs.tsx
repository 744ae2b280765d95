import { Tabs, TabsList, TabsTrigger } from '../design/tabs';
import { UnreadIndicator } from '../design/unread_indicator';

interface SegmentTabItem<Id extends string> {
  id: Id;
  label: string;
  /** Something behind the tab waits to be seen. */
  dot?: boolean;
  testId?: string;
}

interface SegmentTabsProps<Id extends string> {
  items: readonly SegmentTabItem<Id>[];
  active: Id;
  ariaLabel: string;
  onChange(id: Id): void;
}

export function SegmentTabs<Id extends string>({ items, active, ariaLabel, onChange }: SegmentTabsProps<Id>) {
  return (
    <Tabs
      value={active}
      onValueChange={(value) => {
        const item = items.find(({ id }) => id === value);
        if (item) onChange(item.id);
      }}
      data-desktop-no-drag
      className="shrink-0"
    >
      <TabsList aria-label={ariaLabel}>
        {items.map(({ id, label, dot, testId }) => (
          // The content of a tab lies elsewhere on the page, so there is no panel that it could name.
          <TabsTrigger
            key={id}
            value={id}
            testid={testId}
            aria-controls={undefined}
            className="px-card-compact"
          >
            {label}
            <UnreadIndicator show={dot === true} size={6} className="absolute top-stack right-stack" />
          </TabsTrigger>
        ))}
      </TabsList>
    </Tabs>
  );
}
