import { useStore } from '@nanostores/react';
import { Fragment, memo, type ReactNode, type SyntheticEvent, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { decodePercent } from '../../../shared/addresses';
import { useDrawnParts } from '../../design/drawn_parts';
import { mergeClasses } from '../../design/merge_classes';
import { MarkdownDocument } from './markdown_document';
import type { MarkdownNodes } from './markdown_tree';
import { GrowingBlock, NodeList, WithoutRules } from './node_view';
import { createStreamTypewriter, pageTypewriterSurroundings } from './stream_typewriter';
import { GrowingParts, type TextPart } from './text_parts';
import './markdown.css';

/** Keeps its element, whatever is written after it. */
const Block = memo(function Block({ nodes, isGrowing }: { nodes: MarkdownNodes; isGrowing: boolean }) {
  return (
    <GrowingBlock value={isGrowing}>
      <NodeList nodes={nodes} />
    </GrowingBlock>
  );
});

interface StretchProps {
  parts: readonly TextPart[];
  /** Somebody looks for a place in it. */
  isWhole: boolean;
  draw(part: TextPart): ReactNode;
}

function Stretch({ parts, isWhole, draw }: StretchProps) {
  const { isDrawn } = useDrawnParts(parts.length);
  return parts.map((part, index) =>
    isWhole || isDrawn(index) ? (
      <Fragment key={part.start}>{draw(part)}</Fragment>
    ) : (
      <div key={part.start} style={{ height: `${part.lines * 1.7}em` }} />
    ),
  );
}

/** Follows a link to a place in the same text, which may still have to be drawn. */
function followFragment(event: SyntheticEvent<HTMLElement>, drawAll: () => void): void {
  const link = event.target instanceof Element ? event.target.closest('a[href^="#"]') : null;
  const fragment = link?.getAttribute('href')?.slice(1);
  if (!fragment) return;
  event.preventDefault();
  event.stopPropagation();
  flushSync(drawAll);
  const id = decodePercent(fragment);
  const place = event.currentTarget.querySelector(`#${CSS.escape(id)}`) ?? document.getElementById(id);
  place?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}

export interface MarkdownProps {
  source?: string;
  /** The same, for callers that have a text. */
  text?: string;
  /** The text is still growing. */
  streaming?: boolean;
  /** Another id begins another text. */
  streamId?: string;
  /** Leaves thematic breaks out. */
  withoutRules?: boolean;
  /** A person typed it: HTML is text like any other, and blanks stay. */
  isTyped?: boolean;
  className?: string;
}

/** Everything that agents, people and documents write is drawn here. */
export function Markdown({
  source,
  text = '',
  streaming = false,
  streamId,
  withoutRules = false,
  isTyped = false,
  className,
}: MarkdownProps) {
  const target = source ?? text;
  const [typewriter] = useState(() => createStreamTypewriter(pageTypewriterSurroundings));
  const [markdown] = useState(() => new MarkdownDocument(isTyped));
  useStore(typewriter.shown);
  const blocks = markdown.read(typewriter.textFor({ text: target, streaming, streamId }), streaming);

  useLayoutEffect(() => {
    typewriter.update({ text: target, streaming, streamId });
  }, [typewriter, target, streaming, streamId]);
  useLayoutEffect(() => typewriter.stop, [typewriter]);

  const [growingParts] = useState(() => new GrowingParts());
  const [isWhole, setIsWhole] = useState(false);
  const drawBlocks = ({ start, end }: TextPart) =>
    blocks
      .slice(start, end)
      .map(({ nodes }, index) => (
        <Block key={index} nodes={nodes} isGrowing={streaming && start + index === blocks.length - 1} />
      ));

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for the links inside.
    <div
      role="presentation"
      data-testid="markdown-root"
      className={mergeClasses('markdown', className)}
      data-typed={isTyped || undefined}
      onClick={(event) => followFragment(event, () => setIsWhole(true))}
    >
      <WithoutRules value={withoutRules}>
        {growingParts.divide(blocks).map((parts, index) => (
          <Stretch key={index} parts={parts} isWhole={isWhole} draw={drawBlocks} />
        ))}
      </WithoutRules>
    </div>
  );
}
