/*
 * Turns Mermaid source into a picture in an effect and shows the error, the picture or a loading
 * line, in that order of precedence. A change of source or theme draws again, and only the latest
 * run may write the state.
 */
import { useEffect, useState } from 'react';
import { messageOf } from '../../../shared/api/failure';
import { useDocumentTheme } from '../../design/document_theme';
import { useInLocale } from '../../texts/bilingual_text';
import { reachableScroller } from '../elements/reachable_scroller';
import { DiagramPicture, type DiagramTexts } from './diagram_picture';
import type { SvgPicture } from './svg_picture';

const texts: DiagramTexts = {
  title: { zh: 'Mermaid 架构图 · Mermaid Diagram', en: 'Mermaid diagram' },
  zoomHint: { zh: '放大图表 · Click to zoom in', en: 'Click to zoom in' },
  zoomLabel: { zh: '放大图表 · Zoom in', en: 'Zoom in' },
};

export function MermaidDiagram({ code }: { code: string }) {
  const inLocale = useInLocale();
  const isDark = useDocumentTheme() === 'dark';
  const [picture, setPicture] = useState<SvgPicture | null>(null);
  const [error, setError] = useState('');

  useEffect(() => {
    // Blank source isn't sent to the renderer, and from the start it shows no loading line either.
    if (code.trim() === '') return;
    let isCurrent = true;
    // Loaded on demand, so the renderer's code is fetched only once there is a diagram to draw.
    import('./mermaid_renderer')
      .then(({ renderMermaid }) => renderMermaid(code, isDark))
      .then(
        (drawn) => {
          // A slower, earlier run must not overwrite the result of a later one, nor write after
          // unmounting.
          if (!isCurrent) return;
          setPicture(drawn);
          setError('');
        },
        (failure) => isCurrent && setError(messageOf(failure)),
      );
    return () => {
      isCurrent = false;
    };
  }, [code, isDark]);

  // Checked before the picture, which a failed redraw leaves in state; the next success clears the
  // error.
  if (error) {
    return (
      <div className="diagram-error" data-testid="mermaid-error">
        <p>
          <b>{inLocale({ zh: 'Mermaid 解析错误:', en: 'Mermaid error:' })}</b> {error}
        </p>
        <pre ref={reachableScroller}>{code}</pre>
      </div>
    );
  }
  if (picture) return <DiagramPicture picture={picture} texts={texts} testId="mermaid-container" />;
  return (
    code.trim() !== '' && (
      <p className="diagram-loading" data-testid="mermaid-loading">
        {inLocale({ zh: '正在渲染图表…', en: 'Drawing the diagram…' })}
      </p>
    )
  );
}
