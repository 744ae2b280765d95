/** A drawing as an image: it runs no scripts, loads nothing and cannot style the page around it. */
export interface SvgPicture {
  src: string;
  width: number;
  height: number;
}

/** Of a drawing that says nothing about it. */
const USUAL_WIDTH = 300;

/** An image has the system's fonts, not the page's. */
export const PICTURE_FONT =
  '"Segoe UI", "Noto Sans", "PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", sans-serif';

/** The drawing in a message's own SVG, or null when the text holds none. */
export function readSvgPicture(source: string): SvgPicture | null {
  // Models often leave the namespace out, without which an image shows nothing.
  const markup = source
    .trim()
    .replace(/<svg(?=[\s>])(?![^>]*\sxmlns=)/i, '<svg xmlns="http://www.w3.org/2000/svg"');
  const root = new DOMParser().parseFromString(markup, 'image/svg+xml').documentElement;
  if (!(root instanceof SVGSVGElement) || root.querySelector('parsererror')) return null;

  const { width: boxWidth, height: boxHeight } = root.viewBox.baseVal;
  const read = (name: 'width' | 'height') => {
    const length = root.getAttribute(name) ?? '';
    return length.endsWith('%') ? 0 : Number.parseFloat(length) || 0;
  };
  const ratio = boxWidth > 0 && boxHeight > 0 ? boxWidth / boxHeight : 2;
  // A drawing that names no size fits any; in its own units an icon would be a dot.
  const least = root.hasAttribute('width') || root.hasAttribute('height') ? 0 : USUAL_WIDTH;
  const width =
    read('width') || (read('height') && read('height') * ratio) || Math.max(boxWidth, least) || USUAL_WIDTH;
  const height = read('height') || width / ratio;
  root.setAttribute('width', String(width));
  root.setAttribute('height', String(height));
  if (!root.hasAttribute('font-family')) root.setAttribute('font-family', PICTURE_FONT);
  const drawing = encodeURIComponent(new XMLSerializer().serializeToString(root));
  return { src: `data:image/svg+xml;charset=utf-8,${drawing}`, width, height };
}
