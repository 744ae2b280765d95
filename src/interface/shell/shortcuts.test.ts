/*
 * Checks `findShortcut` as a table in which each row changes a few members of a plain Escape on
 * the assistant screen and names the action that should come of it, or null.
 */
import { expect, it } from 'vitest';
import { findShortcut, type ShortcutContext, type ShortcutKey } from './shortcuts';

/**
 * Unchanged, this key and the context below give 'stop-turn', so an Escape row that expects null
 * shows that its own change holds the key back.
 */
const plain: ShortcutKey = {
  key: 'Escape',
  altKey: false,
  ctrlKey: false,
  metaKey: false,
  defaultPrevented: false,
  isEditing: false,
};
const assistant: ShortcutContext = { routeId: 'assistant', isDialogOpen: false, isLayerOpen: false };

// An open menu holds back Escape but not Ctrl+], while a dialog stops Alt+Right as well.
it.each<[string, Partial<ShortcutKey>, Partial<ShortcutContext>, ReturnType<typeof findShortcut>]>([
  ['Escape', {}, {}, 'stop-turn'],
  ['Escape that someone has used', { defaultPrevented: true }, {}, null],
  ['Escape in a text', { isEditing: true }, {}, null],
  ['Escape over a dialog', {}, { isDialogOpen: true }, null],
  ['Escape over a menu', {}, { isLayerOpen: true }, null],
  ['Escape on the work screen', {}, { routeId: 'work' }, null],
  ['Escape on the browser screen', {}, { routeId: 'browser' }, null],
  ['Escape in the settings', {}, { routeId: 'settings' }, null],
  ['Cmd+[', { key: '[', metaKey: true }, { routeId: 'work' }, 'back'],
  ['Ctrl+] over a menu', { key: ']', ctrlKey: true }, { isLayerOpen: true }, 'forward'],
  ['Alt+Left', { key: 'ArrowLeft', altKey: true }, {}, 'back'],
  ['Alt+Right over a dialog', { key: 'ArrowRight', altKey: true }, { isDialogOpen: true }, null],
  ['Alt+Left in a text', { key: 'ArrowLeft', altKey: true, isEditing: true }, {}, null],
  ['[', { key: '[' }, {}, null],
])('%s', (_, key, context, action) => {
  expect(findShortcut({ ...plain, ...key }, { ...assistant, ...context })).toBe(action);
});
