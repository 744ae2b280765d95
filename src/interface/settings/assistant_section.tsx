/*
 * Lets the user name the assistant: the field shows the name from the shared preferences, and each
 * change it reports goes back there.
 */
import { useStore } from '@nanostores/react';
import { Bot } from 'lucide-react';
import { userPreferences } from '../stores/user_preferences_store';
import { useMessages } from '../texts/message_formatter';
import { NameField } from './name_field';
import { SettingsCard } from './settings_card';

export function AssistantSection() {
  const t = useMessages();
  // The name is read from the store and not from local state, so this section renders again when
  // the preferences change elsewhere.
  const { assistantName } = useStore(userPreferences.preferences);
  return (
    <SettingsCard
      testid="card-user-assistant"
      icon={Bot}
      heading={t('settings.space.assistantSectionTitle')}
      help={t('settings.space.assistantNameHint')}
    >
      <NameField
        id="settings-assistant-name-field"
        testid="settings-assistant-name-input"
        label={t('settings.space.assistantNameLabel')}
        placeholder={t('settings.space.assistantNamePlaceholder')}
        value={assistantName}
        onChange={(text) => userPreferences.updatePreferences({ assistantName: text })}
      />
    </SettingsCard>
  );
}
