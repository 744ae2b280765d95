/*
 * Tests the draft editor through its public methods, with a fake field in place of the page's. The
 * fake field's caret is a plain variable that the tests set by hand, and typing goes in as one
 * input per character. Drafts are compared as short texts such as "ab[i]cd", where an attachment
 * takes up one place, just as in the editor's offsets. Each test gets a new editor that shows the
 * conversation "here", and the clock stands still unless a test moves it, so pauses between edits
 * are exact.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createDraftEditor } from './draft_editor';
import { type Draft, type DraftPart, textParts } from './draft_parts';

const image = (attachmentId: string): DraftPart => ({
  type: 'image',
  attachmentId,
  name: 'a.png',
  mimeType: 'image/png',
});
/**
 * Gets each reported draft as a text, so that its calls can be compared directly.
 */
const edited = vi.fn();

/** The draft as a text, each attachment as its id in brackets. */
const show = (parts: Draft) =>
  parts.map((part) => (part.type === 'text' ? part.text : `[${part.attachmentId}]`)).join('');

let editor: ReturnType<typeof createDraftEditor>;
/**
 * The fake field reads this anew at each call, so setting it moves the caret. The editor never
 * sets it.
 */
let caret: number;

beforeEach(() => {
  vi.useFakeTimers();
  edited.mockReset();
  editor = createDraftEditor((parts) => edited(show(parts)));
  // Gives the conversation its name. The draft stays empty, so this leaves no undo step.
  editor.adopt([], 'here');
  caret = 0;
  editor.attachField({ caret: () => caret, focus() {} });
});

const current = () => show(editor.draft.get());
/**
 * Suits only drafts without attachments: the new parts are built from the text alone, so an
 * attachment would count as removed.
 */
function type(text: string): void {
  for (const character of text) {
    const before = editor.draft.get();
    const whole = before.map((part) => (part.type === 'text' ? part.text : '')).join('');
    editor.input(before, textParts(whole.slice(0, caret) + character + whole.slice(caret)), 'typing');
    caret += 1;
  }
}

describe('an upload that takes long', () => {
  it('lands where the caret was, and leaves the caret to who types on', () => {
    type('ab');
    const point = editor.insertionPoint();
    expect([point.partIndex, point.textOffset]).toEqual([0, 2]);
    type('cd');
    // Typing at the point left it at 2, before "cd". The "X" at the start now pushes it to 3, and
    // the image that comes in there moves the caret from 5 to 6.
    caret = 0;
    type('X');
    caret = 5;
    point.insert([image('i')]);
    expect(current()).toBe('Xab[i]cd');
    expect(editor.takeWantedCaret()).toEqual({ place: 6, takesFocus: true });
  });

  it('stands before what was pasted after it, whichever comes first', () => {
    type('ab');
    caret = 1;
    // All three points stand at place 1, so only their order can tell them apart. The second image
    // pushes the third point to 2 and leaves the first at 1.
    const [first, second, third] = [1, 2, 3].map(() => editor.insertionPoint());
    second?.insert([image('2')]);
    third?.insert([image('3')]);
    first?.insert([image('1')]);
    expect(current()).toBe('a[1][2][3]b');
  });

  it('waits for its conversation when another one is shown', () => {
    type('abcd');
    caret = 2;
    const points = [editor.insertionPoint(), editor.insertionPoint()];
    editor.adopt(textParts('other'), 'there');
    // Neither goes into "other": both wait with their marks. On the return the first lands at 2
    // and pushes the second mark to 3.
    for (const [index, point] of points.entries()) point.insert([image(`${index}`)]);
    expect(current()).toBe('other');
    editor.adopt(textParts('abcd'), 'here');
    expect(current()).toBe('ab[0][1]cd');
  });

  it('takes the session that the upload itself has made for the same conversation', () => {
    const point = editor.insertionPoint();
    // The last argument renames the conversation on the waiting point too. Without it the image
    // would wait for "here".
    editor.adopt([], 'here, with a session', true);
    point.insert([image('i')]);
    expect(current()).toBe('[i]');
  });
});

it('keeps the field as it is while a composition runs, and loses nothing of either side', () => {
  type('ab');
  editor.startComposition();
  const shown = editor.draft.get();
  editor.adopt([...textParts('ab'), image('quoted'), ...textParts('@q ')], 'here');
  expect(editor.isRich.get()).toBe(false);
  // The field still reports against the draft from before the quote, so the editor has to carry
  // the change over to the newer one. The switch to the rich field waits for the end of the
  // composition.
  editor.input(shown, textParts('你ab'), 'other');
  editor.endComposition();
  expect([current(), editor.isRich.get()]).toEqual(['你ab[quoted]@q ', true]);
});

describe('undo', () => {
  it('goes back by runs of typing and brings removed attachments back', () => {
    type('one');
    // Longer than the pause of 1000 ms that ends a run of typing, so "one" and " two" become two
    // steps.
    vi.advanceTimersByTime(2000);
    type(' two');
    editor.insertionPoint().insert([image('i')]);
    const [, attachment] = editor.draft.get();
    if (attachment) editor.removeAttachment(attachment);
    const steps = [current()];
    // Four steps exist; the fifth undo finds none and changes nothing.
    for (let step = 0; step < 5; step += 1) {
      editor.undo();
      steps.push(current());
    }
    expect(steps).toEqual(['one two', 'one two[i]', 'one two', 'one', '', '']);
    editor.redo();
    editor.redo();
    expect(current()).toBe('one two');
  });

  it('takes back in one step what was dragged to another place', () => {
    editor.adopt([...textParts('a'), image('i'), ...textParts('bcd')], 'here');
    // Place 4 counts in the draft before the move. Without the two places taken out it is 2,
    // between "c" and "d".
    editor.moveRange(0, 2, 4);
    const moved = current();
    editor.undo();
    expect([moved, current()]).toEqual(['bca[i]d', 'a[i]bcd']);
    editor.moveRange(1, 3, 0);
    expect(current()).toBe('[i]bacd');
    editor.adopt(textParts('one two'), 'there');
    // A drag within the field arrives as a removal and an insertion; edits of this kind in quick
    // succession form one step.
    editor.input(textParts('one two'), textParts(' two'), 'dragging');
    editor.input(textParts(' two'), textParts(' twoone'), 'dragging');
    editor.undo();
    expect(current()).toBe('one two');
  });

  it('brings back neither a sent draft nor one of another conversation', () => {
    type('sent');
    // An empty draft counts as sent and clears the history, as does the change of conversation
    // below.
    editor.adopt([], 'here');
    editor.undo();
    type('here');
    editor.adopt(textParts('there'), 'there');
    editor.undo();
    expect(current()).toBe('there');
  });
});

it('tells its screen of edits, and not of the drafts that come from there', () => {
  editor.adopt([image('i'), ...textParts('ab'), image('i'), image('k')], 'here');
  expect(edited.mock.calls).toEqual([]);
  // Takes out "b" and both attachments after it, and is reported as one edit.
  editor.replaceRange(2, 5, '', 'deleting');
  expect(edited.mock.calls).toEqual([['[i]a']]);
});
