import type { CategorySettings } from './category_settings';
import type { ContextStrategy } from './context_strategy';
import { everyMember } from './every_member';
import type { JsonRecord } from './json_record';

export interface ToolPolicy {
  /** Tools run without asking for approval. */
  yoloModeEnabled: boolean;
  disabledTools: string[];
  webSearchBackendPriority: string[];
}

export interface Expert {
  name: string;
  duty: string;
}

/** The members that a window can save; a save sends only those that change. */
export interface SpaceSettings {
  categories?: Record<string, CategorySettings>;
  capabilityGroups?: unknown;
  capabilitySlots?: unknown;
  memoryStrategy?: JsonRecord | null;
  /** As stored: possibly partial or from an earlier version. */
  contextStrategy?: Partial<ContextStrategy> | null;
  toolPolicy?: ToolPolicy | null;
  experts?: Record<string, Expert>;
  /** Space id, then bundle id, to the version that the space uses. */
  extensionVersions?: Record<string, Record<string, string>>;
}

export const SPACE_SETTINGS_MEMBERS = everyMember<SpaceSettings>()([
  'categories',
  'capabilityGroups',
  'capabilitySlots',
  'memoryStrategy',
  'contextStrategy',
  'toolPolicy',
  'experts',
  'extensionVersions',
]);
