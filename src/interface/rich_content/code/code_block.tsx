/*
 * Shows code as highlighted markup, or as plain text while the hook has none, with or without the
 * card around it.
 */
import { AsWritten } from '../as_written';
import { reachableScroller } from '../elements/reachable_scroller';
import { CodeCard } from './code_card';
import { useHighlightedCode } from './use_highlighted_code';

export interface CodeBlockProps {
  code: string;
  language: string;
  /** The block's end is still to come. */
  isOpen?: boolean;
}

export function CodeText({ code, language, isOpen = false }: CodeBlockProps) {
  const html = useHighlightedCode(code, language, isOpen);
  // `AsWritten` heeds `isGrowing` on its first render only, so a block that was open then stays
  // split into lines after its end has come.
  if (html === null) {
    return (
      <pre ref={reachableScroller}>
        <code>
          <AsWritten text={code} isGrowing={isOpen} />
        </code>
      </pre>
    );
  }
  return (
    <pre ref={reachableScroller}>
      {/* The highlighter's own markup around escaped text. */}
      <code dangerouslySetInnerHTML={{ __html: html }} />
    </pre>
  );
}

export function CodeBlock(props: CodeBlockProps) {
  return (
    <CodeCard code={props.code} language={props.language}>
      <CodeText {...props} />
    </CodeCard>
  );
}
