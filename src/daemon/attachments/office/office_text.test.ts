import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { readOffice } from './office_text';

const relate = (...targets: readonly string[]) =>
  `<Relationships>${targets
    .map((target, index) => {
      const kind = target
        .replace(/^.*\/|\d*\.xml$/g, '')
        .replace(/^(workbook|presentation|document)$/, 'officeDocument');
      return `<Relationship Id="r${index}" Type="http://relationships/${kind}" Target="${target}"/>`;
    })
    .join('')}</Relationships>`;

/** The first part is the main one. */
function pack(parts: Readonly<Record<string, string>>, level: 0 | 6 = 6): Uint8Array {
  const [main = ''] = Object.keys(parts);
  const files = { '_rels/.rels': relate(main), ...parts };
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])), {
    level,
  });
}

const write = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
const say = (text: string) => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`;

test('a letter is read as it is shown', () => {
  const box = `<w:txbxContent>${write('In a box')}</w:txbxContent>`;
  const letter = pack({
    'word/document.xml': `<w:document><w:body>
<w:p><w:pPr><w:tabs><w:tab w:pos="9"/></w:tabs></w:pPr><w:r><w:t>Chairs</w:t><w:tab/><w:t>4 &amp; 2</w:t><w:br/><w:t>by train</w:t></w:r></w:p>
<w:p><w:del><w:r><w:delText>old</w:delText><w:t>old</w:t></w:r></w:del><w:ins><w:r><w:t>new</w:t></w:r></w:ins><w:r><w:footnoteReference w:id="7"/></w:r>
<w:r><w:rPr><w:vanish/></w:rPr><w:t>hidden</w:t></w:r></w:p>
<w:tbl><w:tr><w:tc>${write('A')}${write('a')}</w:tc><w:tc>${write('B')}</w:tc></w:tr><w:tr><w:tc>${write('')}</w:tc><w:tc>${write('D')}</w:tc></w:tr></w:tbl>
<w:p><w:r><mc:AlternateContent><mc:Choice>${box}</mc:Choice><mc:Fallback>${box}</mc:Fallback></mc:AlternateContent></w:r></w:p>
</w:body></w:document>`,
    'word/_rels/document.xml.rels': relate('footnotes.xml', 'header1.xml', 'header2.xml'),
    'word/footnotes.xml': `<w:footnotes><w:footnote w:id="7">${write('From May')}</w:footnote></w:footnotes>`,
    'word/header1.xml': `<w:hdr>${write('Wood Ltd')}</w:hdr>`,
    'word/header2.xml': `<w:hdr>${write('Wood Ltd')}</w:hdr>`,
  });
  expect(readOffice(letter)).toEqual({
    text: 'Wood Ltd\nChairs\t4 & 2\nby train\nnew[Note: From May]\nA a | B\n | D\nIn a box',
    pages: 1,
  });
});

const level = (index: number, form: string, text: string, more = '') =>
  `<w:lvl w:ilvl="${index}"><w:start w:val="1"/><w:numFmt w:val="${form}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`;
/** A paragraph of a list. */
const count = (text: string, list: number, index = 0, end = '') =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="${index}"/><w:numId w:val="${list}"/></w:numPr><w:rPr>${end}</w:rPr>
<w:pPrChange><w:pPr><w:numPr><w:numId w:val="0"/></w:numPr></w:pPr></w:pPrChange></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
const style = (text: string, name: string) =>
  write(text).replace('<w:r>', `<w:pPr><w:pStyle w:val="${name}"/></w:pPr><w:r>`);

const lists = `<w:numbering><w:abstractNum w:abstractNumId="0">${level(0, 'upperRoman', 'Article %1.', '<w:pStyle w:val="Title"/>')}
${level(1, 'decimalZero', 'Section %1.%2', '<w:pStyle w:val="Clause"/><w:isLgl/>')}${level(2, 'lowerLetter', '(%3)')}
${level(3, 'lowerRoman', '%4.', '<w:lvlRestart w:val="1"/>')}</w:abstractNum>
<w:abstractNum w:abstractNumId="1">${level(0, 'chineseCountingThousand', '第%1条', '<w:suff w:val="nothing"/>')}${level(1, 'bullet', '·')}</w:abstractNum>
<w:abstractNum w:abstractNumId="2">${level(0, 'russianLower', '%1)')}${level(1, 'ordinal', '%2')}${level(2, 'decimal', '%2.%3')}
${level(3, 'decimal', '%2.%4', '<w:isLgl/>')}${level(4, 'ganada', '%5.')}${level(5, 'thaiNumbers', '%6')}</w:abstractNum>
<w:num w:numId="5"><w:abstractNumId w:val="2"/></w:num><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num><w:num w:numId="3"><w:abstractNumId w:val="1"/></w:num>
<w:num w:numId="2"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>
<w:num w:numId="4"><w:abstractNumId w:val="1"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="110"/></w:lvlOverride></w:num></w:numbering>`;
const styles = `<w:styles><w:style w:styleId="Title"><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:style>
<w:style w:styleId="Clause"><w:basedOn w:val="Title"/></w:style>
<w:style w:styleId="Item"><w:pPr><w:numPr><w:numId w:val="3"/></w:numPr></w:pPr></w:style>
<w:style w:styleId="Raised"><w:vertAlign w:val="superscript"/></w:style><w:style w:styleId="High"><w:basedOn w:val="Raised"/></w:style>
<w:style w:styleId="Loop"><w:basedOn w:val="Ring"/></w:style><w:style w:styleId="Ring"><w:basedOn w:val="Loop"/></w:style></w:styles>`;

const cell = (text: string, columns = 1) =>
  `<w:tc><w:tcPr><w:gridSpan w:val="${columns}"/></w:tcPr>${write(text)}</w:tc>`;
const table = (...rows: readonly string[]) =>
  `<w:tbl>${rows.map((cells) => `<w:tr>${cells}</w:tr>`).join('')}</w:tbl>`;

const field = (form: string) => `<w:fldChar><w:ffData><w:name w:val="K"/>${form}</w:ffData></w:fldChar>`;
const tick = (state: string) => field(`<w:checkBox><w:default w:val="0"/>${state}</w:checkBox>`);

test.each([
  [
    'the numbers of clauses',
    [style('A', 'Title'), style('B', 'Clause'), count('C', 1, 2), count('D', 1, 2), count('E', 1, 3)]
      .concat([style('F', 'Clause'), count('G', 1, 2), count('H', 1, 3), count('I', 1), count('J', 1, 3)])
      .join(''),
    'Article I. A\nSection 1.01 B\n(a) C\n(b) D\ni. E\nSection 1.02 F\n(a) G\nii. H\nArticle II. I\ni. J',
  ],
  [
    'lists that begin anew and go on',
    count('A', 1) + count('B', 2) + count('C', 2) + count('D', 1) + count('E', 3) + count('F', 4),
    'Article I. A\nArticle I. B\nArticle II. C\nArticle III. D\n第一条E\n第一百一十条F',
  ],
  [
    'clauses in the signs of many languages, and no number where these are not known',
    [count('A', 5), count('B', 5), count('C', 5, 1), count('D', 5, 2), count('E', 5, 3)]
      .concat([count('F', 5, 4), count('G', 5, 4), count('H', 5, 5), style('I', 'Item'), style('J', 'Item')])
      .join(''),
    'а) A\nб) B\nC\nD\n1.1 E\n가. F\n나. G\n๑ H\n第一条I\n第二条J',
  ],
  [
    'clauses without those that were deleted or hidden',
    count('A', 1) +
      count('', 1, 0, '<w:del/>') +
      count('B', 1, 0, '<w:del/>') +
      count(' and C', 1) +
      count('', 1, 0, '<w:vanish/>') +
      count('D', 1, 0, '<w:vanish/>'),
    'Article I. A\nArticle II. B and C\n\nArticle III. D',
  ],
  [
    'paragraphs without a number',
    count('A', 9) + count('B', 0) + count('C', 1, 999_999_999) + count('D', 3, 1) + style('E', 'Loop'),
    'A\nB\nC\nD\nE',
  ],
  [
    'figures under their headings',
    table(
      cell('City') + cell('2024', 2) + cell('2025', 2),
      ['Rome', '1', '2', '3', '4'].map((text) => cell(text)).join(''),
    ),
    'City | 2024 |  | 2025 | \nRome | 1 | 2 | 3 | 4',
  ],
  [
    'forms without the grid that they are drawn on',
    table(cell('Name', 3) + cell('Ada', 5), cell('Street', 2) + cell('Hill', 6), cell('', 999_999_999)),
    'Name | Ada\nStreet | Hill\n',
  ],
  [
    'what was chosen in forms',
    `<w:p>${tick('<w:checked/>')}${tick('<w:checked w:val="0"/>')}${tick('')}${field('<w:ddList><w:result w:val="1"/><w:listEntry w:val="Paris"/><w:listEntry w:val="Rome"/></w:ddList>')}</w:p>`,
    '[x][ ][ ]Rome',
  ],
  [
    'raised digits, but no raised letters',
    [
      ['m', '2'],
      ['10', '-', '3'],
      ['2019', '1'],
      ['x', 'n+1'],
      ['XIX', 'e'],
      ['2', 'n', 'd'],
      ['1', 'er'],
    ]
      .map(
        ([base, ...raised]) =>
          `<w:r><w:t>${base}</w:t></w:r>${raised.map((text) => `<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:t>${text}</w:t></w:r>`).join('')}`,
      )
      .map((runs) => `<w:p>${runs}</w:p>`)
      .join(''),
    'm²\n10⁻³\n2019¹\nxⁿ⁺¹\nXIXe\n2nd\n1er',
  ],
  [
    'digits that a style or a hand has raised',
    [
      ['SO'],
      ['4', '<w:position w:val="-2"/><w:sz w:val="19"/>'],
      ['2-', '<w:position w:val="8"/><w:sz w:val="19"/>'],
      [', 80 m'],
      ['2', '<w:rStyle w:val="High"/>'],
      [', m'],
      ['2', '<w:rStyle w:val="High"/><w:vertAlign w:val="baseline"/>'],
      [' Tel. ', '<w:position w:val="8"/><w:sz w:val="19"/>'],
      ['030', '<w:position w:val="8"/><w:sz w:val="19"/>'],
      [', in '],
      ['2026', '<w:position w:val="1"/><w:sz w:val="19"/>'],
    ]
      .map(([text, height = '']) => `<w:r><w:rPr>${height}</w:rPr><w:t>${text}</w:t></w:r>`)
      .join('')
      .replace(/.+/, '<w:p>$&</w:p>'),
    'SO4²⁻, 80 m², m2 Tel. 030, in 2026',
  ],
  [
    'signs of symbol fonts',
    `<w:p>${['Wingdings F0FE', 'Wingdings F0E0', 'Wingdings F04A', 'Symbol F0FE', 'Symbol 0061', 'Arial 2612', 'Arial D800', 'Arial -'].map((sign) => `<w:sym w:font="${sign.split(' ')[0]}" w:char="${sign.split(' ')[1]}"/>`).join('')}</w:p>`,
    '☑→☒',
  ],
])('of a letter a model reads %s', (_name, body, text) => {
  const letter = pack({
    'word/document.xml': `<w:document>${body}</w:document>`,
    'word/_rels/document.xml.rels': relate('numbering.xml', 'styles.xml'),
    'word/numbering.xml': lists,
    'word/styles.xml': styles,
  });
  expect(readOffice(letter).text).toBe(text.trim());
});

/** A part of a formula with those in it, and text within runs. */
const part = (name: string, ...parts: readonly string[]) => `<m:${name}>${parts.join('')}</m:${name}>`;
const run = (text: string) => `<m:r><w:rPr><w:i/></w:rPr><m:t>${text}</m:t></m:r>`;
const has = (kind: string, properties: Readonly<Record<string, string>>) =>
  part(`${kind}Pr`, ...Object.entries(properties).map(([name, value]) => `<m:${name} m:val="${value}"/>`));
const fraction = (above: string, below: string, type = 'bar') =>
  part('f', has('f', { type }), part('num', run(above)), part('den', run(below)));
const term = (text: string) => part('e', run(text));

test.each([
  ['fractions', fraction('1', '2') + run('+') + fraction('1', '3'), '\\frac{1}{2}+\\frac{1}{3}'],
  [
    'binomials and brackets',
    part('d', part('e', fraction('n', 'k', 'noBar'))) +
      part('d', has('d', { begChr: '{', endChr: '' }), term('a'), term('b')),
    '\\binom{n}{k}\\{a|b',
  ],
  [
    'powers and indices',
    part('sSup', term('10'), part('sup', run('8'))) +
      part('sSubSup', term('a+b'), part('sub', run('i')), part('sup', run('2'))),
    '10^{8}{a+b}_{i}^{2}',
  ],
  [
    'roots',
    part('rad', has('rad', { degHide: '1' }), part('deg'), term('2')) +
      part('rad', part('deg', run('3')), term('x')),
    '\\sqrt{2}\\sqrt[3]{x}',
  ],
  [
    'bars and accents',
    part('bar', has('bar', { pos: 'top' }), term('z')) +
      part('acc', has('acc', { chr: '\u20d7' }), term('v')),
    '\\overline{z}\\vec{v}',
  ],
  [
    'sums and integrals',
    part('nary', has('nary', { chr: '∑' }), part('sub', run('i=1')), part('sup', run('n')), term('i')) +
      part('nary', has('nary', { subHide: '1' }), part('sub'), part('sup'), term('x')),
    '\\sum_{i=1}^{n} i\\int x',
  ],
  [
    'functions with their limits',
    part('func', part('fName', part('limLow', term('lim'), part('lim', run('n→∞')))), term('x')) +
      part('func', part('fName', run('sin')), term('x')),
    '\\lim_{n→∞} x\\sin x',
  ],
  [
    'matrices and lines',
    part('m', part('mr', term('1'), term('0')), part('mr', term('0'), term('1'))) +
      part('eqArr', term('a&amp;=b'), term('c&amp;=d')),
    '\\begin{matrix}1 & 0 \\\\ 0 & 1\\end{matrix}\\begin{gathered}a=b \\\\ c=d\\end{gathered}',
  ],
])('of a formula a model reads %s', (_name, formula, text) => {
  const letter = pack({
    'word/document.xml': `<w:document><w:p><w:r><w:t>So </w:t></w:r>${part('oMath', formula)}${part('oMath', run('x'))}</w:p></w:document>`,
  });
  expect(readOffice(letter).text).toBe(`So $${text}$ $x$`);
});

test('slides come in their order, each with its notes', () => {
  const slides = pack({
    'ppt/presentation.xml':
      '<p:presentation><p:sldIdLst><p:sldId id="256" r:id="r1"/><p:sldId id="257" r:id="r0"/></p:sldIdLst></p:presentation>',
    'ppt/_rels/presentation.xml.rels': relate('slides/slide1.xml', 'slides/slide2.xml'),
    'ppt/slides/slide1.xml': `<p:sld><a:tbl><a:tr><a:tc>${say('Q1')}</a:tc><a:tc>${say('12')}</a:tc></a:tr></a:tbl></p:sld>`,
    'ppt/slides/slide2.xml': `<p:sld>${say('Hello')}<a:p><a:fld type="slidenum"><a:t>1</a:t></a:fld></a:p></p:sld>`,
    'ppt/slides/_rels/slide2.xml.rels': relate('../notesSlides/notesSlide1.xml'),
    'ppt/notesSlides/notesSlide1.xml': `<p:notes>${say('Smile')}</p:notes>`,
  });
  expect(readOffice(slides).text).toBe('Slide 1:\nHello\n\nNotes:\nSmile\n\nSlide 2:\nQ1 | 12');
});

test('slides that are pictures have no text, though they have empty notes', () => {
  const slides = pack({
    'ppt/presentation.xml': '<p:presentation><p:sldId r:id="r0"/></p:presentation>',
    'ppt/_rels/presentation.xml.rels': relate('slides/slide1.xml'),
    'ppt/slides/slide1.xml': '<p:sld><a:blip/></p:sld>',
    'ppt/slides/_rels/slide1.xml.rels': relate('../notesSlides/notesSlide1.xml'),
    'ppt/notesSlides/notesSlide1.xml': `<p:notes>${say('')}</p:notes>`,
  });
  expect(readOffice(slides)).toEqual({ text: '', pages: 1 });
});

/** A workbook of one sheet with these rows, and a hidden one. */
const packSheet = (rows: string, settings = '', isUncalculated = false) =>
  pack({
    'xl/workbook.xml': `<workbook><workbookPr${settings}/><sheets><sheet name="Trips" r:id="r0"/><sheet name="Lists" state="hidden" r:id="r1"/></sheets><calcPr fullCalcOnLoad="${Number(isUncalculated)}"/></workbook>`,
    'xl/_rels/workbook.xml.rels': relate(
      'worksheet1.xml',
      'worksheet2.xml',
      'styles.xml',
      '/xl/sharedStrings.xml',
    ),
    'xl/styles.xml': `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="yyyy\\-mm\\-dd"/><numFmt numFmtId="165" formatCode="00000"/><numFmt numFmtId="166" formatCode="#,##0.00 [$€-407]"/></numFmts>
<cellStyleXfs><xf numFmtId="9"/></cellStyleXfs><cellXfs>${[0, 14, 22, 164, 165, 45, 166].map((id) => `<xf numFmtId="${id}"/>`).join('')}</cellXfs></styleSheet>`,
    'xl/sharedStrings.xml':
      '<sst count="4000000000"><si><r><t>D</t></r><r><t>ay</t></r><rPh><t>sound</t></rPh></si></sst>',
    'xl/worksheet1.xml': `<x:worksheet><x:cols><x:col min="3" max="3" hidden="1"/></x:cols><x:sheetData>${rows}</x:sheetData></x:worksheet>`,
    'xl/worksheet2.xml': '<worksheet><row><c><v>1</v></c></row></worksheet>',
  });
const head = 'Sheets: Trips, Lists (hidden, left out)\n\nTrips, with the numbers of the rows:\n';

const results =
  '<c><f>1+1</f><v>2</v></c><c><f>1+2</f></c><c r="D1"><f>1-1</f><v>0</v></c><c t="str"><f>""</f><v></v></c>';

test.each([
  ['texts', '<c r="A1" t="s"><v>0</v></c><c r="D1" t="inlineStr"><is><t>To</t></is></c>', '\tDay\t\t\tTo'],
  ['dates', '<c s="1"><v>46083</v></c><c s="3"><v>46083</v></c>', '\t2026-03-02\t2026-03-02'],
  ['times', '<c s="2"><v>46083.75</v></c>', '\t2026-03-02 18:00'],
  ['minutes', '<c s="5"><v>0.0026041666666667</v></c>', '\t03:45'],
  ['amounts', '<c s="6"><v>1234.5</v></c>', '\t1,234.50 €'],
  ['numbers', '<c s="4"><v>1067</v></c><c><v>0.30000000000000004</v></c>', '\t01067\t0.3'],
  ['results', `${results}<c><v>9</v></c>`, '\t2\t=1+2\t\t0\t\t9'],
  [
    'a hidden column',
    '<c><v>1</v></c><c r="C1"><v>2</v></c>',
    '\t1\n[Hidden rows and columns are left out.]',
  ],
  ['a far cell', '<c r="XFD1"><v>2</v></c>', '\t[XFD1] 2'],
])('of a sheet a model reads %s', (_name, cells, line) => {
  expect(readOffice(packSheet(`<x:row r="1">${cells}</x:row>`)).text).toBe(`${head}1${line}`);
});

test('results that Excel has yet to calculate are read as their formulas', () => {
  const sheet = packSheet(`<row r="1">${results}<c><v>0</v></c></row>`, '', true);
  expect(readOffice(sheet).text).toBe(`${head}1\t2\t=1+2\t\t=1-1\t=""\t0`);
});

test('no cell that Excel has yet to calculate is read as 0', () => {
  const zeros = ['0.0', '-0', '0E0'].map((zero) => `<c><f>B9</f><v>${zero}</v></c>`).join('');
  const sheet = packSheet(
    `<row><c><f t="shared" ref="A1:A2" si="0">B1*2</f><v>0</v></c>${zeros}</row>
<row><c><f t="shared" si="0"/><v>0</v></c><c><f t="array" ref="B2:D3">B5:D6*2</f><v>0</v></c><c r="D2"><v>0</v></c><c><v>0</v></c></row>
<row><c><v>0</v></c><c><v>0</v></c><c r="D3"><v>0</v></c><c><v>0</v></c></row><row><c r="B4"><v>0</v></c></row>`,
    '',
    true,
  );
  expect(readOffice(sheet).text).toBe(
    `${head}1\t=B1*2\t=B9\t\t=B9\n2\t[Formula]\t=B5:D6*2\t\t[Formula]\t0\n3\t0\t[Formula]\t\t[Formula]\t0\n4\t\t0\n[Hidden rows and columns are left out.]`,
  );
});

test('dates are right in a table that begins in 1904', () => {
  const sheet = packSheet('<row r="3"><c s="1"><v>44621</v></c></row>', ' date1904="1"');
  expect(readOffice(sheet).text).toBe(`${head}3\t2026-03-02`);
});

test('no more is read than of a text file', () => {
  const { text, ...rest } = readOffice(
    pack({ 'word/document.xml': `<document>${write('读'.repeat(200_000))}</document>` }),
  );
  expect([Buffer.byteLength(text), text.at(-1), rest]).toEqual([524_286, '读', { pages: 1, isCut: true }]);
});

/** A file whose last part claims to have another size when it is unpacked. */
function claim(size: number, level?: 0): Uint8Array {
  const letter = { 'word/document.xml': `<document>${write('x'.repeat(9999))}</document>` };
  const file = Buffer.from(pack(letter, level));
  file.writeUInt32LE(size, file.lastIndexOf('PK\x01\x02') + 24);
  return file;
}

test.each([
  ['is too large', claim(101 * 1024 * 1024, 0), { isTooLarge: true }],
  ['is larger than it says', claim(5000), {}],
  [
    'has too many elements in each other',
    pack({ 'word/document.xml': `<document>${'<p>'.repeat(9999)}</p></document>` }),
    {},
  ],
  ['is locked', Buffer.from('d0cf11e0a1b11ae1', 'hex'), {}],
])('a file isn’t read that %s', (_name, file, reason) => {
  expect(readOffice(file)).toEqual({ text: '', pages: 0, ...reason });
});
