/*
 * Renders the address field of a provider with its connection test, and below it a proxy field
 * that can be folded away. The parent owns the texts, the folded state and the ping state; edits
 * go back to it through callbacks. The panel itself only remembers whether a field has focus,
 * which decides when an unreadable address is marked. Completing an address serves that check
 * alone and never changes what the field shows.
 */
import { ChevronRight, Wifi } from 'lucide-react';
import { useState } from 'react';
import {
  completeAddress,
  completeProxyAddress,
  isProxyAddress,
  isServiceAddress,
  withoutLogin,
} from '../../shared/addresses';
import { Button } from '../design/button';
import { Input } from '../design/input';
import { useMessages } from '../texts/message_formatter';
import { PingResult, type PingState } from './ping_result';
import { useProvidersTexts } from './providers_texts';

/**
 * Extends the ping state so that the props the panel doesn't take out by name can go on to
 * `PingResult` as they are.
 */
interface ProviderEndpointPanelProps extends PingState {
  endpoint: string;
  onEndpointChange: (endpoint: string) => void;
  proxy: string;
  onProxyChange: (proxy: string) => void;
  proxyOpen: boolean;
  onProxyOpenChange: (isOpen: boolean) => void;
  /**
   * The restore button appears only when this is true; by default it is left out.
   */
  canRestoreDefault?: boolean;
  onRestoreDefault?: () => void;
  onTestPing?: () => void;
}

/** Marks a field whose address can't be read, once the user has left it. */
function useAddressMark(isReadable: boolean) {
  // Starts as false, so an unreadable address that is already there on opening is marked at once,
  // before the field was ever entered.
  const [isFocused, setFocused] = useState(false);
  // Spread onto the input as a whole: without both handlers the mark would not disappear while
  // typing or come back on leaving.
  return {
    'aria-invalid': !isReadable && !isFocused,
    onFocus: () => setFocused(true),
    onBlur: () => setFocused(false),
  };
}

/** The address of a provider, and the proxy on the way there. */
export function ProviderEndpointPanel({
  endpoint,
  onEndpointChange,
  proxy,
  onProxyChange,
  proxyOpen,
  onProxyOpenChange,
  canRestoreDefault = false,
  onRestoreDefault,
  onTestPing,
  ...ping
}: ProviderEndpointPanelProps) {
  const t = useMessages();
  const texts = useProvidersTexts();
  // The input keeps `endpoint` as its value. Showing the completed form instead would rewrite the
  // text under the user's cursor.
  const address = completeAddress(endpoint);
  // Two things must hold: the completed address is one of a service, and `withoutLogin` has
  // nothing to take out of it. An address with a login is therefore marked although it could
  // otherwise be read.
  const endpointMark = useAddressMark(isServiceAddress(address) && withoutLogin(address) === address);
  // Called even while the proxy is folded away, since React needs the same hooks in the same order
  // on each render; only the input depends on `proxyOpen`.
  const proxyMark = useAddressMark(isProxyAddress(completeProxyAddress(proxy)));
  return (
    <div className="flex flex-col gap-card-gap">
      <section data-testid="detail-section-endpoint" className="flex flex-col gap-item-gap">
        <header className="flex items-center justify-between gap-item-gap">
          <h3 className="font-semibold text-sm">{texts.endpoint}</h3>
          {canRestoreDefault && (
            <Button
              variant="link"
              size="xs"
              testid="btn-restore-default-endpoint"
              className="text-muted-foreground"
              onClick={onRestoreDefault}
            >
              {t('detailConfig.restoreDefault')}
            </Button>
          )}
        </header>
        <div className="flex gap-item-gap">
          <Input
            {...endpointMark}
            testid="detail-endpoint-input"
            aria-label={texts.endpoint}
            placeholder="https://api.openai.com/v1"
            spellCheck={false}
            className="font-mono"
            value={endpoint}
            onValueChange={onEndpointChange}
          />
          <Button variant="outline" testid="btn-test-ping" onClick={onTestPing}>
            <Wifi aria-hidden />
            <span data-testid="btn-ping-probe">{t('detailConfig.testPing')}</span>
          </Button>
        </div>
        <PingResult {...ping} testingText={texts.asking} describeSuccess={texts.answered} />
      </section>
      <section data-testid="detail-section-proxy" className="flex flex-col gap-item-gap">
        <button
          type="button"
          data-testid="detail-proxy-toggle"
          aria-expanded={proxyOpen}
          onClick={() => onProxyOpenChange(!proxyOpen)}
          className="group flex items-center gap-control-tight self-start rounded-md font-semibold text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
        >
          <ChevronRight
            aria-hidden
            className="size-icon-xs text-muted-foreground transition-transform group-aria-expanded:rotate-90"
          />
          {texts.proxy}
        </button>
        {proxyOpen && (
          <Input
            {...proxyMark}
            testid="detail-proxy-input"
            aria-label={texts.proxy}
            placeholder={texts.proxyPlaceholder}
            spellCheck={false}
            className="font-mono"
            value={proxy}
            onValueChange={onProxyChange}
          />
        )}
      </section>
    </div>
  );
}
