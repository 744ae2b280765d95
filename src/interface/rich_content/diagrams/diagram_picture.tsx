import { ZoomIn } from 'lucide-react';
import { useState } from 'react';
import { DiagramLightbox } from './diagram_lightbox';
import type { SvgPicture } from './svg_picture';

export interface DiagramTexts {
  /** The viewer's heading. */
  title: string;
  /** What a click on the diagram does. */
  zoomHint: string;
  zoomLabel: string;
}

interface DiagramPictureProps {
  picture: SvgPicture;
  texts: DiagramTexts;
  testId: string;
}

export function DiagramPicture({ picture, texts, testId }: DiagramPictureProps) {
  const { src, width, height } = picture;
  const { title, zoomHint, zoomLabel } = texts;
  const [isOpen, setIsOpen] = useState(false);
  const open = () => setIsOpen(true);
  return (
    <div className="diagram">
      <button
        type="button"
        className="diagram-open"
        data-testid={testId}
        aria-label={zoomHint}
        onClick={open}
      >
        <img src={src} width={width} height={height} alt={title} />
      </button>
      <button
        type="button"
        className="diagram-zoom"
        data-testid="diagram-zoom-btn"
        aria-label={zoomLabel}
        title={zoomLabel}
        onClick={open}
      >
        <ZoomIn aria-hidden />
      </button>
      {isOpen && <DiagramLightbox picture={picture} title={title} onClose={() => setIsOpen(false)} />}
    </div>
  );
}
