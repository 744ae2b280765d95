/*
 * Holds whether the inspector is open and what it shows, and ties the loading and reset of the
 * turn context to opening and closing.
 */
import { atom, readonlyType } from 'nanostores';
import { loadTurnContext, resetTurnContext } from './turn_context_store';

interface DebugInspectorState {
  open: boolean;
  target: string | null;
  label: string | null;
}

/**
 * One shared object, so closing what is already closed notifies nobody.
 */
const CLOSED: DebugInspectorState = { open: false, target: null, label: null };
const current = atom(CLOSED);
export const debugInspectorState = readonlyType(current);

export function openDebugInspector({ target, label }: { target: string; label: string | null }): void {
  current.set({ open: true, target, label: label ?? target });
  if (target === 'turn-context') loadTurnContext();
}

export function closeDebugInspector(): void {
  current.set(CLOSED);
  resetTurnContext();
}

const expandedKeys = atom<ReadonlySet<string>>(new Set());
/** The keys of the long texts that are shown whole; they outlast the panel. */
export const expandedTexts = readonlyType(expandedKeys);

export function toggleExpandedText(key: string): void {
  const keys = new Set(expandedKeys.get());
  // `delete` returns false for a missing key, which is then added. The copy is needed, as the atom
  // notifies only for a new set.
  if (!keys.delete(key)) keys.add(key);
  expandedKeys.set(keys);
}
