/*
 * Renders the settings card that shows the product's logo and name with the versions of client and
 * kernel. The hook supplies what is known of the versions, and describeVersions turns that into
 * two displayable values with the help of the current texts.
 */
import { Info } from 'lucide-react';
import { BrandLogo } from '../design/brand_logo';
import { useMessages } from '../texts/message_formatter';
import { SettingsCard } from './settings_card';
import { useVersions } from './use_versions';
import { describeVersions } from './versions';

export function AboutSection() {
  const t = useMessages();
  // Both values are used twice: as text behind a translated label, and bare in a data attribute,
  // where they can be read in whatever language is set.
  const { client, kernel } = describeVersions(useVersions(), t);
  return (
    <SettingsCard testid="card-standalone-about" icon={Info} heading={t('settings.space.aboutSectionTitle')}>
      <div className="flex items-center gap-panel">
        <BrandLogo withTile className="size-icon-hero rounded-xl [&_svg]:size-icon-xl" />
        <div className="flex min-w-none select-text flex-col gap-micro">
          <p className="font-semibold text-base">tessarin Desktop Workspace</p>
          <p
            data-testid="about-client-version"
            data-client-version={client}
            className="text-muted-foreground text-xs"
          >
            {t('settings.space.clientVersion')}: {client}
          </p>
          <p
            data-testid="about-kernel-version"
            data-kernel-version={kernel}
            className="text-muted-foreground text-xs"
          >
            {t('settings.space.kernelVersion')}: {kernel}
          </p>
        </div>
      </div>
    </SettingsCard>
  );
}
