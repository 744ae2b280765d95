/*
 * Reads SVG text into a picture with the shared zoomable display, or shows the text itself when it
 * can't be read as a drawing.
 */
import { useMemo } from 'react';
import { reachableScroller } from '../elements/reachable_scroller';
import { DiagramPicture, type DiagramTexts } from './diagram_picture';
import { readSvgPicture } from './svg_picture';

const texts: DiagramTexts = {
  title: { zh: 'SVG 矢量图 · SVG Vector', en: 'SVG picture' },
  zoomHint: { zh: '放大矢量图 · Click to zoom in', en: 'Click to zoom in' },
  zoomLabel: { zh: '放大矢量图 · Zoom in', en: 'Zoom in' },
};

export function SvgDiagram({ code }: { code: string }) {
  // Parsing and serializing run again only when the code changes, not on each render.
  const picture = useMemo(() => readSvgPicture(code), [code]);
  return picture ? (
    <DiagramPicture picture={picture} texts={texts} testId="svg-container" />
  ) : (
    <pre ref={reachableScroller} data-testid="svg-fallback">
      {code}
    </pre>
  );
}
