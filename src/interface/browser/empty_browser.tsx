/*
 * Draws a placeholder with an address form and buttons for a new tab, the extensions and the proxy
 * settings. It keeps no state of its own: the typed text lives in the address bar of the screen,
 * and the number of extensions comes from the shared browser state. Typing writes each change back
 * to the address bar, and a submit calls the screen without passing the text along. The other
 * actions go to the screen as well.
 */
import { useStore } from '@nanostores/react';
import { Globe, Plus, Puzzle, Shield } from 'lucide-react';
import { Button } from '../design/button';
import { ChevronDownIcon } from '../design/dropdown_menu';
import { EmptyState } from '../design/empty_state';
import { Input } from '../design/input';
import { useMessages } from '../texts/message_formatter';
import { useAddressFocus } from './address/address_field';
import type { BrowserScreen } from './browser_screen';
import { useBrowserTexts } from './browser_texts';
import { inappBrowser } from './in_app_browser';
import { NewTabMenu } from './tabs/new_tab_menu';

function AddressForm({ screen }: { screen: BrowserScreen }) {
  const texts = useBrowserTexts();
  // The input is controlled by this store. Another field on the same address bar therefore shows
  // the same text, and a draft outlives this form.
  const { text } = useStore(screen.addressBar.state);
  const field = useAddressFocus(screen.addressBar);
  return (
    <form
      data-testid="browser-empty-address-form"
      className="mt-item-gap flex w-compact max-w-full gap-item-gap"
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load a new document in place of
        // the interface.
        event.preventDefault();
        // A submit handler has no use for the promise, so void drops it.
        void screen.submitAddress();
      }}
    >
      <Input
        ref={field}
        autoFocus
        testid="browser-empty-address-input"
        className="font-mono"
        aria-label={texts.newTabAddress}
        placeholder={texts.newTabAddressPlaceholder}
        spellCheck={false}
        autoComplete="off"
        value={text}
        onValueChange={screen.addressBar.type}
      />
      <Button type="submit" testid="browser-empty-go">
        {texts.go}
      </Button>
    </form>
  );
}

/** The ways to a first tab. */
export function BrowserEmptyState({ screen }: { screen: BrowserScreen }) {
  const t = useMessages();
  const texts = useBrowserTexts();
  // Starts as an empty list, so the button below counts 0 until an answer of the host has brought
  // the extensions.
  const { extensions } = useStore(inappBrowser.state);
  // The new tab button has two halves: the left one opens a tab at once, the right one opens a
  // menu. The arrow around openTab keeps the click event from arriving as its argument.
  // toggleExtensions and openProxySettings are handed over bare, so they must work when called
  // apart from the screen object.
  return (
    <EmptyState
      testid="browser-empty-state"
      icon={Globe}
      heading={t('browserTabs.emptyTitle')}
      hint={t('browserTabs.emptyHint')}
    >
      <AddressForm screen={screen} />
      <div className="flex flex-wrap items-center justify-center gap-item-gap">
        <span className="flex items-center">
          <Button
            testid="inapp-browser-new-tab-empty"
            variant="outline"
            size="sm"
            className="rounded-r-none border-r-0"
            onClick={() => screen.openTab()}
          >
            <Plus aria-hidden />
            {texts.newTab}
          </Button>
          <NewTabMenu
            screen={screen}
            testid="inapp-browser-empty-proxy-dropdown"
            idPrefix="inapp-browser-empty-new"
            trigger={({ props }) => (
              <Button
                {...props}
                testid="inapp-browser-new-tab-empty-menu"
                variant="outline"
                size="sm"
                className="rounded-l-none has-[>svg]:px-control-tight"
                aria-label={t('browserTabs.newTabMenu')}
                title={t('browserTabs.newTabMenu')}
              >
                <ChevronDownIcon aria-hidden className="size-icon-xs" />
              </Button>
            )}
          />
        </span>
        <Button
          testid="inapp-browser-extensions-btn-empty"
          variant="outline"
          size="sm"
          onClick={screen.toggleExtensions}
        >
          <Puzzle aria-hidden />
          {texts.manageExtensions}
          <span className="font-mono text-2xs text-muted-foreground">{extensions.length}</span>
        </Button>
      </div>
      <Button
        testid="inapp-browser-settings-btn-empty"
        variant="ghost"
        size="sm"
        className="text-muted-foreground"
        onClick={screen.openProxySettings}
      >
        <Shield aria-hidden />
        {t('browserTabs.proxyOpenManageSettings')}
      </Button>
    </EmptyState>
  );
}
