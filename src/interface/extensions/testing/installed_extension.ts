/*
 * Builds a fixture for one installed extension, writing the active flag, tool counts and loaded
 * lists under both camelCase and snake_case keys.
 */
import type { InstalledExtensionDto } from '../../../shared/api/extension_records';

export const installedExtension = (id: string, version: string, isActive = true): InstalledExtensionDto => ({
  ...{ id, name: '', version, isActive, is_active: isActive, toolsCount: 0, tools_count: 0 },
  ...{ description: null, author: 'Someone', path: null, settings: null },
  ...{ loadedTools: [], loaded_tools: [], loadedSkills: [], loaded_skills: [] },
});
