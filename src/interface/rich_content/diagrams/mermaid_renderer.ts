import mermaid from 'mermaid';
import { PICTURE_FONT, readSvgPicture, type SvgPicture } from './svg_picture';

/** The page's colours, by the renderer's names for what they paint. */
function pageColours(): Record<string, string> {
  const style = getComputedStyle(document.documentElement);
  const role = (name: string) => style.getPropertyValue(`--${name}`).trim();
  return {
    background: role('code-background'),
    mainBkg: role('accent'),
    nodeBorder: role('accent-border'),
    nodeTextColor: role('foreground'),
    textColor: role('foreground'),
    lineColor: role('muted-foreground'),
    edgeLabelBackground: role('card'),
    dropShadow: 'none',
  };
}

/** Draws a diagram; rejects with the reason when its text is wrong. */
export async function renderMermaid(source: string, isDark: boolean): Promise<SvgPicture> {
  const config = {
    startOnLoad: false,
    securityLevel: 'strict',
    theme: isDark ? 'dark' : 'default',
    themeVariables: pageColours(),
    fontFamily: PICTURE_FONT,
  } as const;
  const { svg } = await mermaid.render('diagram', source, { config });
  const picture = readSvgPicture(svg);
  if (!picture) throw new Error('The diagram has no drawing.');
  return picture;
}
