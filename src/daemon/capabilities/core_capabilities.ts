/*
 * Builds the catalog entries of the core skills and tools once, as the module loads: skills from
 * the script table, tools from a table of descriptions. Both kinds carry the core extension's id
 * as a prefix.
 */
import type { CapabilitySkill, CapabilityTool } from '../../shared/api/capability_records';
import { scripts } from '../scripts/script_table';

export const CORE_EXTENSION_ID = '@tessarin.core';

const version = '0.1.0';

/** The scripts are what this daemon can do, so they stand in the catalog as its skills. */
export const coreSkills: readonly CapabilitySkill[] = scripts.map(({ word, shows }) => ({
  id: `${CORE_EXTENSION_ID}:${word.en}`,
  name: word.en,
  description: shows.zh,
  promptTemplate: word.en,
  tags: [word.zh],
  version,
  enabled: true,
  extensionId: CORE_EXTENSION_ID,
}));

const toolDescriptions = {
  'file.list': '列出目录文件',
  'file.read': '读取文件',
  'file.grep': '检索文件内容',
  'file.patch': '局部修补文件',
  'shell.run': '终端命令执行',
  'http.search': '网页联网检索',
};

export const coreTools: readonly CapabilityTool[] = Object.entries(toolDescriptions).map(
  ([name, description]) => ({
    id: `${CORE_EXTENSION_ID}:${name}`,
    name,
    description,
    category: name.split('.')[0],
    sandboxed: true,
  }),
);
