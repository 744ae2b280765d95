import type { InstalledExtensionDto } from '../../../shared/api/extension_records';
import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { isText, textOrNull } from '../../../shared/api/json_value';

const firstOf = <Value>(isWanted: (value: unknown) => value is Value, ...values: unknown[]) =>
  values.find(isWanted);
const isBoolean = (value: unknown) => typeof value === 'boolean';
const isNumber = (value: unknown) => typeof value === 'number';
const isList = (value: unknown): value is unknown[] => Array.isArray(value);
/** A list counts too: the settings come from the extension and pass on as they are. */
const isObject = (value: unknown): value is JsonRecord => typeof value === 'object' && value !== null;

/** An installed extension under both spellings of its members, whichever the daemon used. */
export function toInstalledExtensionDto(item: unknown): InstalledExtensionDto {
  const extension = recordOf(item);
  const isActive = firstOf(isBoolean, extension.isActive, extension.is_active) ?? false;
  const loadedTools = firstOf(isList, extension.loaded_tools, extension.loadedTools)?.filter(isText) ?? [];
  const loadedSkills = firstOf(isList, extension.loaded_skills, extension.loadedSkills)?.filter(isText) ?? [];
  const toolsCount = firstOf(isNumber, extension.toolsCount, extension.tools_count) ?? loadedTools.length;
  return {
    id: String(extension.id ?? extension.extension_id ?? extension.extensionId ?? ''),
    name: String(extension.name ?? ''),
    version: String(extension.version ?? '0.0.0'),
    isActive,
    is_active: isActive,
    toolsCount,
    tools_count: toolsCount,
    description: textOrNull(extension.description),
    author: textOrNull(extension.author),
    path: textOrNull(extension.path) ?? textOrNull(extension.dir),
    loadedTools,
    loaded_tools: loadedTools,
    loadedSkills,
    loaded_skills: loadedSkills,
    settings: isObject(extension.settings) ? extension.settings : null,
  };
}
