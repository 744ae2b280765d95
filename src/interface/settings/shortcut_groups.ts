/*
 * Builds the list of keyboard shortcuts, grouped by the place where they work, as texts ready to
 * show. It keeps no state: wording comes from the two text sources passed in, and the names of the
 * modifier keys from the platform flag. The settings search reads the actions from the same list,
 * so a row added here can be found there as well.
 */
import type { MessageKey } from '../texts/message_keys';
import type { ShortcutsTexts } from './shortcuts_texts';

export interface Shortcut {
  /**
   * Already translated; the settings search compares its query with this text and not with the
   * keys.
   */
  action: string;
  /** Each of them does it. */
  keys: readonly string[];
}

interface ShortcutGroup {
  heading: string;
  rows: readonly Shortcut[];
}

/** The keys that work, by where they do. They are bound there: what changes there is to change here. */
export function listShortcutGroups(
  texts: ShortcutsTexts,
  t: (key: MessageKey) => string,
  isMac = false,
): ShortcutGroup[] {
  // Only the names differ by platform: undo reads 'Cmd + Z' on a Mac and 'Ctrl + Z' elsewhere.
  const [command, option] = isMac ? ['Cmd', 'Option'] : ['Ctrl', 'Alt'];
  // Each further argument is an alternative of its own, while a combination is one string:
  // `row(texts.insert, '/', '@', '#')` gives three keys, 'Shift + Enter' is one.
  const row = (action: string, ...keys: string[]): Shortcut => ({ action, keys });
  // Keys are not unique across groups: 'Esc' stands under writing and under group, and the command
  // key with W closes a window or a tab. The heading tells them apart, so a key alone does not
  // identify a row.
  return [
    {
      heading: texts.writing,
      rows: [
        row(t('settings.keyboard.sendMessage'), 'Enter'),
        row(t('settings.keyboard.newline'), 'Shift + Enter'),
        row(texts.queue, `${option} + Enter`),
        row(t('settings.keyboard.stopInference'), 'Esc'),
        row(texts.insert, '/', '@', '#'),
        row(texts.undo, `${command} + Z`),
        row(texts.redo, `${command} + Shift + Z`),
      ],
    },
    {
      heading: texts.window,
      rows: [
        row(texts.back, `${option} + ←`, `${command} + [`),
        row(texts.forward, `${option} + →`, `${command} + ]`),
        row(texts.newWindow, `${command} + N`),
        row(texts.closeWindow, `${command} + W`),
        row(texts.reload, `${command} + R`),
        row(texts.zoom, `${command} + +`, `${command} + -`, `${command} + 0`),
        row(texts.notifications, `${option} + T`),
        row(texts.quit, `${command} + Q`),
      ],
    },
    {
      heading: texts.group,
      rows: [
        row(texts.conversation, 'F1'),
        row(texts.knowledge, 'F2'),
        row(texts.files, 'F3'),
        row(texts.leave, 'Esc'),
      ],
    },
    {
      heading: texts.browser,
      rows: [
        row(texts.address, `${command} + L`, 'F6'),
        row(texts.reloadPage, `${command} + R`, 'F5'),
        row(texts.newTab, `${command} + T`),
        row(texts.closeTab, `${command} + W`),
      ],
    },
    {
      heading: texts.pictures,
      rows: [row(texts.otherPicture, '←', '→'), row(texts.zoomPicture, '+', '-'), row(texts.turn, 'R')],
    },
  ];
}
