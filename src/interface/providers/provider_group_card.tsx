/*
 * Draws one configured provider as a row with its icon, name, driver, address, counts, quota and
 * controls. The row has no state: it derives its texts from the record and the given drivers on
 * each render, and hands toggling, refreshing and configuring to the parent through callbacks. The
 * quota and its loading flag come from outside too, so the parent has to pass new values before
 * the row changes.
 */
import { ChevronRight, RefreshCw } from 'lucide-react';
import { Fragment } from 'react';
import type { ProviderDriverSpec, ProviderQuota, ProviderRecord } from '../../shared/api/provider_records';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { IconButton } from '../design/icon_button';
import { mergeClasses } from '../design/merge_classes';
import { Switch } from '../design/switch';
import { ProviderIcon } from '../model_choice/provider_icon';
import { describeProviderDriver, toProviderDriverPresets } from './provider_presets';
import { useProvidersTexts } from './providers_texts';
import { QuotaPill } from './quota_pill';
import { describeAccountCount, lacksCredential, providerQuotaApplies } from './quota_texts';

interface ProviderGroupCardProps {
  provider: ProviderRecord;
  /**
   * Left out, it becomes an empty list and not the window's catalogue, so the provider is then
   * described as having a custom driver.
   */
  drivers?: readonly ProviderDriverSpec[];
  quota?: ProviderQuota | null;
  quotaLoading?: boolean;
  /** For providers that share their display name. */
  showInstanceMeta?: boolean;
  onRefreshQuota?: () => void;
  /**
   * Receives the new state of the switch. The switch follows `provider.enabled`, so it moves only
   * when a changed record comes back.
   */
  onToggle?: (enabled: boolean) => unknown;
  onConfigure?: () => void;
}

/** One configured provider as a row. */
export function ProviderGroupCard({
  provider,
  drivers = [],
  quota = null,
  quotaLoading = false,
  showInstanceMeta = false,
  onRefreshQuota,
  onToggle,
  onConfigure,
}: ProviderGroupCardProps) {
  const texts = useProvidersTexts();
  const { name, icon, driverKey, officialProvider, type, baseUrl, models } = provider;
  // The second fallback is for a display name made of spaces: "  " passes the first `||`, is
  // trimmed to nothing and gives way to `name`.
  const displayName = (provider.displayName || name).trim() || name;
  // A record without the flag counts as enabled; only an explicit false switches it off.
  const isEnabled = provider.enabled !== false;
  const driver = describeProviderDriver(provider, toProviderDriverPresets(drivers));
  // A badge that repeats the title says nothing, so a driver "OpenAI" gets none beside a provider
  // called "openai".
  const isDriverNamed = driver.label.trim().toLowerCase() !== displayName.toLowerCase();
  // These texts also serve as React keys, so they should differ from each other. The instance name
  // goes first when display names alone can't tell two providers apart. An empty address gets a
  // text of its own, and a missing model list counts as 0.
  const meta = [
    ...(showInstanceMeta ? [name] : []),
    baseUrl || texts.noEndpoint,
    texts.modelCount(models?.length ?? 0),
  ];
  // Test ids are built from `name` and not from the display name, which several providers may
  // share. Being switched off fades only the texts; the switch and the configure button stay as
  // they are. The account count is in a span of its own, so that it alone takes the warning colour
  // when a credential is lacking.
  return (
    <div
      data-testid={`provider-group-row-${name}`}
      data-provider-enabled={isEnabled}
      className="flex flex-wrap items-center gap-card-gap rounded-xl border border-border-subtle bg-card px-card-compact py-badge-inset shadow-sm transition-colors hover:border-border"
    >
      <span className="flex size-control-lg shrink-0 items-center justify-center rounded-lg border border-border-subtle bg-background">
        <ProviderIcon
          brand={icon || driverKey || officialProvider || type || name}
          provider={name}
          id={driverKey || type}
          className="size-icon-md"
        />
      </span>
      <div
        className={mergeClasses('flex min-w-preset flex-1 flex-col gap-micro', !isEnabled && 'opacity-half')}
      >
        <div className="flex min-w-none items-center gap-item-gap">
          <span className="truncate font-semibold text-sm">{displayName}</span>
          {driver.label && isDriverNamed && (
            <Badge
              variant="secondary"
              size="2xs"
              title={
                driver.extensionPackage
                  ? texts.providedBy(driver.label, driver.extensionPackage)
                  : driver.label
              }
            >
              {driver.label}
            </Badge>
          )}
        </div>
        <p className="truncate text-muted-foreground text-xs">
          {meta.map((text) => (
            <Fragment key={text}>{text} · </Fragment>
          ))}
          <span className={lacksCredential(provider) ? 'text-warning-foreground-aa' : undefined}>
            {describeAccountCount(provider)}
          </span>
        </p>
      </div>
      <div className="flex shrink-0 items-center gap-item-gap">
        {providerQuotaApplies(provider) && (
          <span className="flex items-center gap-micro">
            <QuotaPill testid={`provider-quota-${name}`} quota={quota} loading={quotaLoading} supportsQuota />
            <IconButton
              variant="ghost"
              size="icon-xs"
              radius="full"
              testid={`btn-refresh-quota-${name}`}
              tip={texts.refreshQuotaOf(displayName)}
              className="min-h-none min-w-none text-muted-foreground"
              onClick={onRefreshQuota}
            >
              <RefreshCw aria-hidden className={quotaLoading ? 'animate-spin' : undefined} />
            </IconButton>
          </span>
        )}
        <Switch
          size="sm"
          testid={`provider-enabled-${name}`}
          aria-label={displayName}
          checked={isEnabled}
          onCheckedChange={onToggle}
        />
        <Button
          variant="ghost"
          size="sm"
          testid={`btn-configure-provider-${name}`}
          aria-label={texts.configureProvider(displayName)}
          onClick={onConfigure}
        >
          {texts.configure}
          <ChevronRight aria-hidden />
        </Button>
      </div>
    </div>
  );
}
