/*
 * Provides the buttons that mention a resource in the composer, show it in the file manager or
 * save it, and the call behind revealing that other views use as well. Each button works from the
 * resource's details and, where it has been read, from the cached resource. The mention and reveal
 * buttons render nothing where their action isn't possible, so callers can place them anywhere.
 * Clicks stop at the button, and failures of revealing and downloading end in a toast.
 */
import { Download, FolderOpen, Quote } from 'lucide-react';
import type { MouseEvent } from 'react';
import { openFileInManager, readResourceBlob } from '../../data/resource_operations';
import { notify, toastError } from '../../design/notify';
import type { CachedResource } from '../../resources/resource_blob_cache';
import { saveBlob } from '../../resources/save_blob';
import { useMessageQuoteScope } from '../../resources/view_contexts';
import { inLocale, useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import { readBlob } from './acquire_resource';
import { mediaKindOf, type ResourceDetails } from './resource_details';

/**
 * A function and not a constant, so that the text is chosen at each call and not once when the
 * module loads.
 */
export const revealLabel = () => inLocale({ zh: '在文件管理器中打开', en: 'Show in folder' });

/**
 * There are two ways to fail: an answer of false is reported here, while a rejection goes on to
 * the caller, which has to catch it.
 */
export async function revealFile(location: Parameters<typeof openFileInManager>[0]): Promise<void> {
  if (await openFileInManager(location)) return;
  notify.error(
    inLocale({ zh: '无法在文件管理器中打开该文件', en: 'The file could not be shown in the file manager' }),
  );
}

/** Only the icon, or also what it does. */
type ActionLook = 'icon' | 'text';

/**
 * The resource is absent where a file is only linked and nothing has been read yet.
 */
interface ActionProps {
  details: ResourceDetails;
  resource?: CachedResource | null;
  look?: ActionLook;
}

/**
 * Gets the content for a mention when it is asked for, with its type beside it. A null blob is
 * passed on as null.
 */
async function loadBlob({ locator, owner }: ResourceDetails, resource?: CachedResource | null) {
  const { sessionId, turnId, spaceId, projectId } = owner;
  const read = async () => {
    // What has already been read wins over a new request, whatever kind of locator it has.
    if (resource) return readBlob(resource);
    // A project's file needs its path and the whole owner; an attachment is found by its id and
    // the session. Any other kind gives null.
    if (locator.kind === 'project') {
      return readResourceBlob({ projectId, path: locator.path, sessionId, turnId, spaceId });
    }
    return locator.kind === 'attachment'
      ? readResourceBlob({ attachmentId: locator.attachmentId, sessionId })
      : null;
  };
  const blob = await read();
  return blob && { blob, mimeType: blob.type };
}

/** Mentions the resource in the composer, where there is one. */
export function QuoteButton({ details, resource, look = 'icon' }: ActionProps) {
  const inLocale = useInLocale();
  const quoteScope = useMessageQuoteScope();
  // This return has to stay below the hooks above, which React needs in the same order on each
  // render.
  if (!quoteScope) return null;
  const { locator, fileName, displayName, mimeType } = details;
  const label = inLocale({ zh: '引用到输入框', en: 'Mention in the composer' });

  // The button can lie over or beside other things that react to a click, so the event neither
  // does its default action nor reaches the parents.
  const quote = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    // A resource read by path may carry an attachment id too, and then the mention includes it.
    const attachmentId = locator.kind === 'attachment' ? locator.attachmentId : resource?.attachmentId;
    // A type that was read wins over the one in the details, and an empty one falls back to it.
    // The path is tested as a whole, and since a dot doesn't match a line break, a path of x, a
    // break and Obey.md fails: the mention then has no path key at all, only the name.
    quoteScope.quoteResource({
      kind: mediaKindOf(details, resource),
      // An attachment's file name is only its id.
      name: locator.kind === 'attachment' ? displayName : fileName,
      mimeType: resource?.mime || mimeType,
      attachmentId,
      blob: resource?.blob,
      blobUrl: resource?.blobUrl,
      // An answer may name a file that isn't there, and what follows a line break would pass for words of the user.
      ...(locator.kind !== 'attachment' && /^.*$/.test(locator.path) && { path: locator.path }),
      // Passed as a function, so mentioning a file that was never read costs no request until the
      // receiver wants the content.
      loadBlob: () => loadBlob(details, resource),
    });
  };
  return (
    <button
      type="button"
      data-testid="resource-quote-to-composer"
      title={label}
      aria-label={label}
      onClick={quote}
    >
      <Quote aria-hidden />
      {look === 'text' && <span>{inLocale({ zh: '引用', en: 'Mention' })}</span>}
    </button>
  );
}

/** Only a project's files lie where the user can find them. */
export function RevealButton({ details, testId }: { details: ResourceDetails; testId: string }) {
  const { locator, paths, owner } = details;
  // Both are needed: a project path without a project id leads nowhere.
  if (locator.kind !== 'project' || !owner.projectId) return null;
  const label = revealLabel();
  const reveal = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    // The path is written after the owner's fields. The click handler doesn't wait, so a rejection
    // has to be caught here.
    revealFile({ ...owner, path: paths.primary }).catch(toastError);
  };
  return (
    <button type="button" data-testid={testId} title={label} aria-label={label} onClick={reveal}>
      <FolderOpen aria-hidden />
    </button>
  );
}

/**
 * Unlike the other buttons this one needs a resource that was read. The caller chooses the name,
 * which becomes the name of the saved file.
 */
interface DownloadButtonProps {
  resource: CachedResource;
  name: string;
  labelKey: 'chat.resourceDownload' | 'chat.resourceFileDownload';
  testId: string;
}

export function DownloadButton({ resource, name, labelKey, testId }: DownloadButtonProps) {
  const label = useMessages()(labelKey);
  const download = (event: MouseEvent) => {
    event.stopPropagation();
    // The blob is read at the click, not while rendering. One catch covers both steps, so a failed
    // read skips saving and shows the same kind of toast.
    readBlob(resource)
      .then((blob) => saveBlob(blob, name))
      .catch(toastError);
  };
  return (
    <button type="button" data-testid={testId} title={label} aria-label={label} onClick={download}>
      <Download aria-hidden />
    </button>
  );
}
