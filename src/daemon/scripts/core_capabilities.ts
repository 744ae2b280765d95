/*
 * Builds the catalog records of the core extension: a skill for each script and a tool for each
 * entry in a table of descriptions. Both lists are made once, when the module loads, while the
 * language of a description is settled when it is read.
 */
import type { CapabilitySkill, CapabilityTool } from '../../shared/api/capability_records';
import { CORE_EXTENSION_ID } from '../../shared/core_extension';
import { inSystemLanguage, type Wording } from '../common/language';
import { scripts } from './script_table';

const version = '0.1.0';

/** The scripts are what this daemon can do, so they stand in the catalog as its skills. */
export const coreSkills: readonly CapabilitySkill[] = scripts.map(({ word, shows }) => ({
  id: `${CORE_EXTENSION_ID}:${word.en}`,
  name: word.en,
  // A getter, so the system's language is asked for at each reading; a spread copy of the record
  // would keep the wording of that moment.
  get description() {
    return inSystemLanguage(shows);
  },
  promptTemplate: word.en,
  tags: [word.zh],
  version,
  enabled: true,
  extensionId: CORE_EXTENSION_ID,
}));

const toolDescriptions: Readonly<Record<string, Wording>> = {
  'file.list': { zh: '列出目录文件', en: 'List the files of a folder' },
  'file.read': { zh: '读取文件', en: 'Read a file' },
  'file.grep': { zh: '检索文件内容', en: 'Search in files' },
  'file.write': { zh: '写入文件', en: 'Write a file' },
  'file.patch': { zh: '局部修补文件', en: 'Change parts of a file' },
  'chat.send': { zh: '把工作交给项目组成员', en: 'Give work to a member of the project group' },
  'knowledge.read': { zh: '读取项目组的知识文档', en: 'Read a knowledge document of the project group' },
  'shell.run': { zh: '终端命令执行', en: 'Run a command' },
  'http.search': { zh: '网页联网检索', en: 'Search the web' },
};

/**
 * The part before the dot becomes the category, so file.read is filed under file.
 */
export const coreTools: readonly CapabilityTool[] = Object.entries(toolDescriptions).map(
  ([name, description]) => ({
    id: `${CORE_EXTENSION_ID}:${name}`,
    name,
    get description() {
      return inSystemLanguage(description);
    },
    category: name.split('.')[0],
    sandboxed: true,
  }),
);
