import mermaid from 'mermaid';
import { readSvgPicture, type SvgPicture } from './svg_picture';

/** An image has the system's fonts, not the page's. */
const FONT = '"Segoe UI", "Noto Sans", "PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", sans-serif';

/** Draws a diagram; rejects with the reason when its text is wrong. */
export async function renderMermaid(source: string, isDark: boolean): Promise<SvgPicture> {
  const config = {
    startOnLoad: false,
    securityLevel: 'strict',
    theme: isDark ? 'dark' : 'default',
    fontFamily: FONT,
  } as const;
  const picture = readSvgPicture((await mermaid.render('diagram', source, { config })).svg);
  if (!picture) throw new Error('The diagram has no drawing.');
  return picture;
}
