/*
 * Draws an `img` for a project's file, for an address the page can load itself, or for a fallback.
 * A file is acquired in an effect and its blob address kept as the outcome; a peek into the cache
 * fills in until then. Outcomes carry the key of their request, so a late or old one is ignored
 * after the props change. Any problem leads to the fallback, and a fallback that fails too leaves
 * the `img` without a source.
 */
import { type ComponentProps, useEffect, useState } from 'react';
import { formatErrorMessage } from '../../design/notify';
import { inLocale } from '../../texts/bilingual_text';
import { holdResource } from '../hold_resource';
import { DEFAULT_AVATAR_DATA_URL } from '../image_files';
import { acquireProjectResource, peekProjectResource } from '../resource_blob_cache';

interface ResourceImageProps extends Omit<ComponentProps<'img'>, 'src'> {
  /** The project or agent that owns the file. */
  projectId?: string | null;
  spaceId?: string | null;
  /** A file's path, or an address that the page can show by itself. */
  src?: string | null;
  fallbackSrc?: string | null;
}

/**
 * Neither `url` nor `error` is set while the file is still loading.
 */
interface Outcome {
  key: string;
  url?: string;
  error?: string;
}

/** A picture among a project's files, such as an agent's; the default one where it cannot be had. */
export function ResourceImage({
  projectId,
  spaceId,
  src,
  fallbackSrc,
  alt = '',
  ...rest
}: ResourceImageProps) {
  const path = src?.trim().replace(/^(?:image|file):\/\//i, '') ?? '';
  const owner = projectId?.trim() ?? '';
  const space = spaceId?.trim() || undefined;
  const isAddress = /^(?:https?|data|blob):/i.test(path);
  // JSON keeps the three parts apart whatever characters they hold, and gives the effect one
  // string to compare.
  const key = JSON.stringify([owner, space, path]);
  const [outcome, setOutcome] = useState<Outcome>({ key });
  const [brokenFallback, setBrokenFallback] = useState('');

  useEffect(() => {
    if (isAddress || !path || !owner) return;
    // The returned cleanup runs when the key changes or the image goes away.
    return holdResource(
      acquireProjectResource(owner, path, { spaceId: space }),
      ({ blobUrl }) => setOutcome({ key, url: blobUrl }),
      (error) => setOutcome({ key, error: formatErrorMessage(error) }),
    );
  }, [key, isAddress, owner, path, space]);

  // Without this check the previous file's picture or error would show for the new one.
  const { url, error } = outcome.key === key ? outcome : {};
  const problem =
    error ??
    (path && !isAddress && !owner
      ? inLocale({ zh: '缺少资源所属身份。', en: 'It isn’t known whose picture this is.' })
      : undefined);
  const isFallback = !path || problem !== undefined;
  // Remembered by key, so another file gets a new try at the fallback.
  const isFailed = isFallback && brokenFallback === key;
  const cached = () => peekProjectResource(owner, path, { spaceId: space })?.blobUrl;
  const picture = isAddress ? path : (url ?? cached());
  const fallback = fallbackSrc?.trim() || DEFAULT_AVATAR_DATA_URL;
  return (
    <img
      {...rest}
      alt={alt}
      src={isFailed ? undefined : isFallback ? fallback : picture}
      data-resource-image-error={problem}
      data-resource-image-fallback={isFallback || undefined}
      data-resource-image-failed={isFailed || undefined}
      onError={() =>
        isFallback
          ? setBrokenFallback(key)
          : setOutcome({
              key,
              error: inLocale({ zh: '图片加载失败。', en: 'The picture could not be loaded.' }),
            })
      }
    />
  );
}
