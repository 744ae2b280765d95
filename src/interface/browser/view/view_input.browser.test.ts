/*
 * Drives `followKeys` with events made by script and with keys sent through the DevTools protocol,
 * and compares what it hands on. Events made by script are untrusted, so their letters go out at
 * once; a trusted letter waits for the sign that it writes.
 */
import { expect, it } from 'vitest';
import { cdp } from 'vitest/browser';
import { followKeys } from './view_input';

it('leaves a Mac the keys that belong to it', () => {
  const field = document.createElement('textarea');
  const sent: unknown[] = [];
  const stop = followKeys(field, (input) => sent.push('key' in input && input.key), true);
  const [command, both] = [{ metaKey: true }, { metaKey: true, ctrlKey: true }];
  const ofSystem = [
    { key: 'h', ...command },
    { key: 'f', ...both },
    { key: ' ', ...both },
  ];
  const ofPage = [{ key: 'h' }, { key: 'f', ...command }, { key: ' ', ctrlKey: true }];
  // `dispatchEvent` answers false once a listener has prevented the event, so true means that the
  // key was left to the system.
  const press = (keys: KeyboardEventInit) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { cancelable: true, ...keys }));
  expect([ofSystem.map(press), ofPage.map(press)]).toEqual([
    [true, true, true],
    [false, false, false],
  ]);
  expect(sent).toEqual(['h', 'f', ' ']);
  stop();
});

it('sends the signs that an input method makes of keys', async () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  const sent: string[] = [];
  const stop = followKeys(field, (input) => {
    if (input.kind === 'key') sent.push(`${input.action} ${input.key} ${input.text ?? ''}`.trim());
    if (input.kind === 'text') sent.push(input.text);
  });
  field.focus();
  const comma = { key: ',', code: 'Comma', windowsVirtualKeyCode: 188 };
  const shift = { key: 'Shift', code: 'ShiftLeft', windowsVirtualKeyCode: 16 };
  for (const event of [
    { type: 'rawKeyDown', ...comma },
    { type: 'char', text: '，' },
    { type: 'keyUp', ...comma },
    { type: 'rawKeyDown', ...shift },
    // After a quick Shift it comes without its key.
    { type: 'char', text: '？' },
    { type: 'keyUp', ...shift },
  ] as const)
    await cdp().send('Input.dispatchKeyEvent', event);
  // The comma's keydown is held until its char event and so comes out once, with the sign that was
  // written. The second sign finds no key waiting, lands in the field and is sent as text from
  // there.
  expect(sent).toEqual(['down , ，', 'up ,', 'down Shift', '？', 'up Shift']);
  stop();
  field.remove();
});
