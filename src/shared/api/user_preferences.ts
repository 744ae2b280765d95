/** What the host keeps of the user for every window; other writers' members stay in the same record. */
export interface UserPreferences {
  nickname?: string;
  avatar?: string;
  assistantName?: string;
  [member: string]: unknown;
}
