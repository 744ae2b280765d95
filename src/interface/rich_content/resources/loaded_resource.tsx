/*
 * Turns a resource that has already been read into the element a message shows for it: a figure
 * with an enlargeable picture, an audio or video player, or a card for a file. LoadedResourceView
 * makes the choice and passes the same details and cached resource on to one of three views. The
 * views keep no state of their own and take the content from the resource's blobUrl. Quoting,
 * revealing and downloading are left to the shared buttons, which hide themselves where they don't
 * apply, so a view places them without asking first.
 */
import { File, Image } from 'lucide-react';
import { useRef } from 'react';
import { sizeDrawing } from '../../resources/images/drawing_size';
import { type GalleryImage, useGalleryImage } from '../../resources/images/use_gallery_image';
import { basenameOfPath } from '../../resources/media_types';
import type { CachedResource } from '../../resources/resource_blob_cache';
import { useMessages } from '../../texts/message_formatter';
import { DownloadButton, QuoteButton, RevealButton } from './resource_actions';
import { mediaKindOf, type ResourceDetails } from './resource_details';
import { openResourcePreview } from './resource_preview';

/**
 * What the three views share: details say what the message named, while resource holds what was
 * read for it. FileCard takes compact too, but looks the same with or without it.
 */
interface LoadedProps {
  details: ResourceDetails;
  resource: CachedResource;
  compact: boolean;
}

/**
 * Shared by pictures and players; a file card has a test id of its own for the same button.
 */
const MEDIA_REVEAL = 'resource-media-reveal';

/** How the gallery of the conversation knows the image. */
function describeGalleryImage(
  { locator, owner, rawCaption }: ResourceDetails,
  { blobUrl, path }: CachedResource,
): GalleryImage {
  const { projectId, spaceId, sessionId, turnId } = owner;
  // Stays undefined for whatever is not an attachment, and that decides the place, the file name
  // and the last field below.
  const attachmentId = locator.kind === 'attachment' ? locator.attachmentId : undefined;
  // An attachment is placed by its id and not by the path of the cached resource. The prefix keeps
  // an attachment with the id a.svg apart from a file with the path a.svg.
  const place = attachmentId ? `attachment://${attachmentId}` : path;
  // The id joins owner and place, so the same path in two turns gives two entries. JSON keeps the
  // positions, as an undefined part becomes null: project p with only the path a.svg gives
  // ["p",null,null,null,"a.svg"]. Exactly one of attachmentId and path is set as a key.
  return {
    id: JSON.stringify([projectId, spaceId, sessionId, turnId, place]),
    src: blobUrl,
    alt: rawCaption,
    caption: rawCaption,
    fileName: basenameOfPath(attachmentId ?? path),
    projectId,
    sessionId,
    turnId,
    spaceId,
    ...(attachmentId ? { attachmentId } : { path }),
  };
}

/**
 * The picture itself is the button that enlarges it, with the other actions either in a caption or
 * laid over the picture.
 */
function ImageFigure({ details, resource, compact }: LoadedProps) {
  const formatMessage = useMessages();
  const trigger = useRef<HTMLButtonElement>(null);
  // The hook gets the ref of the button along with the description, so the ref has to stay on the
  // button that calls open.
  const open = useGalleryImage(describeGalleryImage(details, resource), trigger);
  const { displayName, rawCaption, locator } = details;
  // A caption has to tell more than the path does. A picture docs/a.svg shown under just that name
  // gets the overlay, one named Plan gets the caption, and an attachment gets it even when its
  // name equals its path.
  const hasCaption = !compact && (displayName !== locator.path || locator.kind === 'attachment');
  // Built once because both branches can place it: the caption does so every time, the overlay
  // only when compact. A full-size picture without a caption therefore has no download button
  // here.
  const download = (
    <DownloadButton
      resource={resource}
      name={displayName}
      labelKey="chat.resourceDownload"
      testId="resource-image-download"
    />
  );
  return (
    <figure className="resource-figure" data-testid="resource-image" data-compact={compact || undefined}>
      <button
        ref={trigger}
        type="button"
        data-testid="resource-image-trigger"
        aria-label={`${formatMessage('chat.resourceEnlarge')} ${rawCaption || displayName}`}
        onClick={open}
      >
        <img
          src={resource.blobUrl}
          alt={rawCaption || formatMessage('chat.modelOutputImage')}
          loading="lazy"
          onLoad={sizeDrawing}
        />
      </button>
      {hasCaption ? (
        <figcaption className="resource-bar">
          <Image aria-hidden />
          <span>{displayName}</span>
          <QuoteButton details={details} resource={resource} look="text" />
          <RevealButton details={details} testId={MEDIA_REVEAL} />
          {download}
        </figcaption>
      ) : (
        <div className="resource-overlay">
          <QuoteButton details={details} resource={resource} />
          <RevealButton details={details} testId={MEDIA_REVEAL} />
          {compact && download}
        </div>
      )}
    </figure>
  );
}

/**
 * One view for both players, as they differ only in the tag, in playsInline and in whether the
 * compact form exists.
 */
function PlayerFigure({ details, resource, compact, kind }: LoadedProps & { kind: 'audio' | 'video' }) {
  const { rawCaption, displayName, downloadName, locator } = details;
  // Only audio has a compact form, a bar with its name and a download button. A compact video is
  // drawn like a full one, and its data-compact attribute is left off.
  const isCompact = compact && kind === 'audio';
  // JSX takes a lowercase tag name literally, so the kind needs a capitalised variable to be
  // rendered as an audio or video element.
  const Player = kind;
  return (
    <figure
      className="resource-figure"
      data-testid={`resource-${kind}`}
      data-compact={isCompact || undefined}
    >
      <Player
        src={resource.blobUrl}
        controls
        preload="metadata"
        {...(kind === 'video' && { playsInline: true })}
      />
      {isCompact ? (
        <figcaption className="resource-bar">
          <span>{displayName}</span>
          <QuoteButton details={details} resource={resource} look="text" />
          <RevealButton details={details} testId={MEDIA_REVEAL} />
          <DownloadButton
            resource={resource}
            name={downloadName}
            labelKey="chat.resourceFileDownload"
            testId="resource-audio-download"
          />
        </figcaption>
      ) : (
        <>
          <div className="resource-overlay">
            <QuoteButton details={details} resource={resource} />
            <RevealButton details={details} testId={MEDIA_REVEAL} />
          </div>
          {rawCaption && rawCaption !== locator.path && <figcaption>{rawCaption}</figcaption>}
        </>
      )}
    </figure>
  );
}

/**
 * Also shown for pictures and players when the message only links to them. The card opens the
 * preview, and its download button appears only if the resource has a blobUrl. The small line
 * skips empty parts: docs/a.zip without a type shows the path alone, with no dot after it.
 */
function FileCard({ details, resource }: LoadedProps) {
  const { locator, displayName, downloadName } = details;
  const marks = { 'data-scheme': locator.scheme, 'data-path': locator.path };
  return (
    <div className="resource-file" data-testid="resource-file-container" {...marks}>
      <button
        type="button"
        className="resource-file-opener"
        data-testid="resource-file-card"
        {...marks}
        onClick={() => openResourcePreview(details, 'drawer-tab')}
      >
        <File aria-hidden />
        <span>
          <b>{displayName}</b>
          <small title={locator.path}>{[locator.path, resource.mime].filter(Boolean).join(' · ')}</small>
        </span>
      </button>
      <QuoteButton details={details} resource={resource} look="text" />
      <RevealButton details={details} testId="resource-file-reveal" />
      {resource.blobUrl && (
        <DownloadButton
          resource={resource}
          name={downloadName}
          labelKey="chat.resourceFileDownload"
          testId="resource-file-download"
        />
      )}
    </div>
  );
}

/**
 * The intent is taken off before the rest goes to a view, so the views can't depend on it.
 */
interface LoadedResourceProps extends LoadedProps {
  intent: 'inline' | 'link';
}

export function LoadedResourceView({ intent, ...props }: LoadedResourceProps) {
  // A link is a file card whatever the content is; the media kind counts only inline. After image
  // and file are ruled out, audio or video remains, which is what PlayerFigure accepts.
  const kind = intent === 'inline' ? mediaKindOf(props.details, props.resource) : 'file';
  if (kind === 'image') return <ImageFigure {...props} />;
  return kind === 'file' ? <FileCard {...props} /> : <PlayerFigure kind={kind} {...props} />;
}
