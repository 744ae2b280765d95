import { type FormEvent, useRef, useState } from 'react';
import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../design/dialog';
import type { CapabilityItem } from './capability_item';
import { NewProviderForm } from './new_provider_form';
import { PresetStep } from './preset_step';
import { getProviderPresetCatalog, type ProviderPreset, toProviderDriverPresets } from './provider_presets';
import { useProvidersTexts } from './providers_texts';
import { useLeaveQuestion } from './unsaved_changes';

interface ProviderBindModalProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /** Those of the window by default. */
  drivers?: readonly ProviderDriverSpec[];
  /** Awaited before the dialog closes. */
  onCreate?: (item: CapabilityItem) => Promise<void> | void;
}

interface BindStepsProps extends Pick<ProviderBindModalProps, 'drivers' | 'onCreate'> {
  onClose(): void;
  /** Back at the first step, nothing that was typed is left. */
  onRestart(): void;
}

function BindSteps({ drivers = [], onClose, onRestart, onCreate }: BindStepsProps) {
  const texts = useProvidersTexts();
  const presets = drivers.length > 0 ? toProviderDriverPresets(drivers) : getProviderPresetCatalog();
  const [preset, setPreset] = useState<ProviderPreset | null>(null);
  const [lastId, setLastId] = useState(presets[0]?.id ?? '');
  return (
    <>
      <DialogHeader>
        <DialogTitle>{texts.bindTitle}</DialogTitle>
        <DialogDescription>{preset ? texts.configureHint : texts.pickHint}</DialogDescription>
      </DialogHeader>
      {preset ? (
        <NewProviderForm
          preset={preset}
          onBack={() => {
            setPreset(null);
            onRestart();
          }}
          onCreated={async (item) => {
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
  const hasTyped = useRef(false);
  const restart = () => {
    hasTyped.current = false;
  };
  const close = () => {
    restart();
    onOpenChange(false);
  };
  const { requestLeave, question } = useLeaveQuestion(() => hasTyped.current, close);
  return (
    <Dialog open={open} onOpenChange={requestLeave}>
      <DialogContent
        data-testid="inline-auth-dialog"
        className="max-w-onboarding"
        onInput={({ target }: FormEvent) => {
          if (target instanceof HTMLInputElement && target.form) hasTyped.current = true;
        }}
      >
        {question}
        <BindSteps onClose={close} onRestart={restart} {...rest} />
      </DialogContent>
    </Dialog>
  );
}
