/*
 * Lets the user pick the time range of the analytics from a row of presets or from a popover with
 * a start and an end of their own. The chosen range belongs to the parent: it comes in as a prop,
 * and a choice goes out through one of two callbacks. Only the popover's open state and the two
 * typed texts are kept here. The texts become times when the form is submitted, not while the user
 * types.
 */
import { CalendarDays } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../design/button';
import { ChoiceButtons } from '../../design/choice_buttons';
import { FormField } from '../../design/form_field';
import { Input } from '../../design/input';
import { Popover, PopoverContent, PopoverTrigger } from '../../design/popover';
import type { UsageWindow } from '../../stores/usage_snapshot_store';
import { useAnalyticsTexts } from '../analytics_texts';
import { parseLocalTime, type RangePreset } from '../query/time_ranges';

/**
 * The range types 24h and custom have no button in this row; the popover covers both.
 */
const presets = ['today', '1h', '6h', '7d', '30d', 'all'] as const;

interface RangePickerProps {
  range: RangePreset;
  onRangeChange(range: RangePreset): void;
  /**
   * Either bound may be absent, so the receiver has to cope with a window that is open at one end
   * or at both.
   */
  onCustomRange(bounds: Partial<UsageWindow>): void;
}

/**
 * The typed texts are kept outside the popover's content, so they outlast its closing: cancel
 * hides the form without clearing it, and the next opening shows them again.
 */
function CustomRange({ range, onRangeChange, onCustomRange }: RangePickerProps) {
  const texts = useAnalyticsTexts();
  const [isOpen, setOpen] = useState(false);
  const [fromText, setFromText] = useState('');
  const [toText, setToText] = useState('');

  function apply() {
    const fromUnixMs = parseLocalTime(fromText);
    const toUnixMs = parseLocalTime(toText);
    // The bounds are compared with undefined rather than tested for truth, so that 0 ms stays a
    // valid time. A text that gives undefined adds no key at all, since spreading false adds
    // nothing: with just a start, the object is { fromUnixMs }. The range isn't set to custom
    // here; that is up to the receiver.
    onCustomRange({
      ...(fromUnixMs !== undefined && { fromUnixMs }),
      ...(toUnixMs !== undefined && { toUnixMs }),
    });
    setOpen(false);
  }

  // The trigger looks pressed for 24h as well as for custom. Neither matches a button in the row,
  // so without this nothing would show which range is active.
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger
        child={({ props }) => (
          <Button
            variant={range === 'custom' || range === '24h' ? 'outline' : 'ghost'}
            size="sm"
            className="text-xs"
            aria-pressed={range === 'custom' || range === '24h'}
            testid="data-range-custom"
            {...props}
          >
            <CalendarDays aria-hidden />
            {texts.presets.custom}
          </Button>
        )}
      />
      <PopoverContent align="end" aria-label={texts.customRange} className="w-sidebar">
        <form
          className="flex flex-col gap-card-gap"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            apply();
          }}
        >
          <div className="flex items-center justify-between gap-item-gap">
            <h2 className="font-semibold text-sm">{texts.customRange}</h2>
            <Button
              size="xs"
              variant={range === '24h' ? 'default' : 'secondary'}
              testid="data-range-24h"
              onClick={() => {
                // Takes effect at once, without the apply button, and leaves the typed texts
                // unused.
                onRangeChange('24h');
                setOpen(false);
              }}
            >
              {texts.presets['24h']}
            </Button>
          </div>
          <FormField label={texts.from}>
            <Input type="datetime-local" size="xs" value={fromText} onValueChange={setFromText} />
          </FormField>
          <FormField label={texts.to}>
            <Input type="datetime-local" size="xs" value={toText} onValueChange={setToText} />
          </FormField>
          <div className="flex justify-end gap-item-gap">
            <Button size="sm" variant="outline" onClick={() => setOpen(false)}>
              {texts.cancel}
            </Button>
            <Button size="sm" type="submit">
              {texts.apply}
            </Button>
          </div>
        </form>
      </PopoverContent>
    </Popover>
  );
}

export function RangePicker(props: RangePickerProps) {
  const texts = useAnalyticsTexts();
  return (
    <div data-testid="data-range-presets" className="flex items-center gap-stack">
      <ChoiceButtons<RangePreset>
        label={texts.range}
        choices={presets.map((id) => ({ key: id, text: texts.presets[id], testId: `data-range-${id}` }))}
        chosen={props.range}
        onChoose={props.onRangeChange}
        className="flex-nowrap"
      />
      <CustomRange {...props} />
    </div>
  );
}
