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
  const opacityAt = (pixel: number) => pixels[4 * pixel + 3] ?? 0;
  const isDark = (pixel: number) => {
    const [red = 0, green = 0, blue = 0] = pixels.subarray(4 * pixel, 4 * pixel + 3);
    return 0.3 * red + 0.6 * green + 0.1 * blue < DARK;
  };
  let [dark, light, shadow] = [0, 0, 0];
  for (let pixel = 0; pixel < SIDE * SIDE; pixel += 1) {
    const opacity = opacityAt(pixel);
    // What is half covered lies at an edge, where the page begins.
    const weight = opacity * (255 - opacity);
    if (weight === 0) continue;
    if (!isDark(pixel)) light += weight;
    else {
      dark += weight;
      if (isShadow(pixel, opacityAt, isDark)) shadow += weight;
    }
  }
  // The shadow of a window on white paper is no loss, as long as there is hardly anything else.
  return dark > light && dark - shadow > dark / 15;
}

/** Whether it fades slowly, and grows into something light. */
function isShadow(
  pixel: number,
  opacityAt: (pixel: number) => number,
  isDark: (pixel: number) => boolean,
): boolean {
  const isFading = around(pixel).every((other) => opacityAt(other) > opacityAt(pixel) / 10);
  if (!isFading) return false;
  for (let place = pixel; ; ) {
    const densest = around(place).reduce(
      (most, other) => (opacityAt(other) > opacityAt(most) ? other : most),
      place,
    );
    if (densest === place) return !isDark(place);
    place = densest;
  }
}

/** The pixels beside one. Beyond the edges of the picture lie others, which does no harm. */
const around = (pixel: number): number[] =>
  [-SIDE - 1, -SIDE, -SIDE + 1, -1, 1, SIDE - 1, SIDE, SIDE + 1].map((step) => pixel + step);
