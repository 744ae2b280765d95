/**
 * The names and the picture that the user has chosen, which the host keeps for every window; other writers' members
 * stay in the same record.
 */
export interface UserPreferences {
  nickname?: string;
  avatar?: string;
  assistantName?: string;
  [member: string]: unknown;
}
