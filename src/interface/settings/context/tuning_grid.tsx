/*
 * Turns a list of field descriptions into controls for one record. Values are read from the record
 * by name, and each edit goes out as an object with just the changed member, such as {
 * retentionDays: 30 }; merging it into the full record is the caller's job.
 */
import { Switch } from '../../design/switch';
import { useMessages } from '../../texts/message_formatter';
import { NumberField } from '../number_field';
import type { TuningField } from './tuning_fields';

interface TuningGridProps {
  owner: object;
  /** All of them members of the owner. */
  fields: readonly (Pick<TuningField<object>, 'labelKey' | 'step' | 'min'> & { field: string })[];
  disabled: boolean;
  onChange: (changes: object) => void;
}

/** The settings of one record: numbers side by side, switches in rows. */
export function TuningGrid({ owner, fields, disabled, onChange }: TuningGridProps) {
  const t = useMessages();
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(200px,1fr))] gap-card-gap">
      {fields.map(({ field, labelKey, step, min }) => {
        const label = t(labelKey);
        // Untyped, since the record is known only as an object; the conversions below give each
        // control the type it needs.
        const value: unknown = Reflect.get(owner, field);
        // Compares with undefined, so even a step of 0 would count as a number.
        if (step !== undefined) {
          return (
            <NumberField
              key={field}
              label={label}
              value={Number(value)}
              step={step}
              min={min}
              disabled={disabled}
              onChange={(number) => onChange({ [field]: number })}
            />
          );
        }
        return (
          <div key={field} className="col-span-full flex items-center justify-between gap-panel text-sm">
            {label}
            <Switch
              size="sm"
              aria-label={label}
              checked={Boolean(value)}
              disabled={disabled}
              onCheckedChange={(checked) => onChange({ [field]: checked })}
            />
          </div>
        );
      })}
    </div>
  );
}
