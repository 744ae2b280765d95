/*
 * Drives the image gallery in a real browser, from a click on an attachment to paging, zooming,
 * copying and closing. Every test draws into a fresh root, while a scripted bridge answers for
 * stored images: one can be read, the other is missing. The last test looks at a single image
 * outside any gallery.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../design/design.css';
import { AttachmentImage } from '../../conversation/cards/attachment_image';
import { removeBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import type { FilePart } from '../../messages/records/chat_message';
import { activeLocale } from '../../texts/active_locale';
import { ImagePreviewDialog } from './image_preview_dialog';
import { ResourceImage } from './resource_image';

let root: Root;

const drawing = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="400" height="300" fill="${colour}"/></svg>`;
/**
 * The name doubles as the fill colour, so makeImage('red') is a red drawing called red.svg whose
 * bytes travel inside the part. Later fields win over these.
 */
const makeImage = (name: string, fields: Partial<FilePart> = {}): FilePart => ({
  id: name,
  type: 'image',
  name: `${name}.svg`,
  imageData: btoa(drawing(name)),
  ...fields,
});
/**
 * Without data of its own the part has to be read over the bridge, which knows a1 and refuses a2.
 */
const stored = makeImage('stored', { imageData: undefined, attachmentId: 'a1' });
const gone = makeImage('gone', { imageData: undefined, attachmentId: 'a2' });

/** The images in reverse order of their appearance in the page, as in a list that is scrolled upwards. */
function render(names: readonly string[]): void {
  root.render(
    <ImagePreviewDialog>
      {names.map((name) => (
        <AttachmentImage key={name} part={makeImage(name)} />
      ))}
      <AttachmentImage part={stored} sessionId="s" />
      <AttachmentImage part={gone} />
    </ImagePreviewDialog>,
  );
}

const shownImage = () => document.querySelector<HTMLImageElement>('[data-image-preview-image]');
async function enlarge(name: string): Promise<void> {
  await page.getByAltText(`${name}.svg`).click();
  // The viewport gets the focus only once the dialog has opened; keys pressed before that would go
  // elsewhere.
  await expect.poll(() => document.activeElement?.matches('[data-image-preview-viewport]')).toBe(true);
}

beforeEach(() => {
  // The expectations below compare Chinese texts, so the language is fixed.
  activeLocale.set('zh-CN');
  scriptBridge({
    readAttachment: async ({ attachmentId }) =>
      attachmentId === 'a1'
        ? { ok: true, mime: 'image/svg+xml', bytes: new TextEncoder().encode(drawing('teal')) }
        : { ok: false, errorCode: 'NOT_FOUND', message: 'gone' },
    readProjectResource: async () => ({ ok: false, errorCode: 'NOT_FOUND', message: 'no such picture' }),
  });
  const place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
});
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
  removeBridge();
});

it('pages through the images in the order of the page, and gives the focus back', async () => {
  render(['green']);
  await expect.element(page.getByAltText('stored.svg')).toBeVisible();
  // Red now joins last but stands first in the page, so the order of registration differs from the
  // order expected here.
  render(['red', 'green']);
  await enlarge('green');
  const counter = page.getByTestId('image-preview-counter');
  // Red, green and stored make three. The image that cannot be read is not counted.
  await expect.element(counter).toHaveTextContent('第 2 张，共 3 张');

  // From the second image of three, one step leads to the last and the next one round to the
  // first.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  await expect.element(counter).toHaveTextContent('第 1 张，共 3 张');
  expect(shownImage()?.alt).toBe('red.svg');
  await userEvent.keyboard('{End}');
  expect(shownImage()?.alt).toBe('stored.svg');
  // The focus belongs to the element around green, which opened the gallery, although another
  // image was shown last.
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => shownImage()).toBeNull();
  await expect
    .poll(() => document.activeElement)
    .toBe(page.getByAltText('green.svg').element().parentElement);
});

it('keeps the image that is looked at when its message leaves the page', async () => {
  render(['red', 'green']);
  await enlarge('green');
  // Red and green leave the page, and the figures of the stored and the missing image remain. The
  // open gallery has its own list, which unregistering does not touch.
  render([]);
  await expect.poll(() => document.querySelectorAll('figure').length).toBe(2);
  expect(shownImage()?.alt).toBe('green.svg');

  const zoom = page.getByTestId('image-preview-zoom-percent');
  // A click made by script brings no pointer events, and the zoom is expected to stay at 100%. The
  // pointer's click after it doubles the zoom.
  shownImage()?.click();
  await expect.element(zoom).toHaveTextContent('100%');
  await page.getByRole('dialog').getByAltText('green.svg').click();
  await expect.element(zoom).toHaveTextContent('200%');
  // Five steps up from 200% have to end at the ceiling of 400%, where zooming in is disabled.
  await userEvent.keyboard('+++++r');
  await expect.element(zoom).toHaveTextContent('400%');
  await expect.element(page.getByTestId('image-preview-zoom-in')).toBeDisabled();
  await page.getByTestId('image-preview-reset').click();
  await expect.element(zoom).toHaveTextContent('100%');
});

it('copies a drawing as a picture that the clipboard takes', async () => {
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  render(['red']);
  // The bridge hands this one over as SVG, so copying it has to go through the conversion to PNG.
  await enlarge('stored');
  const copy = page.getByTestId('image-preview-copy');
  await copy.click();
  await expect.element(copy).toHaveAccessibleName('图片已复制');
  const picture = await write.mock.calls[0]?.[0][0]?.getType('image/png');
  // If nothing was written, the empty blob makes createImageBitmap reject, and the test fails.
  const { width, height } = await createImageBitmap(picture ?? new Blob());
  expect([width, height]).toEqual([400, 300]);

  // Only the next write is refused; it must lead to a message.
  write.mockRejectedValueOnce(new Error('not allowed'));
  await userEvent.keyboard('{Home}');
  await copy.click();
  await expect.element(page.getByText('复制图片失败')).toBeVisible();
  write.mockRestore();
});

it('shows the default picture for an agent whose own cannot be had', async () => {
  root.render(<ResourceImage alt="agent" projectId="agt_1" src="image://avatar.png" />);
  const picture = page.getByAltText('agent');
  await expect.element(picture).toHaveAttribute('data-resource-image-error', 'no such picture');
  // A broken image has a natural width of 0, so this waits until a picture has really loaded in
  // place of the missing one.
  await expect.poll(() => (picture.element() as HTMLImageElement).naturalWidth).toBeGreaterThan(0);
});
