import { Keyboard } from 'lucide-react';
import { useMessages } from '../texts/message_formatter';
import { SettingRow, SettingsCard } from './settings_card';

const SHORTCUTS = [
  { actionKey: 'settings.keyboard.sendMessage', keys: 'Enter' },
  { actionKey: 'settings.keyboard.newline', keys: 'Shift + Enter' },
  { actionKey: 'settings.keyboard.stopInference', keys: 'Esc' },
] as const;

export function ShortcutsSection() {
  const t = useMessages();
  return (
    <SettingsCard
      testid="card-client-shortcuts"
      icon={Keyboard}
      heading={t('settings.space.shortcutsSectionTitle')}
      help={t('settings.space.customShortcutsHint')}
    >
      {SHORTCUTS.map(({ actionKey, keys }) => (
        <SettingRow key={keys} label={t(actionKey)}>
          <kbd className="rounded-md border border-border/shade bg-muted/half px-card-pad-sm py-micro font-mono text-xs shadow-xs">
            {keys}
          </kbd>
        </SettingRow>
      ))}
    </SettingsCard>
  );
}
