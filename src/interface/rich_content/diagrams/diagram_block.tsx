/*
 * Shows a diagram in a code card, with a button in the card's controls that switches between
 * drawing and source. Text that is still being written appears as plain text, whatever the switch
 * says; once it is closed, the switch decides.
 */
import { CodeXml, Image } from 'lucide-react';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { useInLocale } from '../../texts/bilingual_text';
import { type CodeBlockProps, CodeText } from '../code/code_block';
import { CodeCard } from '../code/code_card';
import { reachableScroller } from '../elements/reachable_scroller';
import { MermaidDiagram } from './mermaid_diagram';
import { SvgDiagram } from './svg_diagram';
import './diagrams.css';

/** A diagram, with a switch to the text that it is drawn from. */
export function DiagramBlock({ code, language, isOpen = false }: CodeBlockProps) {
  const inLocale = useInLocale();
  // The key contains the code, so a changed text has its own flag.
  const [showsSource, setShowsSource] = useKeptFlag(`source:${code}`, false);
  // Every language other than svg, in whatever case it is written, goes to Mermaid.
  const Diagram = language.toLowerCase() === 'svg' ? SvgDiagram : MermaidDiagram;
  const label = showsSource
    ? inLocale({ zh: '预览', en: 'Preview' })
    : inLocale({ zh: '源码', en: 'Source' });
  const hint = showsSource
    ? inLocale({ zh: '查看预览', en: 'Show the preview' })
    : inLocale({ zh: '查看源码', en: 'Show the source' });

  const content = () => {
    // Checked first, so that half a diagram never reaches a drawing component.
    if (isOpen)
      return (
        <pre ref={reachableScroller} data-testid="diagram-streaming-fallback">
          {code}
        </pre>
      );
    return showsSource ? <CodeText code={code} language={language} /> : <Diagram code={code} />;
  };
  const toggle = (
    <button
      type="button"
      data-testid="diagram-toggle"
      aria-label={hint}
      onClick={() => setShowsSource(!showsSource)}
    >
      {showsSource ? <Image aria-hidden /> : <CodeXml aria-hidden />}
      <span>{label}</span>
    </button>
  );
  return (
    <CodeCard code={code} language={language} controls={toggle}>
      {content()}
    </CodeCard>
  );
}
