/*
 * Gives everything inside it one shared gallery and shows the opened image in a dialog. Images
 * reach the gallery through the context; opening one fills the gallery's atom, which PreviewDialog
 * follows, and the viewer's steps go back to the same gallery. Closing empties the atom, and the
 * focus returns to the element that opened it.
 */
import { useStore } from '@nanostores/react';
import { type ReactNode, useState } from 'react';
import { Dialog, DialogContent, DialogTitle } from '../../design/dialog';
import { useMessages } from '../../texts/message_formatter';
import { ImagePreviewProvider } from '../view_contexts';
import { ImageGallery } from './image_gallery';
import { ImageViewer } from './image_viewer';
import './image_preview.css';

/** Makes one gallery of all images inside. */
export function ImagePreviewDialog({ children }: { children?: ReactNode }) {
  // The initialiser runs once per mounted dialog. A new gallery on a later render would lose the
  // images already registered.
  const [gallery] = useState(() => new ImageGallery());
  return (
    <ImagePreviewProvider value={gallery}>
      {children}
      <PreviewDialog gallery={gallery} />
    </ImagePreviewProvider>
  );
}

/** Apart from the region, which has no reason to be drawn anew. */
function PreviewDialog({ gallery }: { gallery: ImageGallery }) {
  const translate = useMessages();
  const opened = useStore(gallery.opened);
  // Undefined while nothing is open, which is also what keeps the dialog shut.
  const entry = opened?.images[opened.index];
  return (
    <>
      <Dialog open={entry !== undefined} onOpenChange={(isOpen) => isOpen || gallery.close()}>
        {opened && entry && (
          <DialogContent
            className="image-preview"
            data-slot="image-preview-content"
            data-testid="image-preview-dialog"
            showCloseButton={false}
            aria-describedby={undefined}
            onOpenAutoFocus={(event) => {
              // Unless its own choice is called off, the dialog would move the focus away from the
              // viewport again.
              event.preventDefault();
              const panel = event.target instanceof Element ? event.target : null;
              panel?.querySelector<HTMLElement>('[data-image-preview-viewport]')?.focus();
            }}
            onCloseAutoFocus={(event) => {
              // The gallery remembers the trigger, so the dialog must not pick a place for the
              // focus itself.
              event.preventDefault();
              gallery.returnFocus();
            }}
          >
            <DialogTitle className="sr-only">
              {entry.alt || translate('chat.resourceGalleryTitle', { count: opened.images.length })}
            </DialogTitle>
            <ImageViewer
              entry={entry}
              place={{ index: opened.index, count: opened.images.length }}
              onStep={(distance) => gallery.step(distance)}
              onShow={(index) => gallery.show(index)}
              onClose={() => gallery.close()}
            />
          </DialogContent>
        )}
      </Dialog>
      <span className="sr-only" role="status">
        {entry && translate('chat.resourceGalleryOpen')}
      </span>
    </>
  );
}
