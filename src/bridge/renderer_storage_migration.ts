/** Keys of an earlier product's interface, and their names in this one. */
const LEGACY_KEYS: ReadonlyMap<string, string> = new Map([
  ['yurn.capability_bridge.v1', 'tessarin.capability_bridge.v1'],
  ['yurn.squad.agent_configs.v1', 'tessarin.squad.agent_configs.v1'],
  ['yurn.last_used_composer_mode', 'tessarin.last_used_composer_mode'],
  ['yurn.last_used_model_choice', 'tessarin.last_used_model_choice'],
  ['yurn.last_used_model', 'tessarin.last_used_model'],
  ['yurn.workspace.state.v1', 'tessarin.workspace.state.v1'],
  ['yurn.assistant_model_choice', 'tessarin.assistant_model_choice'],
  ['yurn.assistant.custom_name', 'tessarin.assistant.custom_name'],
  ['yurn.user.preferences', 'tessarin.user.preferences'],
  ['yurn.user.nickname', 'tessarin.user.nickname'],
  ['yurn.user.avatar', 'tessarin.user.avatar'],
  ['yurn-locale', 'tessarin-locale'],
  ['yurn_locale', 'tessarin_locale'],
  ['tessyurn_vault_metadata', 'tessarin_vault_metadata'],
  ['tessyurn_providers', 'tessarin_providers'],
  ['tessyurn_space_capabilities_cache_v2', 'tessarin_space_capabilities_cache_v2'],
  ['tessyurn_vault_providers_state', 'tessarin_vault_providers_state'],
]);

/** Earlier keys that end in a session or project id. */
const LEGACY_PREFIXES = [
  'yurn.session.composer_mode.',
  'yurn.project.composer_mode.',
  'yurn.session.model_choice.',
  'yurn.project.model_choice.',
  'yurn.session.custom_title.',
];

const MIGRATION_MARKER = 'tessarin.renderer_storage_migration.v1';
const MIGRATION_VERSION = '1';

export type KeyStorage = Pick<Storage, 'length' | 'key' | 'getItem' | 'setItem' | 'removeItem'>;

interface Move {
  source: string;
  destination: string;
  value: string;
  isAlreadyThere: boolean;
}

function destinationKey(key: string): string | undefined {
  const exact = LEGACY_KEYS.get(key);
  if (exact !== undefined) return exact;
  return LEGACY_PREFIXES.some((prefix) => key.startsWith(prefix)) ? `tessarin.${key.slice(5)}` : undefined;
}

function planMoves(storage: KeyStorage): Move[] {
  const moves: Move[] = [];
  const count = storage.length;
  for (let position = 0; position < count; position += 1) {
    const source = storage.key(position);
    // Another page may be moving the same keys now.
    if (source === null) throw new Error('tessarin renderer storage changed during migration preflight.');
    const destination = destinationKey(source);
    if (destination === undefined) continue;
    const value = storage.getItem(source);
    if (value === null) throw new Error('tessarin renderer storage changed during migration preflight.');
    const present = storage.getItem(destination);
    // The user has chosen anew since, and an old choice is no reason to leave him without a window.
    if (present !== null && present !== value)
      console.warn(`tessarin renderer storage migration: "${destination}" stays and replaces "${source}".`);
    moves.push({ source, destination, value, isAlreadyThere: present !== null });
  }
  return moves;
}

/** Runs a step for every move, whatever fails; answers whether all went well. */
function tryAll(moves: Move[], step: (move: Move) => void): boolean {
  let isGood = true;
  for (const move of moves) {
    try {
      step(move);
    } catch {
      isGood = false;
    }
  }
  return isGood;
}

/** Moves the keys of an earlier product to their new names, once: all of them or none. */
export function migrateTessarinRendererStorage(storage: KeyStorage): void {
  // Any other marker tells nothing, and moving once more replaces no newer value.
  if (storage.getItem(MIGRATION_MARKER) === MIGRATION_VERSION) return;
  const moves = planMoves(storage);
  const created: Move[] = [];
  const removed: Move[] = [];
  try {
    for (const move of moves) {
      if (move.isAlreadyThere) continue;
      storage.setItem(move.destination, move.value);
      created.push(move);
    }
    for (const move of moves) {
      storage.removeItem(move.source);
      removed.push(move);
    }
    storage.setItem(MIGRATION_MARKER, MIGRATION_VERSION);
  } catch {
    // A new key is only given up once its source is back: it may be the last copy.
    const isUndone =
      tryAll(removed, (move) => storage.setItem(move.source, move.value)) &&
      tryAll(created, (move) => storage.removeItem(move.destination));
    throw new Error(
      isUndone
        ? 'tessarin renderer storage migration failed; original keys restored, startup aborted.'
        : 'tessarin renderer storage migration failed; rollback incomplete, retained copies require recovery before startup.',
    );
  }
}
