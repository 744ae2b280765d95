import { SETTINGS_SECTIONS, type SettingsSectionId } from './settings_sections';

/** Who asks for a section: the page's caller, the address, or another screen while the page is open. */
type TabRequestSource = 'caller' | 'address' | 'event';

export interface TabRequestOutcome {
  /** The section to show; without one the shown section stays. */
  sectionId?: SettingsSectionId;
  /** The tab of the capabilities page that has taken the place of a section. */
  capabilitiesTab?: string;
}

const FIRST_SECTION: SettingsSectionId = 'profile';
/** Tabs of the capabilities page now. */
const MOVED_SECTIONS: readonly string[] = ['providers', 'models', 'tools'];
/** These are nowhere any more. */
const GONE_SECTIONS: readonly string[] = ['usage', 'memory', 'channels', 'mobile'];

export function resolveTabRequest(requestedId: string, source: TabRequestSource): TabRequestOutcome {
  if (requestedId === '') return {};
  if (MOVED_SECTIONS.includes(requestedId)) {
    if (source === 'address' && requestedId !== 'tools') return { sectionId: FIRST_SECTION };
    return { capabilitiesTab: requestedId, ...(source === 'caller' && { sectionId: FIRST_SECTION }) };
  }
  const section = SETTINGS_SECTIONS.find(({ id }) => id === requestedId);
  if (section) return { sectionId: section.id };
  return source === 'event' && !GONE_SECTIONS.includes(requestedId) ? {} : { sectionId: FIRST_SECTION };
}
