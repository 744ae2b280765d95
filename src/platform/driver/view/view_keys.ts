import type { Protocol } from 'puppeteer-core';
import { shortcutKeyOf } from '../../../shared/shortcut_key';

type KeyEvent = Protocol.Input.DispatchKeyEventRequest;

export interface PressedKey {
  /** As in a keyboard event. */
  key: string;
  code: string;
  keyCode: number;
  /** What it writes, if that isn't its own sign. */
  text?: string;
}

const MODIFIER = { alt: 1, control: 2, meta: 4, shift: 8 };

/** By their names, with the code of the key and its number. */
const NAMED_KEYS: Record<string, [code: string, keyCode: number]> = {
  Backspace: ['Backspace', 8],
  Tab: ['Tab', 9],
  Enter: ['Enter', 13],
  Shift: ['ShiftLeft', 16],
  Control: ['ControlLeft', 17],
  Alt: ['AltLeft', 18],
  Pause: ['Pause', 19],
  CapsLock: ['CapsLock', 20],
  Escape: ['Escape', 27],
  ' ': ['Space', 32],
  PageUp: ['PageUp', 33],
  PageDown: ['PageDown', 34],
  End: ['End', 35],
  Home: ['Home', 36],
  ArrowLeft: ['ArrowLeft', 37],
  ArrowUp: ['ArrowUp', 38],
  ArrowRight: ['ArrowRight', 39],
  ArrowDown: ['ArrowDown', 40],
  Insert: ['Insert', 45],
  Delete: ['Delete', 46],
  Meta: ['MetaLeft', 91],
  ContextMenu: ['ContextMenu', 93],
  ';': ['Semicolon', 186],
  '=': ['Equal', 187],
  ',': ['Comma', 188],
  '-': ['Minus', 189],
  '.': ['Period', 190],
  '/': ['Slash', 191],
  '`': ['Backquote', 192],
  '[': ['BracketLeft', 219],
  '\\': ['Backslash', 220],
  ']': ['BracketRight', 221],
  "'": ['Quote', 222],
};

/** Names under which callers know some of them too. */
const OTHER_NAMES: Record<string, string> = {
  space: ' ',
  spacebar: ' ',
  return: 'Enter',
  esc: 'Escape',
  del: 'Delete',
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  ctrl: 'Control',
  command: 'Meta',
  cmd: 'Meta',
  option: 'Alt',
};

/** Editing commands that the browser runs for a letter with Control or Meta. */
const LETTER_COMMANDS: Record<string, string> = { c: 'copy', x: 'cut', v: 'paste', a: 'selectAll' };

/** On macOS the system turns keys into editing commands, and here no system sees them. */
const MAC_COMMANDS: Record<string, string> = {
  Backspace: 'deleteBackward',
  Delete: 'deleteForward',
  Enter: 'insertNewline',
  Tab: 'insertTab',
  'Shift+Tab': 'insertBacktab',
  Home: 'scrollToBeginningOfDocument',
  End: 'scrollToEndOfDocument',
  ArrowUp: 'moveUp',
  ArrowDown: 'moveDown',
  ArrowLeft: 'moveLeft',
  ArrowRight: 'moveRight',
  'Shift+ArrowUp': 'moveUpAndModifySelection',
  'Shift+ArrowDown': 'moveDownAndModifySelection',
  'Shift+ArrowLeft': 'moveLeftAndModifySelection',
  'Shift+ArrowRight': 'moveRightAndModifySelection',
  'Alt+Backspace': 'deleteWordBackward',
  'Alt+Delete': 'deleteWordForward',
  'Alt+ArrowLeft': 'moveWordLeft',
  'Alt+ArrowRight': 'moveWordRight',
  'Alt+Shift+ArrowLeft': 'moveWordLeftAndModifySelection',
  'Alt+Shift+ArrowRight': 'moveWordRightAndModifySelection',
  'Meta+Backspace': 'deleteToBeginningOfLine',
  'Meta+ArrowUp': 'moveToBeginningOfDocument',
  'Meta+ArrowDown': 'moveToEndOfDocument',
  'Meta+ArrowLeft': 'moveToLeftEndOfLine',
  'Meta+ArrowRight': 'moveToRightEndOfLine',
  'Meta+Shift+ArrowUp': 'moveToBeginningOfDocumentAndModifySelection',
  'Meta+Shift+ArrowDown': 'moveToEndOfDocumentAndModifySelection',
  'Meta+Shift+ArrowLeft': 'moveToLeftEndOfLineAndModifySelection',
  'Meta+Shift+ArrowRight': 'moveToRightEndOfLineAndModifySelection',
  'Meta+z': 'undo',
  'Meta+Shift+z': 'redo',
};

const KEYS_BY_NAME = new Map<string, PressedKey>(
  Object.entries(NAMED_KEYS).map(([key, [code, keyCode]]) => [key.toLowerCase(), { key, code, keyCode }]),
);

/** The key with this name, as the system would tell of a press. */
export function describeKey(name: string): PressedKey {
  const lowerCase = name.toLowerCase();
  const known = KEYS_BY_NAME.get((OTHER_NAMES[lowerCase] ?? name).toLowerCase());
  if (known) return known;
  const upperCase = name.toUpperCase();
  const functionKey = /^F(\d\d?)$/.exec(upperCase);
  if (functionKey) return { key: upperCase, code: upperCase, keyCode: 111 + Number(functionKey[1]) };
  if (/^[A-Z]$/.test(upperCase))
    return { key: name, code: `Key${upperCase}`, keyCode: upperCase.charCodeAt(0) };
  if (/^\d$/.test(name)) return { key: name, code: `Digit${name}`, keyCode: name.charCodeAt(0) };
  return { key: name, code: '', keyCode: 0 };
}

/** The editing command that a key stands for; every other one is the page's own affair. */
export function findEditCommand(
  pressed: PressedKey,
  modifiers: number,
  platform: NodeJS.Platform,
): string | undefined {
  const letter = shortcutKeyOf(pressed);
  if (modifiers === MODIFIER.control || modifiers === MODIFIER.meta) {
    const command = LETTER_COMMANDS[letter];
    if (command) return command;
  }
  if (platform !== 'darwin') return undefined;
  const names = [
    modifiers & MODIFIER.control && 'Control',
    modifiers & MODIFIER.alt && 'Alt',
    modifiers & MODIFIER.meta && 'Meta',
    modifiers & MODIFIER.shift && 'Shift',
    letter,
  ];
  return MAC_COMMANDS[names.filter(Boolean).join('+')];
}

function textOf({ key, text = key }: PressedKey, modifiers: number): string | undefined {
  if (modifiers & (MODIFIER.control | MODIFIER.meta)) return undefined;
  if (key === 'Enter') return '\r';
  return [...key].length === 1 ? text : undefined;
}

export function toKeyEvent(
  action: 'down' | 'up',
  pressed: PressedKey,
  modifiers: number,
  command: string | undefined,
): KeyEvent {
  const text = action === 'down' ? textOf(pressed, modifiers) : undefined;
  return {
    type: action === 'up' ? 'keyUp' : text === undefined ? 'rawKeyDown' : 'keyDown',
    modifiers,
    key: pressed.key,
    code: pressed.code,
    windowsVirtualKeyCode: pressed.keyCode,
    ...(text !== undefined && { text, unmodifiedText: text }),
    ...(action === 'down' && command && { commands: [command] }),
  };
}

type WritingStep = { text: string } | { key: string; modifiers: number };

/**
 * How a user writes a text into an editor. Enter alone may send it, and the start of a new line is selected with what
 * the editor has put there by itself.
 */
export function listWritingSteps(
  text: string,
  { isInPlace, isPart }: { isInPlace: boolean; isPart: boolean },
  platform: NodeJS.Platform,
): WritingStep[] {
  const { control, meta, shift } = MODIFIER;
  const isMac = platform === 'darwin';
  const toStart = isMac ? { key: 'ArrowLeft', modifiers: meta + shift } : { key: 'Home', modifiers: shift };
  const toEnd = isMac ? { key: 'ArrowDown', modifiers: meta } : { key: 'End', modifiers: control };
  const selectAll = { key: 'a', modifiers: isMac ? meta : control };
  const newLine = [{ key: 'Enter', modifiers: shift }, toStart];
  // Code editors close each bracket by themselves, and what they have added stands behind the text.
  const dropRest = [
    { ...toEnd, modifiers: toEnd.modifiers + shift },
    { key: 'Delete', modifiers: 0 },
  ];
  return [
    ...(isInPlace ? [selectAll, { key: 'Backspace', modifiers: 0 }] : [toEnd]),
    ...text
      .split(/\r\n?|\n/)
      .flatMap((line, place) => [...(place > 0 ? newLine : []), ...(line ? [{ text: line }] : [])]),
    ...(isInPlace && !isPart ? dropRest : []),
  ];
}
