/*
 * Draws a button that names the active tab's proxy, with a menu for opening the page again over
 * another one. The proxy comes from the tab, the presets from the shared browser state, and the
 * option to close the original from the screen. Choosing an entry hands its proxy to the screen,
 * which does the reopening; a proxy that isn't listed goes through the custom dialog.
 */
import { useStore } from '@nanostores/react';
import { Shield, ShieldCheck } from 'lucide-react';
import type { BrowserProxyInfo } from '../../../shared/api/browser_tabs';
import { Button } from '../../design/button';
import {
  ChevronDownIcon,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import { mergeClasses } from '../../design/merge_classes';
import { useMessages } from '../../texts/message_formatter';
import type { BrowserScreen } from '../browser_screen';
import { inappBrowser } from '../in_app_browser';
import { ProxyMenuEntries } from './proxy_menu_entries';

/** The proxy of the active tab. It never changes, but the page can be opened again with another. */
export function ProxyBadge({ screen, proxy }: { screen: BrowserScreen; proxy: BrowserProxyInfo }) {
  const t = useMessages();
  const { proxyPresets } = useStore(inappBrowser.state);
  // The custom proxy dialog reads this same setting, so the tick carries over when the user goes
  // on to it from the menu.
  const { closeOriginal } = useStore(screen.state);
  const isDirect = proxy.mode === 'direct';
  // The tooltip uses this label even when the proxy has a preset name, while the button itself
  // prefers that name. For a direct connection the text comes from the messages and not from the
  // proxy's own label.
  const label = isDirect ? t('browserTabs.proxyDirect') : proxy.label;
  const Icon = isDirect ? Shield : ShieldCheck;
  // Opening the menu asks for the presets again, and closing it doesn't. The known ones show at
  // once and are replaced when the answer arrives. ProxyMenuEntries gets no default here, so no
  // entry carries the default badge. A direct connection hides its text where space is narrow,
  // leaving the icon.
  return (
    <DropdownMenu onOpenChange={(isOpen) => isOpen && inappBrowser.refreshProxies()}>
      <DropdownMenuTrigger
        child={({ props }) => (
          <Button
            {...props}
            testid="inapp-browser-proxy-badge"
            data-proxy-mode={proxy.mode}
            variant="ghost"
            size="xs"
            title={t('browserTabs.proxyBadgeTooltip', { label })}
            className={mergeClasses(
              'max-w-preset text-muted-foreground',
              !isDirect && 'bg-accent text-accent-foreground hover:bg-accent-soft',
            )}
          >
            <Icon aria-hidden />
            <span className={mergeClasses('truncate', isDirect && 'hidden @content:inline')}>
              {proxy.presetName ?? label}
            </span>
            <ChevronDownIcon aria-hidden />
          </Button>
        )}
      />
      <DropdownMenuContent testid="inapp-browser-proxy-reopen-menu" align="start">
        <DropdownMenuLabel>{t('browserTabs.proxyReopenMenuTitle')}</DropdownMenuLabel>
        <DropdownMenuCheckboxItem checked={closeOriginal} onCheckedChange={screen.setCloseOriginal}>
          <span data-testid="inapp-browser-reopen-close-original">
            {t('browserTabs.proxySwitchCloseOption')}
          </span>
        </DropdownMenuCheckboxItem>
        <DropdownMenuSeparator />
        <ProxyMenuEntries
          presets={proxyPresets}
          idPrefix="inapp-browser-reopen"
          onSelect={screen.reopenTab}
        />
        <DropdownMenuSeparator />
        <DropdownMenuItem
          testid="inapp-browser-reopen-custom"
          onSelect={() => screen.openProxyDialog('reopen')}
        >
          {t('browserTabs.proxyCustomOption')}
        </DropdownMenuItem>
        <DropdownMenuItem testid="inapp-browser-manage-proxies" onSelect={screen.openProxySettings}>
          {t('browserTabs.proxyOpenManageSettings')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
