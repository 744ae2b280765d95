import { atom, readonlyType } from 'nanostores';
import { limitText } from '../../shared/limited_text';
import { guardListener } from './guarded_listener';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'tessarin.assistant.custom_name';
export const MAX_NAME_LENGTH = 20;

/** The user's own name for the built-in assistant; the empty text while there is none. */
export function createAssistantNameStore(storage: PageStorage, events: EventTarget) {
  const readStored = () => limitText((storage.read(STORAGE_KEY) ?? '').trim(), MAX_NAME_LENGTH);
  const name = atom(readStored());
  onStoredElsewhere(events, STORAGE_KEY, () => name.set(readStored()));

  return {
    /** For components. */
    name: readonlyType(name),

    getCustomName: () => name.get(),
    getEffectiveName: (fallback: string) => name.get() || fallback,

    setCustomName(text: string): string {
      const custom = limitText(text.trim(), MAX_NAME_LENGTH);
      if (custom === '') storage.remove(STORAGE_KEY);
      else storage.write(STORAGE_KEY, custom);
      name.set(custom);
      return custom;
    },

    /** Calls the listener at once and at each change. */
    subscribe(listener: (name: string) => void): () => void {
      const guarded = guardListener(listener);
      return name.subscribe((value) => guarded(value));
    },

    notify: () => name.notify(),
  };
}

export type AssistantNameStore = ReturnType<typeof createAssistantNameStore>;

export const assistantNameStore = createAssistantNameStore(pageStorage, pageEvents);
if (typeof window !== 'undefined') Object.assign(window, { __assistantNameStore: assistantNameStore });
