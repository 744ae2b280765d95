import { useStore } from '@nanostores/react';
import { useId } from 'react';
import { useRelayTexts } from '../../browser/relay/relay_texts';
import { getDesktopPlatform } from '../../data/bridge_access';
import { Button } from '../../design/button';
import { Input } from '../../design/input';
import { createScreenTexts } from '../../texts/screen_texts';
import { findExportFolder, type RelaySettings } from './relay_settings';

/** Only a Mac has a Finder. */
const { useTexts: useRevealLabel } = createScreenTexts({
  'zh-CN': '在文件夹中显示',
  'en-US': 'Show in folder',
});

/** Puts the relay extension where the user's browser can load it from. */
export function RelayExport({ settings }: { settings: RelaySettings }) {
  const { setting: t } = useRelayTexts();
  const state = useStore(settings.state);
  const { config, exportFolder, exported, busyParts } = state;
  const isExporting = busyParts.includes('export');
  const id = useId();
  const revealLabel = useRevealLabel();
  return (
    <section className="flex flex-col gap-item-gap rounded-lg border border-border-subtle p-panel">
      <h3 className="flex items-center gap-control-tight font-medium text-sm">
        {t('exportTitle')}
        {config?.extensionVersion && (
          <span className="font-mono text-2xs text-muted-foreground">v{config.extensionVersion}</span>
        )}
      </h3>
      <label htmlFor={id} className="text-muted-foreground text-xs">
        {t('exportPathLabel')}
      </label>
      <Input
        id={id}
        testid="relay-export-dir-input"
        className="font-mono"
        placeholder={config?.defaultExportDir}
        spellCheck={false}
        autoComplete="off"
        disabled={isExporting}
        value={exportFolder}
        onValueChange={settings.typeExportFolder}
      />
      <div className="flex flex-wrap gap-item-gap">
        <Button size="sm" testid="relay-export-btn" disabled={isExporting} onClick={settings.exportExtension}>
          {t(isExporting ? 'exportingButton' : 'exportButton')}
        </Button>
        <Button
          size="sm"
          variant="outline"
          testid="relay-reveal-finder-btn"
          disabled={findExportFolder(state) === ''}
          onClick={settings.revealExportFolder}
        >
          {getDesktopPlatform() === 'macos' ? t('revealFinderButton') : revealLabel}
        </Button>
      </div>
      {exported?.ok && (
        <p data-testid="relay-export-result" className="break-all font-mono text-muted-foreground text-xs">
          {exported.targetDir} ({exported.copiedFiles.length})
        </p>
      )}
    </section>
  );
}
