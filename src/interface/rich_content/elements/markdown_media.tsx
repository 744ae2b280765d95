import type { MediaKind } from '../../resources/media_types';
import { parseResourceLocator } from '../../resources/resource_address';
import { toResourceHref } from '../../resources/resource_path';
import { useProjectResourceScope } from '../project_resource_scope';
import { MarkdownResource } from './resource_renderer';
import { WebMedia } from './web_media';

const WEB_VIDEO = /\.(?:mp4|webm|mov|m4v)$/i;
const WEB_AUDIO = /\.(?:mp3|wav|ogg|m4a|aac|flac)$/i;

interface MarkdownMediaProps {
  href: string;
  alt?: string;
  title?: string;
  /** The kind that the message names; else the address tells it. */
  kind?: 'audio' | 'video';
}

/** A picture, film or sound: from the web as it is, from a project through the resource renderer. */
export function MarkdownMedia({ href, alt, title, kind }: MarkdownMediaProps) {
  const scope = useProjectResourceScope();
  const address = href && toResourceHref(href, Boolean(scope?.baseDir));
  const locator = parseResourceLocator(address);
  if (locator.kind !== 'http') {
    return <MarkdownResource href={address || undefined} alt={alt} intent="inline" />;
  }

  const shownAs = kind ?? kindOfPath(new URL(address).pathname);
  return (
    <WebMedia key={address} address={address} kind={shownAs}>
      <WebElement address={address} alt={alt} title={title} kind={shownAs} />
    </WebMedia>
  );
}

function kindOfPath(path: string): MediaKind {
  if (WEB_VIDEO.test(path)) return 'video';
  return WEB_AUDIO.test(path) ? 'audio' : 'image';
}

interface WebElementProps extends Omit<MarkdownMediaProps, 'href' | 'kind'> {
  address: string;
  kind: MediaKind;
}

function WebElement({ address, alt, title, kind }: WebElementProps) {
  const name = title || undefined;
  if (kind === 'video') {
    // biome-ignore lint/a11y/useMediaCaption: a message brings no captions.
    return <video src={address} title={name} controls preload="metadata" playsInline />;
  }
  if (kind === 'audio') {
    // biome-ignore lint/a11y/useMediaCaption: a message brings no captions.
    return <audio src={address} title={name} controls preload="metadata" />;
  }
  return <img src={address} alt={alt ?? ''} title={name} loading="lazy" referrerPolicy="no-referrer" />;
}
