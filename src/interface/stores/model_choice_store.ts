import { type JsonRecord, parseRecord } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { type PageStorage, pageStorage } from './page_storage';
import type { StoredKey } from './stored_values';

/** Which model a conversation uses: the space's default, a group of models or one model of a provider. */
export type ModelChoice =
  | { kind: 'inherit' }
  | { kind: 'group'; groupId: string; groupName?: string }
  | { kind: 'pair'; providerName: string; modelId: string };

/** A choice to save; `reset` forgets the stored one. */
export type ModelChoiceCommand = ModelChoice | { kind: 'reset' };

interface ModelChoiceScope {
  sessionId?: string | null;
  projectId?: string | null;
}

const LAST_USED_KEY = 'tessarin.last_used_model_choice';

export function parseModelChoice(text: string): ModelChoice | null {
  const { kind, groupId, groupName, providerName, modelId }: JsonRecord = parseRecord(text) ?? {};
  if (kind === 'inherit') return { kind };
  if (kind === 'group' && isNonBlankText(groupId)) {
    return { kind, groupId, ...(typeof groupName === 'string' && { groupName }) };
  }
  if (kind === 'pair' && isNonBlankText(providerName) && isNonBlankText(modelId)) {
    return { kind, providerName, modelId };
  }
  return null;
}

export function createModelChoiceStore(storage: PageStorage) {
  const read = (key: StoredKey) => parseModelChoice(storage.read(key) ?? '');

  function write(key: StoredKey, choice: ModelChoiceCommand): void {
    if (choice.kind === 'reset') storage.remove(key);
    else storage.write(key, JSON.stringify(choice));
  }

  /** The operations on the choices of one kind of owner; without an id they do nothing. */
  const choicesOf = (keyOf: (id: string) => StoredKey) => ({
    get: (id?: string | null) => (id ? read(keyOf(id)) : null),
    set(id: string | null | undefined, choice: ModelChoiceCommand): void {
      if (id) write(keyOf(id), choice);
    },
    clear(id?: string | null): void {
      if (id) storage.remove(keyOf(id));
    },
  });
  const sessions = choicesOf((id) => `tessarin.session.model_choice.${id}`);
  const projects = choicesOf((id) => `tessarin.project.model_choice.${id}`);
  const getGlobalModelChoice = () => read(LAST_USED_KEY);

  return {
    getSessionModelChoice: sessions.get,
    setSessionModelChoice: sessions.set,
    clearSessionModelChoice: sessions.clear,
    getProjectModelChoice: projects.get,
    setProjectModelChoice: projects.set,
    clearProjectModelChoice: projects.clear,
    getGlobalModelChoice,
    setGlobalModelChoice: (choice: ModelChoiceCommand) => write(LAST_USED_KEY, choice),
    clearGlobalModelChoice: () => storage.remove(LAST_USED_KEY),

    /** Saves the choice for the session and the project, and as the one that new conversations start with. */
    saveModelChoice({
      sessionId,
      projectId,
      choice,
    }: ModelChoiceScope & { choice: ModelChoiceCommand }): void {
      sessions.set(sessionId, choice);
      projects.set(projectId, choice);
      write(LAST_USED_KEY, choice);
    },

    resolveModelChoice: ({ sessionId, projectId }: ModelChoiceScope): ModelChoice =>
      sessions.get(sessionId) ?? projects.get(projectId) ?? getGlobalModelChoice() ?? { kind: 'inherit' },
  };
}

export const modelChoiceStore = createModelChoiceStore(pageStorage);
