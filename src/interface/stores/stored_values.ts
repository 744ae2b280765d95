/** Values that belong to sessions: the clean-up removes them with these, and the oldest where there are too many. */
export interface SessionEntries {
  /** The session of an entry, for one record that holds them all; without this, the record is only kept short. */
  sessionOf?(key: string, value: string): string;
  /** The agent of such an entry. */
  agentOf?(key: string): string;
  /** Whether the values are JSON, for those under keys of their own that end in the session's id. */
  isJson?: boolean;
}

/**
 * How long a value lives: until the user changes it, until they clear the cache and all drafts, as long as its window,
 * or as long as the sessions that it belongs to, unless the cache is cleared before.
 */
type Lifetime = 'lasting' | 'cache' | 'window' | SessionEntries;

const firstPart = (key: string) => key.split(':')[0] ?? '';

/** Everything that the page stores. A name that ends in a dot or a colon stands for all keys that begin with it. */
const STORED_VALUES = {
  'kyt.theme': 'lasting',
  'tessarin-locale': 'lasting',
  'tessarin.user.preferences': 'lasting',
  'tessarin.user.preferences.unsent': 'lasting',
  'tessarin.assistant.custom_name': 'lasting',
  'tessarin.workspace.state.v1': 'lasting',
  'tessarin.last_used_model_choice': 'lasting',
  'tessarin.project.model_choice.': 'lasting',
  'tessarin.assistant_model_choice': 'lasting',
  'tessarin.space.agent-groups.v1:': 'lasting',
  'tessarin.space.agent-ungrouped-order.v1:': 'lasting',
  'tessarin.work.team_board_layout.v1:': 'lasting',
  /** Without it, all that was ever answered would be new again. */
  'tessarin:project-unread-seen:v1': 'lasting',
  /** Without it, the journal would bring back all that was cleared. */
  'tessarin.storage.journal': 'lasting',

  'tessarin:composer_drafts:v1:': 'cache',
  /** All drafts in one record, as earlier versions have kept them. */
  'tessarin:composer_drafts:v1': 'cache',
  'tessarin.sent.': 'cache',
  'tessarin.user.nickname': 'cache',
  'tessarin.user.avatar': 'cache',
  'tessarin.capability_bridge.v1': 'cache',
  'tessarin.space_settings_saved': 'cache',
  'tessarin.work.sessionResume.v1': 'cache',
  'tessarin.agents.lastResume.v1': 'cache',
  'tessarin.files.treeMode.': 'cache',
  'tessarin.files.scope.': 'cache',
  'tessarin.panel.width.': 'cache',
  'tessarin.panel.collapsed.': 'cache',
  'tessarin.extension.wishes.': 'cache',
  'tessarin.seenVersion': 'cache',
  'tessarin.seenFailedVersion': 'cache',
  'kyt.debug': 'cache',

  'tessarin.reloaded-for.': 'window',

  /** Long texts, such as documents, that their forms haven't saved yet. */
  'tessarin.unsaved.': {},
  'tessarin.session.model_choice.': { isJson: true },
  'tessarin.session.pending_steers.': { isJson: true },
  /** Nothing writes these two. The one-time move of storage keys may have left them behind. */
  'tessarin.session.composer_mode.': {},
  'tessarin.session.custom_title.': {},
  'tessarin.work.conversation.v1': { sessionOf: (_key, value) => value },
  'tessarin.agent.userSession.v1': { sessionOf: (_key, value) => value, agentOf: firstPart },
  /** Agent, lane and session. */
  'tessarin:agent-unread-seen-id:v1': {
    sessionOf: (key) => key.split(':').slice(2).join(':'),
    agentOf: firstPart,
  },
} satisfies Record<string, Lifetime>;

type KeyOf<Name> = Name extends `${string}.` | `${string}:` ? `${Name}${string}` : Name;
export type StoredKey = KeyOf<keyof typeof STORED_VALUES>;

export const isPrefix = (name: string): boolean => /[.:]$/.test(name);

export const lifetimes = (): [name: string, lifetime: Lifetime][] => Object.entries(STORED_VALUES);

/** Whether the key stays when the user clears the cache and all drafts. */
export const isLasting = (key: string): boolean =>
  lifetimes().some(
    ([name, lifetime]) => lifetime === 'lasting' && (isPrefix(name) ? key.startsWith(name) : key === name),
  );
