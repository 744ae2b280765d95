import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { Button } from '../../design/button';
import { Popover, PopoverContent, PopoverTrigger } from '../../design/popover';
import { ModelPicker } from '../../model_choice/model_picker';
import { classifyModelCategory } from '../../model_choice/provider_brands';
import { ProviderCategoryIcon } from '../../model_choice/provider_icon';
import { type AgentModelOption, DEFAULT_MODEL_OPTION } from '../profile/agent_model_options';
import { useSettingsTexts } from './settings_texts';

const SMALLEST_LIST = 420;

interface ModelGroupSelectProps {
  options: readonly AgentModelOption[];
  value: string;
  /** With nothing when the chosen option was taken back. */
  onChange(id?: string): void;
}

/** Chooses one of the space's model groups and models. */
export function ModelGroupSelect({ options, value, onChange }: ModelGroupSelectProps) {
  const texts = useSettingsTexts();
  const [isOpen, setIsOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const chosen = options.find(({ id }) => id === value);
  const label = chosen?.label ?? (value && value !== DEFAULT_MODEL_OPTION ? value : texts.chooseModel);
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        child={({ props }) => (
          <Button
            variant="outline"
            testid="agent-model-select-trigger"
            className="model-group-select"
            {...props}
            ref={button}
          >
            <ProviderCategoryIcon provider={chosen ? classifyModelCategory(chosen) : 'other'} />
            <span>{label}</span>
            <ChevronDown aria-hidden />
          </Button>
        )}
      />
      <PopoverContent
        align="start"
        className="max-w-dialog-viewport p-stack"
        style={{ width: Math.max(SMALLEST_LIST, button.current?.offsetWidth ?? 0) }}
      >
        <ModelPicker
          options={options}
          value={value ? [value] : []}
          multiple={false}
          showThinkingEffort={false}
          searchPlaceholder={texts.searchModels}
          emptyText={texts.noModels}
          onChange={([id]) => {
            onChange(id);
            setIsOpen(false);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}
