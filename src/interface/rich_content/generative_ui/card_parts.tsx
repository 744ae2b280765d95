/*
 * Holds the pieces that both cards share: labelled rows, a picture and a sound. For media the
 * address decides the path: a web, data or blob address goes into a native element inside
 * WebMedia, another one goes to MarkdownResource, and an empty one loads nothing.
 */
import { useStore } from '@nanostores/react';
import type { ReactNode } from 'react';
import { MarkdownResource, markdownResourceRenderer } from '../elements/resource_renderer';
import { WebMedia } from '../elements/web_media';
import { isDirectAddress } from './card_values';
import type { OpenUiValue } from './openui_element';

type Rows = readonly (readonly OpenUiValue[])[];

/**
 * Null, lists and objects all have the type "object" and become empty, as does undefined; 0 and
 * false are kept as "0" and "false".
 */
const shown = (value: OpenUiValue | undefined) => (typeof value === 'object' ? '' : String(value ?? ''));

/** Side by side, or below one another. */
export function KeyValues({ rows, layout }: { rows: Rows; layout: 'grid' | 'list' }) {
  return (
    <dl className={`openui-${layout}`}>
      {rows.map(([label, value], index) => (
        <div key={index}>
          <dt>{shown(label)}</dt>
          <dd>{shown(value)}</dd>
        </div>
      ))}
    </dl>
  );
}

interface CardMediaProps {
  href: string;
  alt: string;
  caption?: string;
  /** Stands in for a picture that is not there. */
  placeholder?: ReactNode;
}

export function CardImage({ href, alt, caption = alt, placeholder = null }: CardMediaProps) {
  const Renderer = useStore(markdownResourceRenderer);
  // The key ties WebMedia to its address, so a new picture does not inherit the state of the one
  // before.
  if (isDirectAddress(href)) {
    return (
      <WebMedia key={href} address={href} kind="image">
        <img src={href} alt={alt} loading="lazy" referrerPolicy="no-referrer" />
      </WebMedia>
    );
  }
  // The renderer is read only to see whether there is one; until it is set, the placeholder stands
  // in, and the store brings the picture in later.
  if (href === '' || !Renderer) return placeholder;
  return <MarkdownResource href={href} intent="inline" compact caption={caption} />;
}

export function CardAudio({ href, caption }: { href: string; caption: string }) {
  if (href === '') return null;
  if (isDirectAddress(href)) {
    return (
      <WebMedia key={href} address={href} kind="audio">
        {/* biome-ignore lint/a11y/useMediaCaption: samples have no captions. */}
        <audio src={href} controls preload="metadata" />
      </WebMedia>
    );
  }
  return <MarkdownResource href={href} intent="inline" compact caption={caption} />;
}
