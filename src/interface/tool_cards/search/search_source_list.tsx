/*
 * Shows the sites a search found as small buttons with icon and host name, and passes the full
 * address on when one is pressed. Only the first few are drawn; the rest become a number.
 */
import { Globe } from 'lucide-react';
import { useState } from 'react';
import { openDesktopExternalUrl } from '../../data/clipboard_operations';
import type { SearchSource } from '../../messages/tool_text';

/**
 * Eight sources give six buttons and `+2`.
 */
const SHOWN_SOURCES = 6;

/** A public service that answers a site's name with its icon. */
const siteIconOf = (host: string) => `https://icons.duckduckgo.com/ip3/${encodeURIComponent(host)}.ico`;

function SiteIcon({ host }: { host: string }) {
  // Kept for each icon by itself: once its image fails to load, the globe takes its place and
  // stays.
  const [isMissing, setMissing] = useState(false);
  if (isMissing) return <Globe aria-hidden className="size-icon-2xs shrink-0" />;
  return (
    <img
      src={siteIconOf(host)}
      alt=""
      loading="lazy"
      referrerPolicy="no-referrer"
      className="size-icon-2xs shrink-0 rounded-xs"
      onError={() => setMissing(true)}
    />
  );
}

/** The sites that a web search found. */
export function SearchSourceList({ sources }: { sources: readonly SearchSource[] }) {
  if (sources.length === 0) return null;
  // Zero or negative for six sources or fewer, which hides the number.
  const hidden = sources.length - SHOWN_SOURCES;
  return (
    <div data-testid="tool-search-sources" className="flex flex-wrap items-center gap-stack">
      {sources.slice(0, SHOWN_SOURCES).map(({ url }) => {
        // The constructor throws on an address without a scheme, so sources need absolute ones.
        // They also serve as keys and should be distinct.
        const { hostname } = new URL(url);
        return (
          <button
            key={url}
            type="button"
            title={url}
            aria-label={url}
            className="flex max-w-preset items-center gap-stack rounded-full border border-border-subtle bg-card px-card-pad-sm py-micro text-2xs text-muted-foreground transition-colors hover:border-border hover:text-foreground"
            onClick={() => openDesktopExternalUrl(url).catch(() => {})}
          >
            <SiteIcon host={hostname} />
            <span className="truncate">{hostname}</span>
          </button>
        );
      })}
      {hidden > 0 && <span className="text-2xs text-muted-foreground">+{hidden}</span>}
    </div>
  );
}
