/*
 * Shows a finished picture inline with two buttons, the picture itself and a small magnifier, that
 * both open the same lightbox. Whether that is open is the only state; the picture and its title
 * pass through to the viewer unchanged.
 */
import { ZoomIn } from 'lucide-react';
import { useState } from 'react';
import { type BilingualText, useInLocale } from '../../texts/bilingual_text';
import { DiagramLightbox } from './diagram_lightbox';
import type { SvgPicture } from './svg_picture';

export interface DiagramTexts {
  /** The viewer's heading. */
  title: BilingualText;
  /** Says what a click on the diagram does. */
  zoomHint: BilingualText;
  /**
   * Both the accessible name and the tooltip of the magnifier button.
   */
  zoomLabel: BilingualText;
}

interface DiagramPictureProps {
  picture: SvgPicture;
  texts: DiagramTexts;
  testId: string;
}

export function DiagramPicture({ picture, texts, testId }: DiagramPictureProps) {
  const inLocale = useInLocale();
  const { src, width, height } = picture;
  const title = inLocale(texts.title);
  const zoomLabel = inLocale(texts.zoomLabel);
  // The lightbox is mounted only while this is true, so closing it discards its zoom and offset,
  // and the next opening starts centred at 100%.
  const [isOpen, setIsOpen] = useState(false);
  const open = () => setIsOpen(true);
  return (
    <div className="diagram">
      <button
        type="button"
        className="diagram-open"
        data-testid={testId}
        aria-label={inLocale(texts.zoomHint)}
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
