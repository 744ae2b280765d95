import type { BrowserViewDisplay, BrowserViewInput } from '../../../shared/api/browser_view';
import { recordOf } from '../../../shared/api/json_record';
import { booleanOrNull, finiteOrNull, textOrNull } from '../../../shared/api/json_value';

/** Reads members of one record; one of another type than expected makes the whole unusable. */
function createReader(input: unknown) {
  const record = recordOf(input);
  let isSound = true;
  function take<Value>(value: Value | null, absent: Value): Value {
    isSound &&= value !== null;
    return value ?? absent;
  }
  return {
    kind: record.kind,
    action: record.action,
    number: (name: string) => take(finiteOrNull(record[name]), 0),
    text: (name: string) => take(textOrNull(record[name]), ''),
    optionalText: (name: string) =>
      record[name] === undefined ? undefined : take(textOrNull(record[name]), ''),
    flag: (name: string) => take(booleanOrNull(record[name]), false),
    finish: <Value>(value: Value): Value | undefined => (isSound ? value : undefined),
  };
}

export function readBrowserViewDisplay(input: unknown): BrowserViewDisplay | undefined {
  const { number, finish } = createReader(input);
  const display = { width: number('width'), height: number('height'), pixelRatio: number('pixelRatio') };
  return Object.values(display).every((value) => value > 0) ? finish(display) : undefined;
}

/** Nothing for what no user could have done. */
export function readBrowserViewInput(input: unknown): BrowserViewInput | undefined {
  const { kind, action, number, text, optionalText, flag, finish } = createReader(input);
  switch (kind) {
    case 'pointer':
      if (action !== 'move' && action !== 'down' && action !== 'up') return undefined;
      return finish({
        kind,
        action,
        x: number('x'),
        y: number('y'),
        button: number('button'),
        buttons: number('buttons'),
        clickCount: number('clickCount'),
        modifiers: number('modifiers'),
      });
    case 'key':
      if (action !== 'down' && action !== 'up') return undefined;
      return finish({
        kind,
        action,
        key: text('key'),
        code: text('code'),
        keyCode: number('keyCode'),
        text: optionalText('text'),
        location: number('location'),
        isRepeat: flag('isRepeat'),
        modifiers: number('modifiers'),
      });
    case 'wheel':
      return finish({
        kind,
        x: number('x'),
        y: number('y'),
        deltaX: number('deltaX'),
        deltaY: number('deltaY'),
        modifiers: number('modifiers'),
      });
    case 'composition':
      return finish({ kind, text: text('text'), start: number('start'), end: number('end') });
    case 'text':
      return finish({ kind, text: text('text') });
    case 'picked':
      return finish({ kind, id: number('id'), value: text('value') });
    case 'answered':
      return finish({ kind, id: number('id'), isAccepted: flag('isAccepted'), text: text('text') });
    case 'drawn':
      return { kind };
    default:
      return undefined;
  }
}
