import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import { hasPdfViewer } from '../../resources/pdf_viewer';
import { addressOfPath } from '../../resources/resource_address';
import { releaseResource } from '../../resources/resource_blob_cache';
import { onFileNews } from '../../stores/file_news';
import { AsWritten } from '../as_written';
import type { PreviewTarget } from '../entities/preview_target';
import { withFieldsAsCode } from '../markdown/file_fields';
import { Markdown } from '../markdown/markdown';
import { acquireCurrentResource, peekResource } from './acquire_resource';
import { ResourceBlock } from './resource_block';
import { describeResource, type ResourceDetails } from './resource_details';
import { useResource } from './use_resource';
import './resources.css';

interface PdfDocumentProps {
  details: ResourceDetails;
  /** Stands there until the document is read, and when it can't be. */
  children: ReactNode;
}

/** A document in the browser's own viewer. */
function PdfDocument({ details, children }: PdfDocumentProps) {
  const [loaded, watch] = useResource(details);
  const blob = loaded.status === 'ready' ? loaded.resource.blob : undefined;
  // The frame would open a web page that calls itself a PDF as part of the application.
  const isOther = blob !== undefined && blob.type !== 'application/pdf';
  if (loaded.status !== 'ready' || isOther) return <div ref={watch}>{children}</div>;
  return (
    <iframe
      className="plain-preview-document"
      data-testid="resource-document"
      title={details.displayName}
      src={loaded.resource.blobUrl}
    />
  );
}

/** Grows when a project's picture has another content, which is read by then: until it shows, the one before does. */
function useVersion(details: ResourceDetails | null): number {
  const [version, setVersion] = useState(0);
  const latest = useRef(details);
  latest.current = details;
  useEffect(() => {
    let shownUrl: string | undefined;
    return onFileNews(() => {
      const { current } = latest;
      if (current?.locator.kind !== 'project') return;
      shownUrl ??= peekResource(current)?.blobUrl;
      acquireCurrentResource(current).then(
        (resource) => {
          if (shownUrl && shownUrl !== resource.blobUrl) setVersion((count) => count + 1);
          shownUrl = resource.blobUrl;
          releaseResource(resource);
        },
        () => {},
      );
    });
  }, []);
  return version;
}

function PreviewContent({ preview }: { preview: PreviewTarget }) {
  const { path = '', title = '', text = '', language = '', projectId, sessionId, turnId, spaceId } = preview;
  const href = path.includes('://') ? path : addressOfPath(path);
  const owner = { projectId, sessionId, turnId, spaceId };
  const details = text === '' ? describeResource({ href, caption: title }, owner) : null;
  const version = useVersion(details);
  const isMarkdown = /^(?:markdown|md)$/.test(language) || /\.(?:md|markdown)$/i.test(path || title);
  if (text.trim() !== '' && isMarkdown) return <Markdown text={withFieldsAsCode(text)} />;
  if (text !== '')
    return (
      <pre className="plain-preview">
        <AsWritten text={text} />
      </pre>
    );
  const file = <ResourceBlock key={version} href={href} caption={title} intent="inline" {...owner} />;
  const isPdf = hasPdfViewer() && [path, title].some((name) => /\.pdf$/i.test(name));
  return details && isPdf ? <PdfDocument details={details}>{file}</PdfDocument> : file;
}

/** A text or a file as messages show them, for what no extension shows. */
export const PlainPreview = ({ preview }: { preview: PreviewTarget }) => (
  <ImagePreviewDialog>
    <PreviewContent key={preview.path} preview={preview} />
  </ImagePreviewDialog>
);
