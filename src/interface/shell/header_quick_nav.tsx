/*
 * Offers a header button that leads to the browser, driven by the combined browser presence. The
 * button is there while an agent's session runs or tabs are open. The parent does the navigation
 * and gets the route id 'browser'.
 */
import { useStore } from '@nanostores/react';
import { Globe } from 'lucide-react';
import { IconButton } from '../design/icon_button';
import { mergeClasses } from '../design/merge_classes';
import { useMessages } from '../texts/message_formatter';
import { browserPresence } from './browser_presence';

/** The way to the browser, while there is one to see. */
export function HeaderQuickNav({ onNavigate }: { onNavigate(routeId: string): void }) {
  const formatMessage = useMessages();
  const presence = useStore(browserPresence);
  // Past this line the presence is 'running' or 'open'. Only 'running' adds the highlight, and its
  // pulse is left out for users who prefer reduced motion.
  if (presence === 'none') return null;
  const label = formatMessage('settings.space.navBrowser');
  return (
    <div data-desktop-no-drag className="flex items-center gap-stack">
      <IconButton
        testid="nav-browser-button"
        data-desktop-no-drag
        tip={label}
        variant="ghost"
        size="icon-sm"
        radius="full"
        onClick={() => onNavigate('browser')}
        className={mergeClasses(
          'text-muted-foreground',
          presence === 'running' && 'bg-accent-soft text-primary motion-safe:animate-pulse',
        )}
      >
        <Globe aria-hidden />
      </IconButton>
    </div>
  );
}
