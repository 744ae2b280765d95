/*
 * Renders an anchor from a message's HTML and decides on click who opens it: the page for
 * fragments, the mail helper, the preview host or the browser helper.
 */
import type { MouseEvent, ReactNode } from 'react';
import { openWebPage } from '../../browser/open_web_page';
import { openInPreviewHost } from '../entities/preview_host';
import { goalPreviewTarget, linkedPreviewTarget, parseGoalAddress } from '../links/link_target';
import { openMail } from '../links/open_mail';
import type { HtmlAttributes } from '../markdown/html_attributes';
import { useProjectResourceScope } from '../project_resource_scope';

/** A link that a message wrote in HTML. It never leads the window itself away. */
export function HtmlAnchor({ attributes, children }: { attributes: HtmlAttributes; children: ReactNode }) {
  const scope = useProjectResourceScope();
  const href = String(attributes.href ?? '');
  const isWeb = /^https?:\/\//i.test(href);

  const open = (event: MouseEvent<HTMLAnchorElement>) => {
    // Fragments keep the browser's default, a jump within the page.
    if (href.startsWith('#')) return;
    if (/^mailto:/i.test(href)) {
      openMail(event);
      return;
    }
    // Comes before the host is asked, so an address that nobody takes does nothing.
    event.preventDefault();
    const goal = parseGoalAddress(href);
    const isOpen = openInPreviewHost(
      goal ? goalPreviewTarget(href, goal) : linkedPreviewTarget(href, scope ?? {}),
    );
    // The preview host goes first; only web addresses it declines are opened as pages.
    if (!isOpen && isWeb) openWebPage(href);
  };

  return (
    <a
      {...attributes}
      href={href || undefined}
      {...(isWeb && { target: '_blank', rel: 'noopener noreferrer' })}
      onClick={open}
    >
      {children}
    </a>
  );
}
