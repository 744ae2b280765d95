/*
 * Decides what a message shows for an address and follows it through loading to a result.
 * ResourceBlock merges its own ids with the scope around it and asks for the resource's details.
 * With details, a link to a project file becomes a chip that reads nothing until it is opened, and
 * the rest is watched, read and handed to LoadedResourceView. Without details the address is
 * parsed again to tell a web link, a system address, a path of this computer and a rejected
 * address apart. A failed read ends in a notice, or in a button for the file manager if the path
 * is a whole one.
 */
import { FileText } from 'lucide-react';
import { type MouseEvent, type SyntheticEvent, useRef } from 'react';
import { openWebPage } from '../../browser/open_web_page';
import { toastError } from '../../design/notify';
import { basenameOfPath } from '../../resources/media_types';
import { parseResourceLocator } from '../../resources/resource_address';
import { inLocale, useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import type { ResourceRendererProps } from '../elements/resource_renderer';
import { openInPreviewHost } from '../entities/preview_host';
import { openInWindowHint } from '../links/open_in_window_hint';
import { type ProjectResourceScope, useProjectResourceScope } from '../project_resource_scope';
import { placeButtons } from './free_place';
import { LoadedResourceView } from './loaded_resource';
import { QuoteButton, RevealButton, revealFile, revealLabel } from './resource_actions';
import { describeResource, type ResourceDetails } from './resource_details';
import { openResourcePreview } from './resource_preview';
import { useResource } from './use_resource';
import '../links/chips.css';
import './resources.css';

/**
 * The base folder is left out because it comes only from the scope around the block; the ids can
 * be given directly and then win.
 */
interface ResourceBlockProps extends Partial<ResourceRendererProps>, Omit<ProjectResourceScope, 'baseDir'> {
  /** The resource's type as the message names it. */
  mimeType?: string;
}

/**
 * Used for rejected addresses as well as failed reads, so both look the same to the reader.
 */
const unavailableText = (reason: string) =>
  inLocale({ zh: `[资源不可用: ${reason}]`, en: `[Unavailable: ${reason}]` });

/** A path of this computer: the page doesn't read it, the file manager can show it. */
function AbsoluteFile({ href }: { href: string }) {
  const inLocale = useInLocale();
  const name = basenameOfPath(href);
  const open = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    // The address goes on as it came, a path or one with a scheme. An answer of false is reported
    // by revealFile itself, so only rejections are left to catch.
    revealFile({ path: href }).catch(toastError);
  };
  return (
    <button
      type="button"
      className="markdown-chip"
      data-testid="resource-absolute-file"
      data-reason="absolute-file"
      aria-label={`${revealLabel()}: ${name}`}
      title={inLocale({
        zh: `点击在文件管理器中打开: ${href}`,
        en: `Click to show in the file manager: ${href}`,
      })}
      onClick={open}
    >
      <FileText aria-hidden />
      <span className="markdown-chip-label">{name}</span>
    </button>
  );
}

/** A file mentioned in a line; it is read only when somebody opens it. */
function FileChip({ details }: { details: ResourceDetails }) {
  const { locator, displayName } = details;
  // Points to the buttons, which are measured and placed from outside React.
  const actions = useRef<HTMLSpanElement>(null);
  // Ctrl or Cmd with the click opens a window of its own, a plain click a tab in the drawer.
  const open = ({ metaKey, ctrlKey }: MouseEvent) =>
    openResourcePreview(details, metaKey || ctrlKey ? 'window' : 'drawer-tab');
  // Runs on hover and on focus, so keyboard users get the buttons placed as well. The position is
  // worked out anew each time, as the free room around the link depends on the current layout.
  const showActions = ({ currentTarget }: SyntheticEvent) =>
    actions.current && placeButtons(currentTarget, actions.current);
  return (
    <span className="resource-chip">
      <button
        type="button"
        className="markdown-chip"
        data-testid="citation-file-chip"
        data-path={locator.path}
        title={`${displayName}${openInWindowHint()}`}
        onClick={open}
        onMouseEnter={showActions}
        onFocus={showActions}
      >
        <FileText aria-hidden />
        <span className="markdown-chip-label">{displayName}</span>
      </button>
      <span ref={actions} className="resource-chip-actions">
        <QuoteButton details={details} />
        <RevealButton details={details} testId="resource-reveal-in-finder" />
      </span>
    </span>
  );
}

interface StoredResourceProps {
  details: ResourceDetails;
  intent: 'inline' | 'link';
  compact: boolean;
}

/**
 * Shows one of four outcomes of a read: the content, a loading notice, the file manager button or
 * an error notice.
 */
function StoredResource({ details, intent, compact }: StoredResourceProps) {
  const formatMessage = useMessages();
  // The watch ref has to sit on the notice shown while loading: reading starts once that element
  // comes near the visible area. Without it the block would stay in its loading state.
  const [loaded, watch] = useResource(details);
  const { locator, displayName, rawCaption } = details;
  const marks = { 'data-scheme': locator.scheme, 'data-path': locator.path };
  if (loaded.status === 'ready') {
    return (
      <LoadedResourceView details={details} resource={loaded.resource} intent={intent} compact={compact} />
    );
  }
  if (loaded.status === 'loading') {
    return (
      <span
        ref={watch}
        className="resource-notice"
        data-testid="resource-loading"
        role="status"
        data-intent={intent}
        {...marks}
      >
        <i>{locator.scheme}</i> {rawCaption}
        <span className="sr-only">{formatMessage('chat.resourceLoading')}</span>
      </span>
    );
  }
  // Has to come before the notices: a whole path that the project can't read may still be shown in
  // its folder, for example /etc/hosts.
  if (details.isWholePath) return <AbsoluteFile href={details.locator.path} />;
  const { message, errorCode, isForbidden } = loaded;
  // A forbidden file keeps its name, with the reason in attributes and a general text as its
  // title. Other failures show the reason itself.
  return isForbidden ? (
    <span
      className="resource-notice"
      data-testid="resource-unavailable"
      role="status"
      data-reason={message}
      data-error-code={errorCode}
      title={formatMessage('chat.resourceUnavailable')}
      {...marks}
    >
      {displayName}
    </span>
  ) : (
    <span
      className="resource-notice"
      data-testid="resource-error"
      role="status"
      data-reason={message}
      {...marks}
    >
      {unavailableText(message)}
    </span>
  );
}

/**
 * A real link, so the address can be seen and copied, but a click is handled here.
 */
function WebResource({ address, title, spaceId }: { address: string; title: string; spaceId?: string }) {
  const open = (event: MouseEvent) => {
    event.preventDefault();
    // Without a space the key is left out altogether, both in the target and in the options.
    const space = spaceId ? { spaceId } : {};
    // The preview host is asked first; only if it doesn't take the address does the page open as a
    // web page.
    if (openInPreviewHost({ uri: address, title, ...space }, space)) return;
    openWebPage(address);
  };
  return (
    <a href={address} target="_blank" rel="noopener noreferrer" title={title} onClick={open}>
      {title}
    </a>
  );
}

/** Shows what an address in a message names: a picture, a player, a file, a link, or why there is nothing. */
export function ResourceBlock({
  href = '',
  caption,
  alt,
  intent = 'inline',
  compact = false,
  mimeType,
  ...own
}: ResourceBlockProps) {
  const inLocale = useInLocale();
  const around = useProjectResourceScope();
  // A copy, because the loop below writes to it and the scope around is shared with other blocks.
  const scope: ProjectResourceScope = { ...around };
  // An empty id counts as missing: an own projectId of '' inside a scope with p gives p, while an
  // own q replaces it.
  for (const name of ['projectId', 'sessionId', 'turnId', 'spaceId'] as const)
    scope[name] = own[name] || scope[name];

  const details = describeResource({ href, caption, alt, mimeType }, scope);
  if (details) {
    // Only links to project files become chips. An attachment goes through StoredResource even as
    // a link, and so does each inline file.
    return details.locator.kind === 'project' && intent === 'link' ? (
      <FileChip details={details} />
    ) : (
      <StoredResource details={details} intent={intent} compact={compact} />
    );
  }

  // Reached only when there are no details, so this parse serves to explain the address and not to
  // read it.
  const locator = parseResourceLocator(href);
  if (locator.kind === 'http') {
    // The title falls back from the caption to the alternative text and then to the address, so
    // the link has something to show.
    return (
      <WebResource address={locator.href} title={caption || alt || locator.href} spaceId={scope.spaceId} />
    );
  }
  if (locator.kind === 'unsupported') {
    return (
      <span className="resource-notice" data-testid="resource-unsupported" data-scheme={locator.scheme}>
        {inLocale({ zh: `[系统协议: ${locator.scheme}]`, en: `[System address: ${locator.scheme}]` })}
      </span>
    );
  }
  // Stays empty for a kind that gives no reason, and the notice then shows none.
  const reason = locator.kind === 'rejected' ? locator.reason : '';
  if (reason === 'absolute-file') return <AbsoluteFile href={href} />;
  return (
    <span className="resource-notice" data-testid="resource-error" role="status" data-reason={reason}>
      {unavailableText(reason)}
    </span>
  );
}
