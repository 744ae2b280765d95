import type { PdfLibrary, PdfPage } from './pdf_entries';

/** Scans have margins, and some come in strips. */
const LEAST_SHARE = 0.7;

/** The library hands on fonts with a method that Node 20 doesn't know. */
function teachTransfer(): void {
  if ('transferToFixedLength' in ArrayBuffer.prototype) return;
  Object.defineProperty(ArrayBuffer.prototype, 'transferToFixedLength', {
    value(this: ArrayBuffer, length: number) {
      return this.slice(0, length);
    },
  });
}

/**
 * Whether pictures fill a page. They take a second each to unpack, so the document is opened with `maxImageSize: 0`, and the
 * library leaves them out. What is left of each is the frame that was made for it, one unit wide and high, with nothing in it.
 */
export async function isPicture(page: PdfPage, { OPS, AnnotationMode }: PdfLibrary): Promise<boolean> {
  teachTransfer();
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  const outer: number[] = [];
  let [unit, frame, filled] = [1, 0, 0];
  const resize = (matrix: ArrayLike<number> | null) => {
    const [a = 1, b = 0, c = 0, d = 1] = Array.from(matrix ?? []);
    unit *= Math.abs(a * d - b * c);
  };
  for (const [index, operation] of fnArray.entries()) {
    if (operation === OPS.restore || operation === OPS.paintFormXObjectEnd) {
      filled += frame;
      unit = outer.pop() ?? 1;
    } else if (operation === OPS.save) outer.push(unit);
    else if (operation === OPS.paintFormXObjectBegin) {
      outer.push(unit);
      resize(argsArray[index][0]);
    } else if (operation === OPS.transform) resize(argsArray[index]);
    if (operation === OPS.transform) frame = unit;
    else if (operation !== OPS.setGState) frame = 0;
  }
  const [left = 0, top = 0, right = 0, bottom = 0] = page.view;
  return filled > LEAST_SHARE * (right - left) * (bottom - top);
}
