import type { SpaceCapabilitiesAnswer } from '../../shared/api/capability_records';
import { scripts } from '../scripts/script_table';
import type { MethodTable } from '../server/method_table';
import { optionalText } from '../server/request_fields';

const version = '0.1.0';

/** The scripts are what this daemon can do, so they stand in the catalog as its skills. */
const skills = scripts.map(({ word, shows }) => ({
  id: `@tessarin.core:${word.en}`,
  name: word.en,
  description: shows.zh,
  promptTemplate: word.en,
  tags: [word.zh],
  version,
  enabled: true,
  extensionId: '@tessarin.core',
}));

const toolDescriptions = {
  'file.list': '列出目录文件',
  'file.read': '读取文件',
  'file.grep': '检索文件内容',
  'file.patch': '局部修补文件',
  'shell.run': '终端命令执行',
  'http.search': '网页联网检索',
};

const tools = Object.entries(toolDescriptions).map(([name, description]) => ({
  id: `@tessarin.core:${name}`,
  name,
  description,
  category: name.split('.')[0],
  sandboxed: true,
}));

export const capabilityMethods: MethodTable = {
  GetSpaceCapabilities(daemon, request) {
    const spaceId = daemon.spaces.require(optionalText(request, 'spaceId')).id;
    return {
      snapshot: {
        spaceId,
        connectedData: [],
        eventSubscriptions: [],
        skills,
        mcpServers: [],
        workflows: [],
        tools,
        providerDrivers: [],
        renderers: [],
      },
    } satisfies SpaceCapabilitiesAnswer;
  },
};
