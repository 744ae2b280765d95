/*
 * Draws a refresh button and a choice of refresh interval, with no state or timer of its own. The
 * interval and the loading flag come from the parent, and both actions go back to it through
 * callbacks. A newly chosen interval therefore has to return as a prop to become the current
 * value.
 */
import { RefreshCw } from 'lucide-react';
import { Button } from '../../design/button';
import { mergeClasses } from '../../design/merge_classes';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { type RefreshIntervalId, refreshIntervalIds } from '../analytics_tabs';
import { useAnalyticsTexts } from '../analytics_texts';

interface RefreshControlsProps {
  interval: RefreshIntervalId;
  /**
   * While true, the button is disabled and its icon spins, so the button can't ask for a second
   * refresh during the first.
   */
  isLoading: boolean;
  onIntervalChange(interval: RefreshIntervalId): void;
  onRefresh(): void;
}

export function RefreshControls({ interval, isLoading, onIntervalChange, onRefresh }: RefreshControlsProps) {
  const texts = useAnalyticsTexts();
  return (
    <div data-testid="data-refresh-interval-group" className="flex items-center gap-stack">
      <Button
        size="sm"
        variant="ghost"
        className="text-xs"
        disabled={isLoading}
        testid="data-refresh-button"
        onClick={onRefresh}
      >
        <RefreshCw aria-hidden className={mergeClasses(isLoading && 'animate-spin')} />
        {texts.refresh}
      </Button>
      <Select
        value={interval}
        onValueChange={(value) => {
          // The lookup in refreshIntervalIds narrows the select's value to RefreshIntervalId
          // without a cast. A value outside the list gives undefined and is ignored.
          const id = refreshIntervalIds.find((candidate) => candidate === value);
          if (id) onIntervalChange(id);
        }}
      >
        <SelectTrigger
          size="sm"
          className="text-xs"
          aria-label={texts.refreshInterval}
          testid="data-refresh-interval-trigger"
        />
        <SelectContent>
          {refreshIntervalIds.map((id) => (
            <SelectItem key={id} value={id} testid={`data-refresh-interval-${id}`}>
              {texts.intervals[id]}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  );
}
