/*
 * Shows a dialog that adds a provider in two steps: picking a preset, then filling in its form.
 * The inner component holds the step, the last pick and the typed fields, while the outer one
 * holds the saving flag, which the dialog frame needs as well. Once the form reports a created
 * item, the caller is told first and the dialog closes afterwards.
 */
import { useState } from 'react';
import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../design/dialog';
import { FormDialog } from '../design/form_dialog';
import type { CapabilityItem } from './capability_item';
import { beginNewProvider, type NewProviderForm as NewProviderFields } from './new_provider';
import { NewProviderForm } from './new_provider_form';
import { PresetStep } from './preset_step';
import { getProviderPresetCatalog, type ProviderPreset, toProviderDriverPresets } from './provider_presets';
import { useProvidersTexts } from './providers_texts';

interface ProviderBindModalProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /** Those of the window by default. */
  drivers?: readonly ProviderDriverSpec[];
  /** Awaited before the dialog closes. */
  onCreate?: (item: CapabilityItem) => Promise<void> | void;
}

interface BindStepsProps extends Pick<ProviderBindModalProps, 'drivers' | 'onCreate'> {
  isSaving: boolean;
  onSaving(isSaving: boolean): void;
  onClose(): void;
}

function BindSteps({ drivers = [], isSaving, onSaving, onClose, onCreate }: BindStepsProps) {
  const texts = useProvidersTexts();
  // An empty list counts the same as a missing one: both fall back to the drivers that the window
  // knows.
  const presets = drivers.length > 0 ? toProviderDriverPresets(drivers) : getProviderPresetCatalog();
  // Null means that the picking step is showing; going back from the form sets it to null again.
  const [preset, setPreset] = useState<ProviderPreset | null>(null);
  // Kept apart from `preset`, so the last pick is still marked after going back. Without any
  // presets it is an empty string.
  const [lastId, setLastId] = useState(presets[0]?.id ?? '');
  /** By preset: whoever looks at the others once more finds it again. */
  const [typed, setTyped] = useState<Record<string, NewProviderFields>>({});
  // A preset without typed fields shows a new beginning, and its first change is merged onto one.
  // The updater works from `all`, so changes that follow each other quickly don't overwrite one
  // another.
  return (
    <>
      <DialogHeader>
        <DialogTitle>{texts.bindTitle}</DialogTitle>
        <DialogDescription>{preset ? texts.configureHint : texts.pickHint}</DialogDescription>
      </DialogHeader>
      {preset ? (
        <NewProviderForm
          preset={preset}
          form={typed[preset.id] ?? beginNewProvider(preset)}
          onChange={(changes) =>
            setTyped((all) => ({
              ...all,
              [preset.id]: { ...(all[preset.id] ?? beginNewProvider(preset)), ...changes },
            }))
          }
          isSaving={isSaving}
          onSaving={onSaving}
          onBack={() => setPreset(null)}
          onCreated={async (item) => {
            // If this rejects, `onClose` isn't reached and the rejection goes to the form that
            // called.
            await onCreate?.(item);
            onClose();
          }}
        />
      ) : (
        <PresetStep
          presets={presets}
          selectedId={lastId}
          onPick={(picked) => {
            setLastId(picked.id);
            setPreset(picked);
          }}
          onCancel={onClose}
        />
      )}
    </>
  );
}

/** Adds a provider. Each opening begins anew, and nothing that was typed outlives it. */
export function ProviderBindModal({ open, onOpenChange, ...rest }: ProviderBindModalProps) {
  // Lives above the steps because both the dialog frame and the form inside it depend on it.
  const [isSaving, setSaving] = useState(false);
  const close = () => onOpenChange(false);
  return (
    <FormDialog open={open} isSaving={isSaving} onClose={close}>
      <DialogContent data-testid="inline-auth-dialog" className="max-w-onboarding">
        <BindSteps isSaving={isSaving} onSaving={setSaving} onClose={close} {...rest} />
      </DialogContent>
    </FormDialog>
  );
}
