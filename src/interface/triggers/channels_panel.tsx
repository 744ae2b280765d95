/*
 * Draws the card about message channels and the button that leads to where they are set up. The
 * panel holds no state and takes no props: it shows fixed texts from the message formatter and
 * places the button beside the hint on the location. The button is exported too, so it can stand
 * without the card.
 */
import { ExternalLink, Layers } from 'lucide-react';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { HelpTooltip } from '../design/help_tooltip';
import { spaceMemoryTabHref } from '../navigation/route_hash';
import { useMessages } from '../texts/message_formatter';

/** Leads to the forms in which extensions have their message channels set up. */
export function ChannelSettingsButton() {
  const t = useMessages();
  return (
    <Button
      variant="outline"
      size="sm"
      testid="go-to-channels-settings-btn"
      onClick={() => {
        // Only the hash changes, so the page isn't loaded anew; whatever follows the hash has to
        // bring up the connections tab.
        window.location.hash = spaceMemoryTabHref('connections');
      }}
    >
      <ExternalLink aria-hidden />
      {t('triggers.goToChannelsSettings')}
    </Button>
  );
}

export function ChannelsPanel() {
  const t = useMessages();
  return (
    <section
      data-testid="channels-roadmap-card"
      className="flex flex-col gap-card-gap rounded-xl border border-border-subtle bg-card p-panel shadow-sm"
    >
      <div className="flex items-center gap-item-gap">
        <Layers aria-hidden className="size-icon-sm text-muted-foreground" />
        <h2 className="font-semibold text-base">{t('triggers.channelsTitle')}</h2>
        <HelpTooltip content={t('triggers.channelsNotice')} />
        <Badge variant="outline" size="2xs" testid="channels-roadmap-badge">
          {t('triggers.channelsBadge')}
        </Badge>
      </div>
      <p className="max-w-prose text-sm">{t('triggers.channelsDesc')}</p>
      <div className="flex flex-wrap items-center justify-between gap-item-gap rounded-lg bg-muted/subtle px-card-compact py-card-pad-sm">
        <p className="text-muted-foreground text-xs">{t('triggers.channelsLocationHint')}</p>
        <ChannelSettingsButton />
      </div>
    </section>
  );
}
