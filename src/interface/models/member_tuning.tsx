/*
 * Offers a select for reasoning effort and one for service tier, each only if the member's model
 * has such options. The options come from the supply through `modelTraits`, the chosen values from
 * the member itself. Each change is reported as a tuning with just the one field that was touched,
 * and null stands for going back to the model's default.
 */
import type { ModelFallback } from '../../shared/api/category_settings';
import type { ModelServiceTier } from '../../shared/api/model_records';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../design/select';
import { type ModelSupply, modelTraits } from './candidate_pool';
import type { MemberTuning } from './category_editor';
import { useModelsTexts } from './models_texts';

interface TuningSelectProps {
  label: string;
  /** Before the chosen value, which says little by itself. */
  prefix: string;
  title?: string;
  testid: string;
  value?: string | null;
  /**
   * Names the default, both as the placeholder and as the entry that clears the choice.
   */
  usualText: string;
  options: readonly { value: string; label: string }[];
  /**
   * Receives null, never an empty string, when the default is picked.
   */
  onChange: (value: string | null) => void;
}

function TuningSelect({
  label,
  prefix,
  title,
  testid,
  value,
  usualText,
  options,
  onChange,
}: TuningSelectProps) {
  // Inside the select an empty string means "not set"; outside it is null. The value is trimmed
  // both here and for `data-set`, so one made only of spaces counts as unset and gets no
  // highlight.
  return (
    <Select value={value?.trim() ?? ''} onValueChange={(next) => onChange(next || null)}>
      <SelectTrigger
        size="sm"
        testid={testid}
        placeholder={usualText}
        aria-label={label}
        title={title}
        className="h-icon-container-sm px-card-pad-sm text-muted-foreground text-xs shadow-none data-[set=true]:border-accent-border data-[set=true]:text-foreground"
        data-set={Boolean(value?.trim())}
      >
        {`${prefix}: ${value?.trim()}`}
      </SelectTrigger>
      <SelectContent>
        <SelectItem value="">{usualText}</SelectItem>
        {options.map((option) => (
          <SelectItem key={option.value} value={option.value}>
            {option.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}

/**
 * A missing or blank name gives way to the id. The id is still what gets stored; the name is only
 * for display.
 */
const nameTier = ({ id, name }: ModelServiceTier) => name?.trim() || id;

interface MemberTuningRowProps {
  supply: ModelSupply;
  member: ModelFallback;
  /** Ends the test ids. */
  suffix: string;
  onChange: (tuning: MemberTuning) => void;
}

/** How hard a member thinks and how fast it answers, where its model lets one choose. */
export function MemberTuningRow({ supply, member, suffix, onChange }: MemberTuningRowProps) {
  const texts = useModelsTexts();
  const { efforts, serviceTiers } = modelTraits(supply, member);
  // With neither efforts nor tiers there is no row at all, so no empty gap appears under the
  // member.
  if (efforts.length === 0 && serviceTiers.length === 0) return null;
  // Text for the tooltip, which lists all tiers. A tier named `Fast` described as `Quick replies`
  // gives `Fast: Quick replies`; without a description just `Fast`, as the filter drops the
  // missing part along with its colon.
  const describeTier = (tier: ModelServiceTier) =>
    [nameTier(tier), tier.description].filter(Boolean).join(': ');
  return (
    <div className="flex flex-wrap gap-control-tight">
      {efforts.length > 0 && (
        <TuningSelect
          label={texts.thinking}
          prefix={texts.thinkingPrefix}
          testid={`group-member-thinking-select-${suffix}`}
          value={member.reasoningEffort}
          usualText={texts.thinkingDefault}
          options={efforts.map((effort) => ({ value: effort, label: effort }))}
          onChange={(reasoningEffort) => onChange({ reasoningEffort })}
        />
      )}
      {serviceTiers.length > 0 && (
        <TuningSelect
          label={texts.speed}
          prefix={texts.speedPrefix}
          title={serviceTiers.map(describeTier).join(' · ')}
          testid={`group-member-speed-select-${suffix}`}
          value={member.serviceTier}
          usualText={texts.speedDefault}
          options={serviceTiers.map((tier) => ({ value: tier.id, label: nameTier(tier) }))}
          onChange={(serviceTier) => onChange({ serviceTier })}
        />
      )}
    </div>
  );
}
