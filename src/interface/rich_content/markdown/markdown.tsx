import { useStore } from '@nanostores/react';
import { memo, type SyntheticEvent, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { decodePercent } from '../../../shared/addresses';
import { mergeClasses } from '../../design/merge_classes';
import { countLines } from './block_splitter';
import { GrowingRows } from './growing_rows';
import { type MarkdownBlock, MarkdownDocument } from './markdown_document';
import type { MarkdownNodes } from './markdown_tree';
import { GrowingBlock, NodeList, WithoutRules } from './node_view';
import { createStreamTypewriter, pageTypewriterSurroundings } from './stream_typewriter';
import type { TextPart } from './text_parts';
import './markdown.css';

/** Keeps its element, whatever is written after it. */
const Block = memo(function Block({ nodes, isGrowing }: { nodes: MarkdownNodes; isGrowing: boolean }) {
  return (
    <GrowingBlock value={isGrowing}>
      <NodeList nodes={nodes} />
    </GrowingBlock>
  );
});

interface RoomProps {
  blocks: readonly MarkdownBlock[];
  part: TextPart;
}

/** Blocks that the page has had no time for yet. Whoever copies them already gets them as they were written. */
const Room = memo(function Room({ blocks, part: { start, end, lines } }: RoomProps) {
  const sources = blocks.slice(start, end).map(({ source }) => source);
  return <div data-undrawn={sources.join('').replace(/\n$/, '')} style={{ height: `${lines * 1.7}em` }} />;
});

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

  const [isWhole, setIsWhole] = useState(false);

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
        <GrowingRows
          rowCount={blocks.length}
          countLines={(row) => countLines(blocks[row]?.source ?? '')}
          isWhole={isWhole}
          draw={({ start, end }) =>
            blocks
              .slice(start, end)
              .map(({ nodes }, index) => (
                <Block
                  key={index}
                  nodes={nodes}
                  isGrowing={streaming && start + index === blocks.length - 1}
                />
              ))
          }
          drawRoom={(part) => <Room blocks={blocks} part={part} />}
        />
      </WithoutRules>
    </div>
  );
}
