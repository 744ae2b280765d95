/*
 * Shows the chosen model on a button and opens a searchable picker from it. The choice is not kept
 * here: value comes from the parent, and a pick goes out through onChange, so the button changes
 * only once the parent passes a new value. Just the open state of the popover is local.
 */
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../design/button';
import { Popover, PopoverContent, PopoverTrigger } from '../../design/popover';
import { ModelLabel } from '../../model_choice/model_label';
import { ModelPicker } from '../../model_choice/model_picker';
import { classifyModelCategory } from '../../model_choice/provider_brands';
import { ProviderCategoryIcon } from '../../model_choice/provider_icon';
import { focusSearch } from '../../models/picker_popover';
import { type AgentModelOption, DEFAULT_MODEL_OPTION } from '../profile/agent_model_options';
import { useSettingsTexts } from './settings_texts';

interface ModelGroupSelectProps {
  /** None before they are read. */
  options: readonly AgentModelOption[];
  value: string;
  /** With nothing when the chosen option was taken back. */
  onChange(id?: string): void;
}

/** Chooses one of the space's model groups and models. */
export function ModelGroupSelect({ options, value, onChange }: ModelGroupSelectProps) {
  const texts = useSettingsTexts();
  const [isOpen, setIsOpen] = useState(false);
  const chosen = options.find(({ id }) => id === value);
  // A default value without an option reads as an invitation to choose. Another unknown id shows
  // '…', as happens while the options are still empty, when the button is disabled too.
  const label = chosen?.label ?? (value === DEFAULT_MODEL_OPTION ? texts.chooseModel : '…');
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        child={({ props }) => (
          <Button
            variant="outline"
            testid="agent-model-select-trigger"
            className="model-group-select"
            disabled={options.length === 0}
            {...props}
          >
            <ProviderCategoryIcon provider={chosen ? classifyModelCategory(chosen) : 'other'} />
            <ModelLabel label={label} className="flex-1" />
            <ChevronDown aria-hidden />
          </Button>
        )}
      />
      <PopoverContent
        align="start"
        aria-label={texts.searchModels}
        onOpenAutoFocus={focusSearch}
        className="max-w-dialog-viewport p-stack"
        style={{ width: 'max(420px, var(--radix-popover-trigger-width))' }}
      >
        <ModelPicker
          options={options}
          value={value ? [value] : []}
          multiple={false}
          showThinkingEffort={false}
          searchPlaceholder={texts.searchModels}
          onChange={([id]) => {
            // The picker answers with a list, of which a single choice uses the first place.
            // Taking the choice back gives an empty list, so id is undefined here, and the popover
            // closes either way.
            onChange(id);
            setIsOpen(false);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}
