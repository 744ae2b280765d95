import { atom } from 'nanostores';

export type GroupSettingsSection = 'basic' | 'members';

/** The section with which a group's settings open next. */
export const nextSettingsSection = atom<GroupSettingsSection>('basic');
