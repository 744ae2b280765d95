import { atom } from 'nanostores';
import type { ImagePreviewContext, ImagePreviewEntry } from '../view_contexts';

interface Registered {
  entry: ImagePreviewEntry;
  element?: Element | null;
}

interface OpenGallery {
  images: readonly ImagePreviewEntry[];
  index: number;
}

function byPlaceInPage({ element: left }: Registered, { element: right }: Registered): number {
  if (!left || !right || left === right) return 0;
  return left.compareDocumentPosition(right) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1;
}

/** The images that a region of the page shows, and the one that is looked at. */
export class ImageGallery implements ImagePreviewContext {
  readonly opened = atom<OpenGallery | null>(null);
  private readonly registered = new Map<string, Registered>();
  private trigger: HTMLElement | null = null;

  register(entry: ImagePreviewEntry, element?: Element | null): void {
    this.registered.set(entry.id, { entry, element });
    const gallery = this.opened.get();
    if (!gallery) return;
    const index = gallery.images.findIndex(({ id }) => id === entry.id);
    const images = index < 0 ? [...gallery.images, entry] : gallery.images.with(index, entry);
    this.opened.set({ ...gallery, images });
  }

  /** An open gallery keeps the image: a list that scrolls on must not close what the user looks at. */
  unregister(id: string): void {
    this.registered.delete(id);
  }

  open(id: string, trigger: HTMLElement | null): void {
    const images = [...this.registered.values()].sort(byPlaceInPage).map(({ entry }) => entry);
    const index = images.findIndex((entry) => entry.id === id);
    if (index < 0) return;
    this.trigger = trigger;
    this.opened.set({ images, index });
  }

  /** Goes on to another image; behind the last one comes the first. */
  step(distance: number): void {
    const gallery = this.opened.get();
    if (gallery) this.show((gallery.index + distance + gallery.images.length) % gallery.images.length);
  }

  show(index: number): void {
    const gallery = this.opened.get();
    if (gallery?.images[index]) this.opened.set({ ...gallery, index });
  }

  close(): void {
    this.opened.set(null);
  }

  returnFocus(): void {
    this.trigger?.focus({ preventScroll: true });
    this.trigger = null;
  }
}
