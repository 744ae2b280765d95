/*
 * Holds the fixed tables behind the settings navigation: the sections in order, each assigned to a
 * tier, and the tiers with their headings. The types for section and id are derived from the
 * section table, so the table is the one place where an id is defined. The sidebar walks the tiers
 * and picks the sections of each, while page and search go through the sections directly.
 */
import {
  Activity,
  Bot,
  Info,
  Keyboard,
  type LucideIcon,
  Minimize2,
  Palette,
  RefreshCw,
  Sliders,
  User,
} from 'lucide-react';
import type { MessageKey } from '../texts/message_keys';

/**
 * Checks the rows of the table below, which keep their own narrower literal types.
 */
interface SectionRow {
  readonly id: string;
  readonly tier: 'user' | 'client' | 'space' | 'standalone';
  readonly titleKey: MessageKey;
  readonly icon: LucideIcon;
  readonly testId: string;
}

/** In the order of the navigation. */
export const SETTINGS_SECTIONS = [
  {
    id: 'profile',
    tier: 'user',
    titleKey: 'settings.space.tabProfile',
    icon: User,
    testId: 'tab-user-profile',
  },
  {
    id: 'assistant',
    tier: 'user',
    titleKey: 'settings.space.tabAssistant',
    icon: Bot,
    testId: 'tab-user-assistant',
  },
  {
    id: 'appearance',
    tier: 'client',
    titleKey: 'settings.space.tabAppearance',
    icon: Palette,
    testId: 'tab-client-appearance',
  },
  {
    id: 'advanced',
    tier: 'client',
    titleKey: 'settings.space.tabAdvanced',
    icon: Sliders,
    testId: 'tab-client-advanced',
  },
  {
    id: 'shortcuts',
    tier: 'client',
    titleKey: 'settings.space.navShortcuts',
    icon: Keyboard,
    testId: 'tab-client-shortcuts',
  },
  {
    id: 'context',
    tier: 'space',
    titleKey: 'settings.space.tabContext',
    icon: Minimize2,
    testId: 'tab-space-context',
  },
  {
    id: 'daemon',
    tier: 'space',
    titleKey: 'settings.space.tabDaemon',
    icon: Activity,
    testId: 'tab-space-daemon',
  },
  {
    id: 'about',
    tier: 'standalone',
    titleKey: 'settings.space.navAbout',
    icon: Info,
    testId: 'tab-standalone-about',
  },
  {
    id: 'system-update',
    tier: 'standalone',
    titleKey: 'settings.space.navSystemUpdate',
    icon: RefreshCw,
    testId: 'tab-standalone-system-update',
  },
] as const satisfies readonly SectionRow[];

/**
 * `as const` keeps the literal values and `satisfies` checks them without widening, so this is a
 * union of the exact rows.
 */
export type SettingsSection = (typeof SETTINGS_SECTIONS)[number];
/**
 * A new row widens this union, and the page's component map and the search words then fail to
 * compile until they have an entry for it.
 */
export type SettingsSectionId = SettingsSection['id'];

interface SettingsTier {
  /**
   * Taken from the rows, so a tier that no section uses is a type error.
   */
  readonly id: SettingsSection['tier'];
  readonly testId: string;
  /**
   * Left out for 'standalone', whose sections are listed without a heading.
   */
  readonly heading?: { readonly titleKey: MessageKey; readonly helpKey: MessageKey };
}

/**
 * Its order is that of the groups in the sidebar. A section whose tier had no entry here would get
 * no button there.
 */
export const SETTINGS_TIERS: readonly SettingsTier[] = [
  {
    id: 'user',
    testId: 'settings-tier-user',
    heading: { titleKey: 'settings.space.groupUser', helpKey: 'settings.space.groupUserSyncHint' },
  },
  {
    id: 'client',
    testId: 'settings-tier-client',
    heading: { titleKey: 'settings.space.groupClient', helpKey: 'settings.space.groupClientHint' },
  },
  {
    id: 'space',
    testId: 'settings-tier-space',
    heading: { titleKey: 'settings.space.groupSpace', helpKey: 'settings.space.groupSpaceHint' },
  },
  { id: 'standalone', testId: 'settings-standalone-about' },
];
