/*
 * Draws one line about a page in the browser, with a button that leads there. A reason that comes
 * with the handoff is shown untranslated; without one, a sentence in the reader's language names
 * the host, or just the page.
 */
import { Globe } from 'lucide-react';
import { openWebPage } from '../../browser/open_web_page';
import { Button } from '../../design/button';
import { useInLocale } from '../../texts/bilingual_text';
import type { BrowserHandoff } from './browser_handoff';
import '../cards/file_cards.css';

/** Leads to the page on which the agent has worked. */
export function BrowserHandoffCard({ handoff }: { handoff: BrowserHandoff }) {
  const inLocale = useInLocale();
  const { url, host, reason } = handoff;
  const open = () => {
    // A handoff may lack an address; the button then still leads somewhere, by setting the hash.
    if (url) openWebPage(url);
    else window.location.hash = '#browser';
  };
  return (
    <div className="message-handoff" data-testid="browser-handoff-card" data-driver="builtin">
      <Globe aria-hidden />
      <span className="truncate">
        {reason ??
          inLocale({
            zh: `浏览器已打开 ${host ?? '目标页面'}`,
            en: `The browser has opened ${host ?? 'the page'}`,
          })}
      </span>
      <Button size="xs" variant="secondary" testid="browser-handoff-open-btn" onClick={open}>
        {inLocale({ zh: '打开浏览器操作 ↗', en: 'Go on in the browser ↗' })}
      </Button>
    </div>
  );
}
