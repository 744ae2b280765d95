import type { CapabilitySkill } from './capability_records';
import type { JsonRecord } from './json_record';

/** An extension that the daemon has installed; the older spellings of its members come along. */
export interface InstalledExtensionDto {
  id: string;
  name: string;
  version: string;
  isActive: boolean;
  is_active: boolean;
  toolsCount: number;
  tools_count: number;
  description: string | null;
  author: string | null;
  path: string | null;
  loadedTools: string[];
  loaded_tools: string[];
  loadedSkills: string[];
  loaded_skills: string[];
  settings: JsonRecord | null;
}

/** An entry of the extension catalogue, with the members of its manifest as they come. */
export interface ExtensionBundle {
  bundleId: string;
  packageName?: string;
  displayName?: string;
  displayTitle?: string;
  summary?: string;
  categoryTags?: string[];
  version?: string;
  installedVersion?: string;
  availableVersion?: string;
  updateAvailable?: boolean;
  installed?: boolean;
  status?: string;
  selected?: boolean;
  selectionError?: string;
  source?: string;
  coordinate?: string;
  remoteArchiveUrl?: string;
  archiveSize?: number;
  official?: boolean;
  description?: string | null;
  author?: string | null;
  tags?: string[];
  /** The number of entries of each kind, where the registry leaves out the lists. */
  counts?: JsonRecord;
  capabilities?: JsonRecord;
  installedAtUnixMs?: number;
  [member: string]: unknown;
}

export interface BundlePreview {
  previewId?: string;
  [member: string]: unknown;
}

export interface BundleInstallInput {
  previewId: string;
  spaceId?: string;
}

export interface ExtensionOutcome {
  success?: boolean;
  errorMessage?: string;
}

export interface SkillList {
  skills?: CapabilitySkill[];
}

export interface SkillDetail {
  id?: string;
  name?: string;
  description?: string;
  /** The whole file: front matter and text. */
  content?: string;
  [member: string]: unknown;
}
