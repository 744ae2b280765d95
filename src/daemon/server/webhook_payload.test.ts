/*
 * Checks which value readPayload makes of a body, its content type and the query of the address.
 * The first table covers JSON, forms and plain text, the test after it a real multipart body, and
 * the last table bodies that are damaged, otherwise encoded or no text at all.
 */
import { expect, test } from 'vitest';
import { readPayload } from './webhook_payload';

const FORM = 'application/x-www-form-urlencoded';

// 12345678901234567 would be rounded to 12345678901234568 and so becomes a text, while
// 9007199254740992 survives as a number. Digits inside a JSON string stay untouched. 'no form,
// a=b' has a space before its equals sign, so it isn't read as a form.
test.each([
  [
    'boxes=Mug&boxes=Cap&items[]=1&items[]=2&name=Eva+B',
    FORM,
    { boxes: ['Mug', 'Cap'], 'items[]': ['1', '2'], name: 'Eva B' },
  ],
  ['no form, a=b', FORM, 'no form, a=b'],
  [
    '{"id":12345678901234567,"below":-9007199254740993,"held":9007199254740992,"price":0.12345678901234567891,"text":"a \\" 12345678901234567,"}',
    'application/json',
    {
      id: '12345678901234567',
      below: '-9007199254740993',
      held: 9007199254740992,
      price: 0.12345678901234568,
      text: 'a " 12345678901234567,',
    },
  ],
  ['', FORM, { status: 'failed', job: ['77', '78'] }],
  [
    [
      'A text before the form',
      '--X',
      "Content-Disposition: form-data; name=photo; filename*=utf-8''M%C3%BCller.jpg",
      '',
      '\0',
      '--X--',
    ].join('\r\n'),
    'multipart/form-data; boundary=X',
    { photo: { file: 'Müller.jpg' } },
  ],
])('reads %s', async (body, type, payload) => {
  // Each case is given the query, but only the empty body takes its fields from there.
  expect(await readPayload(Buffer.from(body), type, 'status=failed&job=77&job=78')).toEqual(payload);
});

test('reads the fields of a form with files, texts among them, and the names of the others', async () => {
  const form = new FormData();
  form.append('name', 'Eva');
  form.append('orders', new File(['item;count\nMug;3'], 'orders.csv'));
  for (const name of ['a.jpg', 'b.jpg'])
    form.append('photo', new File([new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 0, 0x10])], name));
  // Response writes the form out and picks the boundary, so body and content type must come from
  // the same object.
  const request = new Response(form);
  const body = Buffer.from(await request.arrayBuffer());
  const type = request.headers.get('content-type') ?? '';
  // toEqual passes over keys that are undefined, so the photos need no text here.
  expect(await readPayload(body, type)).toEqual({
    name: 'Eva',
    orders: { file: 'orders.csv', text: 'item;count\nMug;3' },
    photo: [{ file: 'a.jpg' }, { file: 'b.jpg' }],
  });
  // One that is cut off arrives as it is.
  expect(await readPayload(body.subarray(0, 150), type)).toBe(body.toString('utf8', 0, 150));
});

test.each([
  [Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 0x10]), { file: 'image/jpeg', size: 6 }],
  [Buffer.from('\ufeffMüller', 'utf16le'), '\ufeffMüller'],
  // A text with a damage, or an end mark, is still one.
  [Buffer.from('Müller 1').subarray(0, 2), 'M\ufffd'],
  [Buffer.from('Müller\0'), 'Müller\0'],
])('tells only of the type and size of a body that is no text: %o', async (body, payload) => {
  // The type is the same for each body, which shows that the bytes decide: two bytes of 'Müller 1'
  // end inside the ü and still give a text.
  expect(await readPayload(body, 'image/jpeg')).toEqual(payload);
});
