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
  /** What the message says it is; else its address tells. */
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

  return (
    <WebMedia key={address} address={address}>
      <WebElement address={address} alt={alt} title={title} kind={kind} />
    </WebMedia>
  );
}

function WebElement({ address, alt, title, kind }: Omit<MarkdownMediaProps, 'href'> & { address: string }) {
  const path = new URL(address).pathname;
  const name = title || undefined;
  if (kind === 'video' || (!kind && WEB_VIDEO.test(path))) {
    // biome-ignore lint/a11y/useMediaCaption: a message brings no captions.
    return <video src={address} title={name} controls preload="metadata" playsInline />;
  }
  if (kind === 'audio' || WEB_AUDIO.test(path)) {
    // biome-ignore lint/a11y/useMediaCaption: a message brings no captions.
    return <audio src={address} title={name} controls preload="metadata" />;
  }
  return <img src={address} alt={alt ?? ''} title={name} loading="lazy" referrerPolicy="no-referrer" />;
}
