import { useState } from 'react';
import { handFocusTo } from '../design/focus_handover';
import { Popover, PopoverContent, PopoverTrigger } from '../design/popover';
import type { RenderTrigger } from '../design/trigger_slot';
import { ModelPicker } from '../model_choice/model_picker';
import type { ModelPickerOption } from '../model_choice/picker_options';

/** For layers that open on a list: who knows the name can type it at once. */
export function focusSearch(event: Event): void {
  const layer = event.currentTarget;
  const search = layer instanceof Element && layer.querySelector('input');
  if (!search) return;
  event.preventDefault();
  search.focus();
}

interface PickerPopoverProps<Option extends ModelPickerOption> {
  trigger: RenderTrigger;
  options: readonly Option[];
  value?: string;
  onPick: (option: Option) => void;
  align?: 'start' | 'end';
  searchPlaceholder: string;
  emptyText?: string;
  /** The test id of what takes the button's place once something is chosen. */
  successor?: string;
}

/** A button that opens the list of models and closes it with the choice. */
export function PickerPopover<Option extends ModelPickerOption>({
  trigger,
  options,
  value,
  onPick,
  align = 'start',
  searchPlaceholder,
  emptyText,
  successor,
}: PickerPopoverProps<Option>) {
  const [isOpen, setOpen] = useState(false);
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger child={trigger} />
      <PopoverContent
        align={align}
        className="w-[min(520px,calc(100vw-32px))] p-none"
        onOpenAutoFocus={focusSearch}
        onCloseAutoFocus={() => successor && handFocusTo(successor)}
      >
        <ModelPicker
          multiple={false}
          compactHeight
          // As high as the providers beside the list need, as far as there is room.
          className="max-h-[min(440px,calc(var(--radix-popover-content-available-height)-2px))]"
          listClassName="max-h-none"
          showThinkingEffort={false}
          options={options}
          value={value ? [value] : []}
          searchPlaceholder={searchPlaceholder}
          emptyText={emptyText}
          onChange={([picked]) => {
            const option = options.find(({ id }) => id === picked);
            if (!option || picked === value) return;
            setOpen(false);
            onPick(option);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}
