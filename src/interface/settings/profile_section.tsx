/*
 * Builds the profile card: who the user appears as, the avatar choice, the nickname and the Google
 * sign-in. ProfileSection owns one Google identity for as long as it is mounted, and passes its
 * state to the identity card and the whole object to the panel. Nickname and avatar live in
 * userPreferences instead and are written there on each change, so there is no save step.
 */
import { useStore } from '@nanostores/react';
import { Bot, Coffee, type LucideIcon, Sparkles, Terminal, User } from 'lucide-react';
import { useEffect, useState } from 'react';
import {
  getGoogleIdentityStatus,
  logoutGoogleIdentity,
  onGoogleIdentityEvent,
  startGoogleIdentityLogin,
} from '../data/identity_operations';
import { Avatar, AvatarFallback } from '../design/avatar';
import { Badge } from '../design/badge';
import { HelpTooltip } from '../design/help_tooltip';
import { notify } from '../design/notify';
import { AVATARS, type Avatar as AvatarId, userPreferences } from '../stores/user_preferences_store';
import { formatMessage, useMessages } from '../texts/message_formatter';
import { createGoogleIdentity, type GoogleIdentityState } from './google_identity';
import { GoogleIdentityPanel, SignInBadge } from './google_identity_panel';
import { NameField } from './name_field';
import { SettingsCard } from './settings_card';

/**
 * The Record type demands an entry for each AvatarId, so a new avatar won't compile until it has
 * an icon and a label here. The label is the button's accessible name and isn't translated.
 */
const AVATAR_CHOICES: Readonly<Record<AvatarId, { icon: LucideIcon; label: string }>> = {
  default: { icon: User, label: 'Default' },
  robot: { icon: Bot, label: 'Robot' },
  sparkle: { icon: Sparkles, label: 'Sparkle' },
  terminal: { icon: Terminal, label: 'Hacker' },
  coffee: { icon: Coffee, label: 'Coffee' },
};

/**
 * Shown when there is neither an account nor a nickname; an empty nickname counts as none.
 */
const DEFAULT_NICKNAME = 'Yurnaby';
/**
 * The icon of anyone who isn't signed in, whatever avatar they have picked.
 */
const DEFAULT_AVATAR_ID = 'default';

/** Who the others see: the account once there is one. */
function IdentityCard({ accountId, isMissing }: Pick<GoogleIdentityState, 'accountId' | 'isMissing'>) {
  const t = useMessages();
  // Name and icon follow opposite rules. With nickname 'Ann', avatar 'robot' and no account, the
  // card shows 'Ann' with the default icon; once the account 'me' is there, it shows 'me' with the
  // robot.
  const { nickname, avatar } = useStore(userPreferences.preferences);
  const { icon: Icon } = AVATAR_CHOICES[accountId ? avatar : DEFAULT_AVATAR_ID];
  return (
    <div data-testid="profile-identity-card" className="flex items-center gap-card-gap">
      <Avatar variant="outlined" data-testid="profile-identity-avatar">
        <AvatarFallback>
          <Icon aria-hidden />
        </AvatarFallback>
      </Avatar>
      <div className="flex min-h-control-xl min-w-none flex-1 flex-col justify-center gap-micro">
        <span data-testid="profile-identity-nickname" className="truncate font-semibold text-base">
          {accountId ?? (nickname || DEFAULT_NICKNAME)}
        </span>
        {!isMissing && (
          <span
            data-testid={accountId ? 'profile-identity-account' : 'profile-identity-default-desc'}
            className="text-muted-foreground text-xs"
          >
            {accountId ?? t('settings.space.googleIdentityNotSignedInDesc')}
          </span>
        )}
      </div>
      <SignInBadge isSignedIn={accountId !== null} testid="profile-identity-status" />
    </div>
  );
}

/**
 * The pressed button is derived from the stored avatar, so a click shows only after
 * updatePreferences has changed the store. Picking works without an account too, though the
 * identity card then keeps its default icon.
 */
function AvatarPicker() {
  const t = useMessages();
  const { avatar } = useStore(userPreferences.preferences);
  return (
    <fieldset className="flex gap-card-gap">
      <legend className="mb-item-gap flex items-center gap-control-tight font-medium text-sm">
        {t('settings.space.avatarLabel')}
        <HelpTooltip about={t('settings.space.avatarLabel')} content={t('settings.space.userStoreNotice')} />
      </legend>
      {AVATARS.map((id) => {
        // Renamed with a capital letter because JSX would take a lowercase name for an HTML
        // element.
        const { icon: Icon, label } = AVATAR_CHOICES[id];
        return (
          <button
            key={id}
            type="button"
            aria-label={label}
            aria-pressed={id === avatar}
            data-testid={`avatar-option-${id}`}
            onClick={() => userPreferences.updatePreferences({ avatar: id })}
            className="flex size-control-xl items-center justify-center rounded-full border border-border/shade text-muted-foreground outline-none transition-colors hover:border-accent-border hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-pressed:border-primary aria-pressed:bg-accent aria-pressed:text-accent-foreground aria-pressed:ring-1 aria-pressed:ring-primary focus-visible:aria-pressed:ring-4"
          >
            <Icon aria-hidden className="size-icon-sm" />
          </button>
        );
      })}
    </fieldset>
  );
}

export function ProfileSection() {
  const t = useMessages();
  const { nickname } = useStore(userPreferences.preferences);
  // The function form of useState creates the identity once per mount. If it were created on each
  // render, the effect below would subscribe again every time, and the account or a login under
  // way would be forgotten.
  const [identity] = useState(() =>
    createGoogleIdentity({
      getGoogleIdentityStatus,
      startGoogleIdentityLogin,
      logoutGoogleIdentity,
      onGoogleIdentityEvent,
      notify,
      formatMessage,
    }),
  );
  // start returns the function that ends the subscription, and returning it here makes it the
  // effect's cleanup. Without that, events would still reach the identity after the section has
  // closed.
  useEffect(() => identity.start(), [identity]);
  // Subscribes the section itself, so the identity card changes together with the panel, which
  // reads the same atom.
  const { accountId, isMissing } = useStore(identity.state);
  return (
    <SettingsCard
      testid="card-user-profile"
      icon={User}
      heading={t('settings.space.profileSectionTitle')}
      aside={
        <Badge variant="outline" size="2xs">
          {t('settings.space.groupUserScope')}
        </Badge>
      }
    >
      <IdentityCard accountId={accountId} isMissing={isMissing} />
      <AvatarPicker />
      <NameField
        id="user-nickname-field"
        testid="user-nickname-input"
        label={t('settings.space.nicknameLabel')}
        placeholder={t('settings.space.nicknamePlaceholder')}
        value={nickname}
        onChange={(text) => userPreferences.updatePreferences({ nickname: text })}
      />
      <GoogleIdentityPanel identity={identity} />
    </SettingsCard>
  );
}
