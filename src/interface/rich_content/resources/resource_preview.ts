/*
 * Turns a resource into something a renderer can show, or into a warning that says why it can't.
 * `openResourcePreview` acquires the resource, reads its blob and lets `readPreview` choose a type
 * from path, reported type, size and first bytes. The result joins the target, which goes to the
 * preview host first and to a plugin renderer's window if the host declines. The resource is held
 * from acquisition to the `finally` block, so what needs its bytes has to happen in between.
 */
import type { RendererTarget } from '../../../shared/api/window_records';
import { openPluginRendererWindow } from '../../data/window_operations';
import { formatErrorMessage, notify, toastError } from '../../design/notify';
import { readFileText } from '../../resources/file_text';
import { languageFromPath } from '../../resources/media_types';
import { hasPdfViewer } from '../../resources/pdf_viewer';
import { isPlaylist } from '../../resources/playlists';
import { type CachedResource, releaseResource } from '../../resources/resource_blob_cache';
import { resolveRenderer } from '../../stores/renderer_catalog';
import { formatMessage } from '../../texts/message_formatter';
import type { MessageKey } from '../../texts/message_keys';
import { openInPreviewHost } from '../entities/preview_host';
import { compact } from '../entities/preview_target';
import { acquireCurrentResource, describeReadFailure, readBlob } from './acquire_resource';
import { revealFile } from './resource_actions';
import { mediaKindOf, type ResourceDetails } from './resource_details';

/**
 * The limit itself still passes: a PDF of exactly 10 MiB is shown, one byte more is refused.
 */
const MAX_PDF_BYTES = 10 * 1024 * 1024;
const MAX_TEXT_BYTES = 512 * 1024;
/** A zero byte in here tells that a file is no text. */
const PROBED_BYTES = 1024;

/**
 * Neither office pattern ignores case, so both need the lower-cased path and type that
 * `readPreview` hands them.
 */
const OFFICE_FILE = /\.(?:docx?|xlsx?|pptx?)$/;
const OFFICE_TYPE = /officedocument|msword|ms-excel|ms-powerpoint/;

/** The files that renderers show by themselves, each kind with its type where the resource has none. */
const SHOWN_BY_RENDERERS: readonly { path: RegExp; type: RegExp; fallback: string }[] = [
  { path: /\.x?html?$/, type: /^text\/html/, fallback: 'text/html' },
  { path: /\.(?:mp3|wav|m4a|ogg|oga|flac|aac|opus)$/, type: /^audio\//, fallback: 'audio/mpeg' },
  { path: /\.(?:mp4|webm|mov|m4v)$/, type: /^video\//, fallback: 'video/mp4' },
  { path: /\.(?:png|jpe?g|webp|gif|svg)$/, type: /^image\//, fallback: 'image/png' },
];

/**
 * Callers tell the two shapes apart by the presence of `reason`, so a preview that can be shown
 * must not get a member of that name.
 */
type PreviewContent =
  | { mime: string; content?: string }
  /** Why it isn't shown. */
  | { title: MessageKey; reason: MessageKey };

interface PreviewedFile {
  path: string;
  mime: string;
  blob: Blob;
}

/**
 * The order of the checks matters: PDFs have their own limit, kinds that renderers show have none,
 * and what remains must be short and free of early zero bytes to count as text.
 */
export async function readPreview({
  path: writtenPath,
  mime: type,
  blob,
}: PreviewedFile): Promise<PreviewContent> {
  const path = writtenPath.toLowerCase();
  const mime = type.toLowerCase();
  if (path.endsWith('.pdf') || mime === 'application/pdf') {
    if (blob.size <= MAX_PDF_BYTES) return { mime: 'application/pdf' };
    return { title: 'chat.filePreviewTooLarge', reason: 'chat.filePreviewPdfTooLargeDesc' };
  }
  // Path or type is enough: `a.bin` with `video/webm` is taken as a video.
  const known = SHOWN_BY_RENDERERS.find((kind) => kind.path.test(path) || kind.type.test(mime));
  const start = new Uint8Array(await blob.slice(0, PROBED_BYTES).arrayBuffer());
  // A playlist can bear the name or type of audio; it goes on to the text checks instead. The
  // reported type is returned as written, and the fallback steps in when it is empty.
  if (known && !isPlaylist(start)) return { mime: type || known.fallback };
  if (blob.size > MAX_TEXT_BYTES) {
    return { title: 'chat.filePreviewTooLarge', reason: 'chat.filePreviewTooLargeDesc' };
  }

  // A zero byte at index 1023 refuses the file, one at index 1024 goes unnoticed.
  if (start.includes(0)) {
    return OFFICE_FILE.test(path) || OFFICE_TYPE.test(mime)
      ? { title: 'chat.filePreviewOfficeFallback', reason: 'chat.filePreviewOfficeFallbackDesc' }
      : { title: 'chat.filePreviewBinary', reason: 'chat.filePreviewBinaryDesc' };
  }
  const textType = languageFromPath(writtenPath) === 'markdown' ? 'text/markdown' : 'text/plain';
  return { mime: type || textType, content: await readFileText(blob) };
}

/** Of a project's file the place where it was found: a message may have named it by a shorter path. */
function toTarget(details: ResourceDetails, resource: CachedResource): RendererTarget {
  const { locator, href, displayName, owner } = details;
  const { projectId, sessionId, spaceId } = owner;
  return {
    ...(locator.kind === 'project' ? { path: resource.path } : { uri: href }),
    title: displayName,
    ...compact({ projectId, sessionId, spaceId }),
  };
}

function notifyResourceFailure(error: unknown): void {
  const { isForbidden } = describeReadFailure(error);
  notify.error(isForbidden ? formatMessage('chat.resourceUnavailable') : formatErrorMessage(error));
}

/** Shows a resource in the side panel, or in a window of its own; a file outside the project in its folder. */
export async function openResourcePreview(
  details: ResourceDetails,
  placement: 'drawer-tab' | 'window',
): Promise<void> {
  // Stays null until the acquisition succeeds, by which the `catch` block tells a resource it
  // couldn't get from a later failure.
  let resource: CachedResource | null = null;
  try {
    resource = await acquireCurrentResource(details);
    const isAudio = mediaKindOf(details, resource) === 'audio';
    const { locator, displayName, owner } = details;
    const preview = await readPreview({
      path: locator.kind === 'attachment' ? displayName : locator.path,
      mime: resource.mime || (isAudio ? 'audio/mpeg' : ''),
      blob: await readBlob(resource),
    });
    if ('reason' in preview) {
      notify.warning(formatMessage(preview.title), formatMessage(preview.reason));
      return;
    }
    const target = { ...toTarget(details, resource), ...preview };
    // A PDF comes back without content, so it needs a viewer here or a renderer that takes the
    // target. The user is warned before anything opens if there is neither.
    if (preview.mime === 'application/pdf' && !hasPdfViewer() && !resolveRenderer(target, placement)) {
      notify.warning(formatMessage('chat.filePreviewBinary'), formatMessage('chat.filePreviewBinaryDesc'));
      return;
    }
    const options = { ...(placement === 'window' && { placement }), ...compact({ spaceId: owner.spaceId }) };
    // Each way is tried after the one before has declined, so the target opens once at most.
    if (openInPreviewHost(target, options)) return;
    if (await openPluginRendererWindow({ title: displayName, target })) return;
    notify.error(formatMessage('chat.filePreviewOpenFailed'));
  } catch (error) {
    if (details.isWholePath && !resource) await revealFile({ path: details.locator.path }).catch(toastError);
    else notifyResourceFailure(error);
  } finally {
    // Runs after the early returns too, and gets null when nothing was acquired.
    releaseResource(resource);
  }
}
