/*
 * Offers the proxy presets for a new tab in a dropdown, plus an entry for a custom proxy. Presets
 * come from the shared inappBrowser state; the choice goes to the screen, which opens the tab or
 * the proxy dialog.
 */
import { useStore } from '@nanostores/react';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../design/dropdown_menu';
import type { RenderTrigger } from '../../design/trigger_slot';
import { useMessages } from '../../texts/message_formatter';
import type { BrowserScreen } from '../browser_screen';
import { inappBrowser } from '../in_app_browser';
import { ProxyMenuEntries } from '../proxies/proxy_menu_entries';

interface NewTabMenuProps {
  screen: BrowserScreen;
  testid: string;
  /** Begins the test ids of the entries. */
  idPrefix: string;
  /**
   * The caller draws the button and must spread the props it is handed onto it, or the button
   * won't open the menu.
   */
  trigger: RenderTrigger;
}

/** Opens a tab with a proxy of the user's choice. */
export function NewTabMenu({ screen, testid, idPrefix, trigger }: NewTabMenuProps) {
  const t = useMessages();
  // The menu draws what the state holds now. A refresh is requested on opening only, because
  // isOpen is false on closing.
  const { proxyPresets, defaultProxyPresetId } = useStore(inappBrowser.state);
  return (
    <DropdownMenu onOpenChange={(isOpen) => isOpen && inappBrowser.refreshProxies()}>
      <DropdownMenuTrigger child={trigger} />
      <DropdownMenuContent testid={testid} align="start">
        <DropdownMenuLabel>{t('browserTabs.newTabMenu')}</DropdownMenuLabel>
        <ProxyMenuEntries
          presets={proxyPresets}
          defaultPresetId={defaultProxyPresetId}
          idPrefix={idPrefix}
          onSelect={screen.openTab}
        />
        <DropdownMenuSeparator />
        <DropdownMenuItem testid={`${idPrefix}-custom`} onSelect={() => screen.openProxyDialog('new')}>
          {t('browserTabs.proxyCustomOption')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
