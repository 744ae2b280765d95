/*
 * Draws the settings card that lists the keyboard shortcuts. ShortcutsSection asks
 * listShortcutGroups for the groups, telling it whether the platform is macOS, and hands each one
 * to ShortcutGroup, which prints a row per action and a kbd per key. KeyName replaces a trailing
 * arrow character with an icon.
 */
import { ArrowLeft, ArrowRight, Keyboard, type LucideIcon } from 'lucide-react';
import { useId } from 'react';
import { getDesktopPlatform } from '../data/bridge_access';
import { useMessages } from '../texts/message_formatter';
import { SettingRow, SettingsCard } from './settings_card';
import { listShortcutGroups, type Shortcut } from './shortcut_groups';
import { useShortcutsTexts } from './shortcuts_texts';

const ARROWS: Readonly<Record<string, LucideIcon>> = { '←': ArrowLeft, '→': ArrowRight };

/** Most fonts draw the arrows too small to tell them apart. */
function KeyName({ name }: { name: string }) {
  // Just the last character is looked up, so '⌘←' becomes the text '⌘' and a left arrow icon,
  // while 'K' comes back unchanged. Screen readers skip the icon and get the character from the
  // hidden span.
  const arrow = name.slice(-1);
  const Icon = ARROWS[arrow];
  if (!Icon) return name;
  return (
    <>
      {name.slice(0, -1)}
      <Icon aria-hidden className="size-icon-2xs" />
      <span className="sr-only">{arrow}</span>
    </>
  );
}

/**
 * Action and key texts double as React keys, so an action must be unique within its group and a
 * key within its row.
 */
function ShortcutGroup({ heading, rows }: { heading: string; rows: readonly Shortcut[] }) {
  const headingId = useId();
  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-item-gap-xs">
      <h3 id={headingId} className="text-muted-foreground text-xs">
        {heading}
      </h3>
      {rows.map(({ action, keys }) => (
        <SettingRow key={action} label={action}>
          {keys.map((key) => (
            <kbd
              key={key}
              className="inline-flex items-center whitespace-pre rounded-md border border-border/shade bg-muted/half px-card-pad-sm py-micro font-mono text-xs shadow-xs"
            >
              <KeyName name={key} />
            </kbd>
          ))}
        </SettingRow>
      ))}
    </section>
  );
}

export function ShortcutsSection() {
  const t = useMessages();
  const groups = listShortcutGroups(useShortcutsTexts(), t, getDesktopPlatform() === 'macos');
  return (
    <SettingsCard
      testid="card-client-shortcuts"
      icon={Keyboard}
      heading={t('settings.space.shortcutsSectionTitle')}
      help={t('settings.space.customShortcutsHint')}
    >
      {groups.map((group) => (
        <ShortcutGroup key={group.heading} {...group} />
      ))}
    </SettingsCard>
  );
}
