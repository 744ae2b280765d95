/*
 * Shows two foldable entries, one for idle compaction and one for storage collection. Field and
 * switch changes go through the editor into the strategy being edited, and come back as a new
 * strategy prop. The two collection buttons take another path: they call the session operation
 * directly and report its result as a notification, without touching the edited strategy. Both
 * paths respect the same disabled flag, but only the buttons also wait for a running collection.
 */
import { Archive, Loader2 } from 'lucide-react';
import { useState } from 'react';
import type { ContextStrategy } from '../../../shared/api/context_strategy';
import { runSessionStorageGc } from '../../data/session_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { formatErrorMessage, notify } from '../../design/notify';
import { Switch } from '../../design/switch';
import { formatBytes } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import { Foldout } from './foldout';
import type { StrategyEditor } from './strategy_editor';
import { IDLE_FIELDS, STORAGE_FIELDS } from './tuning_fields';
import { TuningGrid } from './tuning_grid';
import { WatermarkModeButtons } from './watermark_mode_buttons';

/** Works with what the daemon holds, not with what is being edited. */
function StorageCollection({ disabled }: { disabled: boolean }) {
  const t = useMessages();
  // Shared by both buttons, so a preview and a real run can't be started from here side by side.
  const [isRunning, setRunning] = useState(false);
  // Serves both buttons: true asks for a dry run without force, false for a forced run that isn't
  // dry. The two flags are always opposite.
  const collect = async (isPreview: boolean) => {
    setRunning(true);
    try {
      const result = await runSessionStorageGc({ dryRun: isPreview, force: !isPreview });
      // Counts missing from the result are shown as 0 instead of leaving the message with
      // undefined values.
      const { deletedMessages = 0, reclaimedBytes = 0 } = result;
      const values = { messages: deletedMessages, bytes: formatBytes(reclaimedBytes) };
      notify.success(t('settings.space.ctxGcResult', values));
    } catch (error) {
      // The error ends here, so the click handlers can ignore the returned promise.
      notify.error(t('settings.space.ctxGcFailed'), formatErrorMessage(error));
    } finally {
      // Runs after a failure too; otherwise both buttons would stay disabled until the component
      // is mounted again.
      setRunning(false);
    }
  };
  return (
    <div className="flex flex-wrap gap-item-gap">
      <Button
        variant="outline"
        size="sm"
        testid="storage-gc-preview"
        disabled={disabled || isRunning}
        onClick={() => collect(true)}
      >
        <Archive aria-hidden />
        {t('settings.space.ctxGcPreview')}
      </Button>
      <Button
        variant="outline"
        size="sm"
        testid="storage-gc-run"
        disabled={disabled || isRunning}
        onClick={() => collect(false)}
      >
        {isRunning && <Loader2 aria-hidden className="animate-spin" />}
        {t('settings.space.ctxGcRun')}
      </Button>
    </div>
  );
}

interface LifecycleListProps {
  /**
   * The edited strategy, which may differ from the stored one until a save.
   */
  strategy: ContextStrategy;
  editor: StrategyEditor;
  disabled: boolean;
}

/** The settings for sessions that nobody uses. */
export function LifecycleList({ strategy, editor, disabled }: LifecycleListProps) {
  const t = useMessages();
  const { idleCompact, storageGc } = strategy;
  // The editor merges only the top level of the strategy, so the nested record must be handed over
  // whole. With { enabled: false }, the spread keeps the delays and watermarks and replaces just
  // that member. It starts from the record of this render, so changes that belong together should
  // go in one call.
  const changeIdle = (changes: object) => editor.change({ idleCompact: { ...idleCompact, ...changes } });
  // Same rule as above: passing only the changed members would drop the rest of the storage
  // record.
  const changeStorage = (changes: object) => editor.change({ storageGc: { ...storageGc, ...changes } });
  // Builds the head of both entries. A long name is cut off, and the badge disappears on small
  // screens to leave it room.
  const describe = (name: string, badge: string) => (
    <>
      <span className="truncate font-medium">{name}</span>
      <Badge variant="secondary" size="2xs" className="max-sm:hidden">
        {badge}
      </Badge>
    </>
  );
  // The idle entry picks its fields by the current watermark mode. Switching the mode changes only
  // that member, so the numbers of the other mode stay in the record and reappear on switching
  // back.
  return (
    <ul data-testid="compaction-lifecycle-accordion" className="flex flex-col gap-item-gap">
      <Foldout
        data-testid="lifecycle-item-idle-compact"
        triggerTestId="lifecycle-trigger-idle-compact"
        title={describe(t('settings.space.ctxIdleName'), t('settings.space.ctxIdleBadge'))}
        after={
          <Switch
            size="sm"
            testid="idle-compact-enabled"
            aria-label={t('settings.space.ctxIdleName')}
            checked={idleCompact.enabled}
            disabled={disabled}
            onCheckedChange={(enabled) => changeIdle({ enabled })}
          />
        }
      >
        <WatermarkModeButtons
          testid="idle-watermark-mode"
          value={idleCompact.watermarkMode}
          onChange={(watermarkMode) => changeIdle({ watermarkMode })}
        />
        <TuningGrid
          owner={idleCompact}
          fields={IDLE_FIELDS[idleCompact.watermarkMode]}
          disabled={disabled}
          onChange={changeIdle}
        />
      </Foldout>
      <Foldout
        data-testid="lifecycle-item-storage-gc"
        triggerTestId="lifecycle-trigger-storage-gc"
        title={describe(t('settings.space.ctxGcName'), t('settings.space.ctxGcBadge'))}
        after={
          <Switch
            size="sm"
            testid="storage-gc-enabled"
            aria-label={t('settings.space.ctxGcName')}
            checked={storageGc.enabled}
            disabled={disabled}
            onCheckedChange={(enabled) => changeStorage({ enabled })}
          />
        }
      >
        <TuningGrid owner={storageGc} fields={STORAGE_FIELDS} disabled={disabled} onChange={changeStorage} />
        <StorageCollection disabled={disabled} />
      </Foldout>
    </ul>
  );
}
