import { type RefObject, useEffect } from 'react';
import { type ImagePreviewEntry, useImagePreviewContext } from '../view_contexts';

export type GalleryImage = Omit<ImagePreviewEntry, 'src'> & { src?: string | null };

/**
 * Puts an image into the gallery around it while it shows. Answers what opens it there, or nothing where there is no
 * gallery or no image yet.
 */
export function useGalleryImage(
  { src, ...image }: GalleryImage,
  trigger: RefObject<HTMLElement | null>,
): (() => void) | undefined {
  const gallery = useImagePreviewContext();
  const { id } = image;
  const identity = JSON.stringify(image);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the identity says all that matters of the image.
  useEffect(() => {
    if (!gallery || !src) return;
    gallery.register({ ...image, src }, trigger.current);
    return () => gallery.unregister(id);
  }, [gallery, src, identity, trigger]);
  return gallery && src ? () => gallery.open(id, trigger.current) : undefined;
}
