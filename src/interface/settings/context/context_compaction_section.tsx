import { useStore } from '@nanostores/react';
import { Loader2, Minimize2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../design/button';
import { LoadingLine } from '../../design/loading_line';
import { SavedMark } from '../../design/message_lines';
import { notify } from '../../design/notify';
import { Switch } from '../../design/switch';
import { useUnsavedWork } from '../../design/use_unsaved_work';
import { daemonStatus } from '../../stores/daemon_status_store';
import { patchSpaceSettings, spaceSettings } from '../../stores/space_settings_store';
import { formatMessage, useMessages } from '../../texts/message_formatter';
import { SettingsCard } from '../settings_card';
import { ContextCapacity } from './context_capacity';
import { LifecycleList } from './lifecycle_list';
import { PipelineList } from './pipeline_list';
import { createStrategyEditor } from './strategy_editor';
import { BUDGET_FIELDS, WATERMARK_FIELDS } from './tuning_fields';
import { TuningGrid } from './tuning_grid';
import { WatermarkModeButtons } from './watermark_mode_buttons';

const isTextField = (target: EventTarget | null) =>
  target instanceof Element && target.matches('input, textarea, select, [contenteditable="true"]');

export function ContextCompactionSection() {
  const t = useMessages();
  const [editor] = useState(() =>
    createStrategyEditor({ spaceSettings, patchSpaceSettings, notify, formatMessage }),
  );
  useEffect(() => editor.start(), [editor]);
  useUnsavedWork({ getName: () => t('settings.space.contextSectionTitle'), hasChanges: editor.hasChanges });
  const { strategy, isSaving, isSlow, isSaved, errorText } = useStore(editor.state);
  const status = useStore(daemonStatus);
  const isConnected = status?.state === 'connected';
  const disabled = !isConnected;
  // The defaults would pass for what is stored.
  if (useStore(spaceSettings) === null && (isConnected || !status))
    return <LoadingLine>{t('common.loading')}</LoadingLine>;

  return (
    <fieldset
      className="flex min-w-none flex-col gap-panel"
      onFocus={({ target }) => editor.setTyping(isTextField(target))}
      onBlur={({ currentTarget, relatedTarget }) =>
        editor.setTyping(currentTarget.contains(relatedTarget) && isTextField(relatedTarget))
      }
    >
      <SettingsCard
        testid="card-space-context"
        icon={Minimize2}
        heading={t('settings.space.contextSectionTitle')}
        description={t('settings.space.contextSectionDesc')}
      >
        <ContextCapacity isConnected={isConnected} />
        <section data-testid="compaction-global-section" className="flex flex-col gap-card-gap">
          <div className="flex items-center justify-between">
            <h3 className="font-semibold text-sm">{t('settings.space.ctxGlobalTitle')}</h3>
            <Switch
              size="sm"
              testid="compaction-enabled"
              aria-label={t('settings.space.ctxEnabled')}
              checked={strategy.enabled}
              disabled={disabled}
              onCheckedChange={(enabled) => editor.change({ enabled })}
            />
          </div>
          <WatermarkModeButtons
            testid="compaction-watermark-mode"
            value={strategy.watermarkMode}
            onChange={(watermarkMode) => editor.change({ watermarkMode })}
          />
          <TuningGrid
            owner={strategy}
            fields={[...WATERMARK_FIELDS[strategy.watermarkMode], ...BUDGET_FIELDS]}
            disabled={disabled}
            onChange={editor.change}
          />
          <p className="text-muted-foreground text-xs">{t('settings.space.ctxSessionNote')}</p>
        </section>
        <PipelineList pipeline={strategy.pipeline} editor={editor} disabled={disabled} />
        <section className="flex flex-col gap-card-gap">
          <h3 className="font-semibold text-sm">{t('settings.space.ctxLifecycleTitle')}</h3>
          <LifecycleList strategy={strategy} editor={editor} disabled={disabled} />
        </section>
      </SettingsCard>
      <div className="sticky -bottom-layout-pad bg-background pb-card-compact">
        <div className="flex items-center gap-panel rounded-xl border border-border-subtle bg-card px-panel py-card-compact shadow-md">
          <div className="flex min-w-none flex-1 flex-col gap-micro text-xs">
            {errorText && (
              <p role="alert" className="select-text break-words text-destructive-text">
                {errorText}
              </p>
            )}
            {isSaved ? (
              <SavedMark>{t('settings.space.saveSuccess')}</SavedMark>
            ) : (
              <p className="text-muted-foreground">{t('settings.space.strategyClampedHint')}</p>
            )}
          </div>
          <Button
            testid="save-context-strategy"
            disabled={disabled || isSaving}
            aria-busy={isSaving}
            onClick={editor.save}
          >
            {isSlow && <Loader2 aria-hidden className="animate-spin" />}
            {t('settings.space.contextSave')}
          </Button>
        </div>
      </div>
    </fieldset>
  );
}
