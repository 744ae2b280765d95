/*
 * Draws one tab of the in-app browser: a button that activates it, a close button laid over its
 * right end, and a tooltip with the details. The label is worked out once from title and address,
 * then shortened only for the button's visible text. Activating and closing go to the shared
 * inappBrowser, and the tab is drawn from the props it gets, so nothing here changes until the
 * owner passes new ones.
 */
import { Globe, LoaderCircle, ShieldCheck, X } from 'lucide-react';
import type { BrowserTabDto } from '../../../shared/api/browser_tabs';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../design/tooltip';
import { useMessages } from '../../texts/message_formatter';
import { inappBrowser } from '../in_app_browser';
import { readableAddress } from '../readable_address';

/**
 * Counts the characters kept, without the ellipsis, so a shortened label is 13 characters long.
 */
const LONGEST_LABEL = 12;

/**
 * A title equal to the address carries nothing of its own, so the readable form of the address
 * takes its place. An empty title falls back to the address as it stands.
 */
const describeTab = ({ title, url }: Pick<BrowserTabDto, 'title' | 'url'>) =>
  (title === url ? readableAddress(url) : title || url).trim();

function shortenTabLabel(label: string): string {
  // Spreading splits the text by code points, where slice on the string would count UTF-16 units
  // and could cut an emoji's surrogate pair in half.
  const characters = [...label];
  // A label of exactly 12 characters stays whole, while 'abcdefghijklm' with 13 becomes
  // 'abcdefghijkl…'.
  return characters.length > LONGEST_LABEL ? `${characters.slice(0, LONGEST_LABEL).join('')}…` : label;
}

interface BrowserTabProps {
  tab: BrowserTabDto;
  isActive: boolean;
  /** The tab was clicked. Who chose it by keyboard stays among the tabs. */
  onPageWanted(): void;
}

export function BrowserTab({ tab, isActive, onPageWanted }: BrowserTabProps) {
  const t = useMessages();
  const { id, proxy, lastLoadError } = tab;
  // The tooltip and the close button's accessible label use this uncut, so tabs that look alike
  // after shortening can still be told apart.
  const label = describeTab(tab);
  const Icon = tab.isLoading ? LoaderCircle : Globe;
  // The close button is a sibling of the tab's button, since buttons can't be nested. It is
  // positioned absolutely, and the wide right padding of the tab's button keeps the label from
  // running under it.
  return (
    <li className="relative flex shrink-0" data-desktop-no-drag>
      <Tooltip delayDuration={120}>
        <TooltipTrigger
          child={({ props }) => (
            <button
              {...props}
              data-testid={`inapp-browser-tab-${id}`}
              data-active={isActive}
              data-proxy-key={proxy.proxyKey}
              aria-current={isActive ? 'page' : undefined}
              onClick={({ detail }) => {
                void inappBrowser.activate(id);
                // For a click event detail is the click count: 1 or more from a pointer, 0 when
                // Enter or Space pressed the button. A keyboard choice therefore activates the tab
                // without moving the focus to the page.
                if (detail > 0) onPageWanted();
              }}
              className="flex h-control-sm items-center gap-control-tight rounded-md border border-transparent pr-icon-lg pl-card-pad-sm text-muted-foreground text-xs outline-none transition-colors hover:bg-muted/half hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring data-[active=true]:border-border-subtle data-[active=true]:bg-raised data-[active=true]:font-medium data-[active=true]:text-foreground data-[active=true]:shadow-sm"
            >
              <Icon
                aria-hidden
                className={`size-icon-2xs shrink-0 ${tab.isLoading ? 'motion-safe:animate-spin' : ''}`}
              />
              <span className="whitespace-pre">{shortenTabLabel(label)}</span>
              {proxy.mode !== 'direct' && (
                // Its name stands beside the address, and in the tip.
                <ShieldCheck
                  role="img"
                  data-testid={`inapp-browser-tab-proxy-${id}`}
                  aria-label={proxy.presetName ?? proxy.label}
                  className="size-icon-2xs shrink-0 text-accent-foreground"
                />
              )}
              {lastLoadError && (
                <span
                  role="img"
                  data-testid={`inapp-browser-tab-error-${id}`}
                  aria-label={lastLoadError}
                  className="font-semibold text-destructive-text"
                >
                  !
                </span>
              )}
            </button>
          )}
        />
        <TooltipContent
          side="bottom"
          align="start"
          sideOffset={4}
          className="max-w-prose text-wrap break-words"
        >
          <TabDetails tab={tab} label={label} />
        </TooltipContent>
      </Tooltip>
      <button
        type="button"
        data-testid={`inapp-browser-tab-close-${id}`}
        aria-label={`${t('browserTabs.closeTab')}: ${label}`}
        onClick={() => inappBrowser.close(id)}
        className="absolute inset-y-0 right-0 my-auto flex size-icon-lg items-center justify-center rounded-sm text-muted-foreground outline-none transition-colors hover:bg-muted hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
      >
        <X aria-hidden className="size-icon-2xs" />
      </button>
    </li>
  );
}

function TabDetails({ tab, label }: { tab: BrowserTabDto; label: string }) {
  const { proxy, lastLoadError } = tab;
  const url = readableAddress(tab.url);
  // The address line is left out when the label already is the readable address, as for a page
  // whose title equals its address. The proxy line is missing for a direct connection, and the
  // error line when there is no load error.
  return (
    <span className="flex flex-col gap-micro">
      <span className="font-medium">{label}</span>
      {label !== url && <span className="line-clamp-2 break-all opacity-emphasis">{url}</span>}
      {proxy.mode !== 'direct' && <span className="opacity-emphasis">{proxy.label}</span>}
      {lastLoadError && <span>{lastLoadError}</span>}
    </span>
  );
}
