import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import type { PreviewTarget } from '../entities/preview_target';
import { Markdown } from '../markdown/markdown';
import { ResourceBlock } from './resource_block';

function PreviewContent({ preview }: { preview: PreviewTarget }) {
  const { path = '', title = '', text = '', language = '', projectId, sessionId, turnId, spaceId } = preview;
  const isMarkdown = /^(?:markdown|md)$/.test(language) || /\.(?:md|markdown)$/i.test(path || title);
  if (text.trim() !== '' && isMarkdown) return <Markdown text={text} />;
  if (text !== '') return <pre className="plain-preview">{text}</pre>;
  const href = path.includes('://') ? path : `file://${path}`;
  return (
    <ResourceBlock
      href={href}
      caption={title}
      intent="inline"
      {...{ projectId, sessionId, turnId, spaceId }}
    />
  );
}

/** A text or a file as messages show them, for what no extension shows. */
export const PlainPreview = ({ preview }: { preview: PreviewTarget }) => (
  <ImagePreviewDialog>
    <PreviewContent preview={preview} />
  </ImagePreviewDialog>
);
