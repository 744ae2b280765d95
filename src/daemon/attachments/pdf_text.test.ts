/*
 * Writes small PDF files as text and has drawText read them, to check where form entries and notes
 * land and which pages count as pictures. Page contents and annotations go through pdfOf into one
 * buffer, which read hands on with a signal that is never aborted.
 */
import { expect, test } from 'vitest';
import { drawText } from './pdf_text';

/** Pages of 100 points each way, with a picture for them to paint; people have written on each. */
function pdfOf(contents: readonly string[], annotations: readonly string[] = []): Buffer {
  const resources = '<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>/XObject<</P 3 0 R>>>>';
  const notes = annotations.map((each) => `<</Type/Annot${each}>>`).join('');
  const pages = contents.map(
    (content, index) =>
      `${10 + index} 0 obj <</Type/Page/Parent 2 0 R/Contents ${50 + index} 0 R/Annots[${notes}]>> endobj
${50 + index} 0 obj <</Length ${content.length}>> stream\n${content}\nendstream endobj`,
  );
  const kids = contents.map((_content, index) => `${10 + index} 0 R`).join(' ');
  return Buffer.from(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[${kids}]/Count ${contents.length}/MediaBox[0 0 100 100]/Resources${resources}>> endobj
3 0 obj <</Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/Length 1>> stream
0
endstream endobj
${pages.join('\n')}
trailer <</Root 1 0 R>>`);
}

const read = (...pdf: Parameters<typeof pdfOf>) => drawText(pdfOf(...pdf), new AbortController().signal);
const tick = (state: string) => `/Subtype/Widget/FT/Btn/V/${state}/AS/${state}/AP<</N<</On 3 0 R>>>>`;

test('what was entered in a form stands in its lines, without what a reader isn’t shown', async () => {
  // Each Td moves on from the last: Name starts at 5, 80, Born at 50, 80, Yes at 20, 60, No at 65,
  // 60 and Why at 5, 40.
  const words =
    'BT /F 9 Tf 5 80 Td (Name) Tj 45 0 Td (Born) Tj -30 -20 Td (Yes) Tj 45 0 Td (No) Tj -60 -20 Td (Why) Tj ET';
  const text = '/Subtype/Widget/FT/Tx';
  // The empty box ends 5 points before No and starts further behind Yes, so it goes to No. The two
  // fields at height 15 to 30 have no words beside them and land below Why, from left to right.
  const form = await read(
    [words],
    [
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
    ],
  );
  expect(form.text).toBe(
    'Name Ada Born 2001\n[x] Yes [ ] No\nWhy\nHolidays\twith Ben\n[Note by Eve: Ask her]',
  );
});

/**
 * Fills 99 × 99 = 9801 of 10000 square points, more than the share of 0.7.
 */
const scan = 'q 99 0 0 99 0 0 cm /P Do Q';
const write = (words: string) => `BT /F .5 Tf 5 5 Td (${words}) Tj ET`;

// Stamps are compared without digits and blanks: both fax pages leave "Fax/" and count, while
// Hello and Goals differ. The repeated word makes 250 characters, past the limit of 200.
test.each([
  ['a scan with a stamp', [scan + write('Scanned')], 1],
  ['a scan in strips', [`q 99 0 0 50 0 0 cm /P Do Q q 99 0 0 50 0 50 cm /P Do Q ${write('Scanned')}`], 1],
  ['a voucher with a logo', [`q 50 0 0 50 0 0 cm /P Do Q ${write('10 Euro')}`], 0],
  ['a scan whose words were found', [scan + write('word '.repeat(50))], 0],
  [
    'a letter with a scan of two pages',
    [write('Dear Ada'), scan + write('Fax 1/2'), scan + write('Fax 2/2')],
    2,
  ],
  ['slides on a picture, of which one has no words', [scan + write('Hello'), scan + write('Goals'), scan], 1],
])('whether pages are pictures: %s', async (_name, contents, picturePages) => {
  expect(await read(contents)).toMatchObject({ pages: contents.length, picturePages });
});
