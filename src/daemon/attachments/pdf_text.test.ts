import { expect, test } from 'vitest';
import { drawText } from './pdf_text';

/** One page of 100 points each way, with a picture for it to paint. */
const pdfOf = (content: string, annotations: readonly string[] = []) =>
  Buffer.from(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Annots[${annotations.map((each) => `<</Type/Annot${each}>>`).join('')}]
/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>/XObject<</P 5 0 R>>>>>> endobj
4 0 obj <</Length ${content.length}>> stream
${content}
endstream endobj
5 0 obj <</Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/Length 1>> stream
0
endstream endobj
trailer <</Root 1 0 R>>`);

const read = (...pdf: Parameters<typeof pdfOf>) => drawText(pdfOf(...pdf), new AbortController().signal);
const tick = (state: string) => `/Subtype/Widget/FT/Btn/V/${state}/AS/${state}/AP<</N<</On 5 0 R>>>>`;

test('what was entered in a form stands in its lines, without what a reader isn’t shown', async () => {
  const words =
    'BT /F 9 Tf 5 80 Td (Name) Tj 45 0 Td (Born) Tj -30 -20 Td (Yes) Tj 45 0 Td (No) Tj -60 -20 Td (Why) Tj ET';
  const text = '/Subtype/Widget/FT/Tx';
  const form = await read(words, [
    `${text}/Rect[75 78 99 90]/V(2001)`,
    `${text}/Rect[30 78 48 90]/V(Ada)`,
    `${tick('On')}/Rect[5 58 15 68]`,
    `${tick('Off')}/Rect[50 58 60 68]`,
    `${text}/Rect[50 15 90 30]/V(with Ben)`,
    `${text}/Rect[5 15 45 30]/V(Holidays)`,
    `${text}/Rect[30 38 48 50]/V(secret)/Ff 8192`,
    `${text}/Rect[30 38 48 50]/V(hidden)/F 2`,
    '/Subtype/Link/Rect[5 38 20 50]/Contents(link)/A<</S/URI/URI(https://example.org)>>',
    '/Subtype/Highlight/Rect[5 38 20 50]/QuadPoints[5 50 20 50 5 38 20 38]/Contents(Ask her)/T(Eve)',
  ]);
  expect(form.text).toBe(
    'Name Ada Born 2001\n[x] Yes [ ] No\nWhy\nHolidays\twith Ben\n[Note by Eve: Ask her]',
  );
});
