import type { ReactNode } from 'react';
import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import { hasPdfViewer } from '../../resources/pdf_viewer';
import { addressOfPath } from '../../resources/resource_address';
import { AsWritten } from '../as_written';
import type { PreviewTarget } from '../entities/preview_target';
import { withFieldsAsCode } from '../markdown/file_fields';
import { Markdown } from '../markdown/markdown';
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

function PreviewContent({ preview }: { preview: PreviewTarget }) {
  const { path = '', title = '', text = '', language = '', projectId, sessionId, turnId, spaceId } = preview;
  const isMarkdown = /^(?:markdown|md)$/.test(language) || /\.(?:md|markdown)$/i.test(path || title);
  if (text.trim() !== '' && isMarkdown) return <Markdown text={withFieldsAsCode(text)} />;
  if (text !== '')
    return (
      <pre className="plain-preview">
        <AsWritten text={text} />
      </pre>
    );
  const href = path.includes('://') ? path : addressOfPath(path);
  const owner = { projectId, sessionId, turnId, spaceId };
  const file = <ResourceBlock href={href} caption={title} intent="inline" {...owner} />;
  const isPdf = hasPdfViewer() && [path, title].some((name) => /\.pdf$/i.test(name));
  const details = isPdf ? describeResource({ href, caption: title }, owner) : null;
  return details ? <PdfDocument details={details}>{file}</PdfDocument> : file;
}

/** A text or a file as messages show them, for what no extension shows. */
export const PlainPreview = ({ preview }: { preview: PreviewTarget }) => (
  <ImagePreviewDialog>
    <PreviewContent preview={preview} />
  </ImagePreviewDialog>
);
