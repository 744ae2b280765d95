import { useStore } from '@nanostores/react';
import { memo, type SyntheticEvent, useLayoutEffect, useState } from 'react';
import { decodePercent } from '../../../shared/addresses';
import { mergeClasses } from '../../design/merge_classes';
import { MarkdownDocument } from './markdown_document';
import type { MarkdownNodes } from './markdown_tree';
import { GrowingBlock, NodeList, WithoutRules } from './node_view';
import { createStreamTypewriter, pageTypewriterSurroundings } from './stream_typewriter';
import './markdown.css';

/** Keeps its element, whatever is written after it. */
const Block = memo(function Block({ nodes, isGrowing }: { nodes: MarkdownNodes; isGrowing: boolean }) {
  return (
    <GrowingBlock value={isGrowing}>
      <NodeList nodes={nodes} />
    </GrowingBlock>
  );
});

/** Follows a link to a place in the same text. */
function followFragment(event: SyntheticEvent<HTMLElement>): void {
  const link = event.target instanceof Element ? event.target.closest('a[href^="#"]') : null;
  const fragment = link?.getAttribute('href')?.slice(1);
  if (!fragment) return;
  event.preventDefault();
  event.stopPropagation();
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

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for the links inside.
    <div
      role="presentation"
      data-testid="markdown-root"
      className={mergeClasses('markdown', className)}
      data-typed={isTyped || undefined}
      onClick={followFragment}
    >
      <WithoutRules value={withoutRules}>
        {blocks.map((nodes, index) => (
          <Block key={index} nodes={nodes} isGrowing={streaming && index === blocks.length - 1} />
        ))}
      </WithoutRules>
    </div>
  );
}
