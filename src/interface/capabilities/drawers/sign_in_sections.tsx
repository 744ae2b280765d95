/*
 * Draws two sections for a provider with a sign-in: a collapsible one with the login card and, if
 * there is one, the fixed address, and one with the account's id and alias. The alias and the
 * state of the connection test belong to the caller, which gets changes and test requests through
 * callbacks. Only the open state of the first section lives here.
 */
import { ChevronDown, KeyRound } from 'lucide-react';
import { useState } from 'react';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../design/collapsible/collapsible';
import { FormField } from '../../design/form_field';
import { Input } from '../../design/input';
import { mergeClasses } from '../../design/merge_classes';
import { FixedEndpoint } from '../../providers/fixed_endpoint';
import type { PingState } from '../../providers/ping_result';
import { useMessages } from '../../texts/message_formatter';
import { useCapabilityTexts } from '../capability_texts';
import { DetailSection, Fact, FactList } from './detail_sections';
import { OfficialLoginCard } from './official_login_card';

/**
 * The fields of `PingState` are gathered in `ping` and passed on to `FixedEndpoint` as they are,
 * so a field added there arrives without a change here.
 */
interface SignInSectionsProps extends PingState {
  provider: ProviderRecord;
  /**
   * Shown as given; typing only calls `onAliasChange`, and the input stays the same until the
   * caller passes the new value.
   */
  alias: string;
  onAliasChange(alias: string): void;
  /** The address that the driver doesn't let anyone change. */
  fixedEndpoint: string;
  /**
   * Can be reached only where `fixedEndpoint` is given, as the control that calls it isn't drawn
   * otherwise.
   */
  onTestPing(): void;
}

/** For providers that are used through a subscription: the sign-in, and whose it is. */
export function SignInSections({
  provider,
  alias,
  onAliasChange,
  fixedEndpoint,
  onTestPing,
  ...ping
}: SignInSectionsProps) {
  const t = useMessages();
  const texts = useCapabilityTexts();
  // Open at first. Folding hides just the login card: the fixed address stands outside
  // `CollapsibleContent` and stays in view.
  const [isOpen, setOpen] = useState(true);
  // The status decides before the list of accounts does, so an account that is still in the record
  // after signing out isn't shown as signed in. Of several accounts the first one counts; a
  // missing or empty list gives undefined, which ends in the "not signed in" text below.
  const accountId = provider.loginStatus === 'logged_in' ? provider.accounts?.[0]?.accountId : undefined;
  return (
    <>
      <section data-testid="detail-section-credentials" className="flex flex-col gap-item-gap">
        <Collapsible open={isOpen} onOpenChange={setOpen}>
          <CollapsibleTrigger
            child={({ props }) => (
              <button
                {...props}
                type="button"
                data-testid="detail-credentials-toggle"
                className="flex items-center gap-item-gap text-left text-sm"
              >
                <KeyRound aria-hidden className="size-icon-xs text-muted-foreground" />
                <span className="font-semibold">{t('detailConfig.credentials')}</span>
                <span className="text-muted-foreground text-xs">{texts.deviceFlow}</span>
                <ChevronDown
                  aria-hidden
                  className={mergeClasses(
                    'ml-auto size-icon-xs text-muted-foreground transition-transform',
                    isOpen && 'rotate-180',
                  )}
                />
              </button>
            )}
          />
          {fixedEndpoint && <FixedEndpoint {...ping} address={fixedEndpoint} onTestPing={onTestPing} />}
          <CollapsibleContent>
            <OfficialLoginCard provider={provider} />
          </CollapsibleContent>
        </Collapsible>
      </section>
      <DetailSection title={t('detailConfig.account')} testid="detail-section-account">
        <FactList>
          <Fact label={texts.accountId} testid="detail-account-id">
            {accountId || texts.notSignedIn}
          </Fact>
        </FactList>
        <FormField label={texts.accountAlias}>
          <Input
            testid="detail-alias-input"
            placeholder={texts.accountAliasPlaceholder}
            value={alias}
            onValueChange={onAliasChange}
          />
        </FormField>
      </DetailSection>
    </>
  );
}
