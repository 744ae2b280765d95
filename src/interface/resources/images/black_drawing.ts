/** The size in which the drawing is looked at. In few others would its edges fall between the pixels. */
const SIDE = 127;
const DARK = 100;

/** Whether a drawing has dark lines and no ground, so that a dark page would swallow them. */
export function isBlackDrawing(image: HTMLImageElement): boolean {
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d');
  context?.drawImage(image, 0, 0, SIDE, SIDE);
  let pixels: Uint8ClampedArray;
  try {
    pixels = context?.getImageData(0, 0, SIDE, SIDE).data ?? new Uint8ClampedArray();
  } catch {
    // Only drawings that hold parts of web pages are kept from being read. Those are made for white paper.
    return true;
  }
  let [dark, light] = [0, 0];
  for (let at = 0; at < pixels.length; at += 4) {
    const [red = 0, green = 0, blue = 0, opacity = 0] = pixels.subarray(at, at + 4);
    // What is half covered lies at an edge, where the page begins.
    const weight = opacity * (255 - opacity);
    if (0.3 * red + 0.6 * green + 0.1 * blue < DARK) dark += weight;
    else light += weight;
  }
  return dark > light;
}
