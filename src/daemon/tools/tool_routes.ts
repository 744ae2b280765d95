import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord, type JsonRecord, recordOf } from '../../shared/api/json_record';
import type { Daemon } from '../daemon';
import { hasErrorCode } from '../process_state';
import { mediaTypeOf } from '../projects/project_files';
import type { RouteTable } from '../server/method_table';
import { Refusal } from '../server/refusal';
import { requiredText } from '../server/request_fields';
import { replaceFile } from '../state/json_file';

function readConfig(path: string): JsonRecord {
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch (error) {
    if (hasErrorCode(error, 'ENOENT')) return {};
    throw error;
  }
  const config: unknown = JSON.parse(text);
  if (!isRecord(config)) throw new Error(`${path} does not hold a configuration.`);
  return config;
}

/** Keeps the providers where the client keeps them too while no daemon runs. */
function replaceProviders(daemon: Daemon, { providers }: JsonRecord): object {
  if (!Array.isArray(providers)) throw new Refusal('invalid_argument', 'providers must be a list.');
  const path = join(daemon.dataDir, 'plugin', 'datas', '@tessarin.core', 'config.json');
  replaceFile(path, `${JSON.stringify({ ...readConfig(path), providers }, null, 2)}\n`);
  return { ok: true, success: true, count: providers.length };
}

/** The tools that a client may call itself, by their full names. */
const tools = new Map([['@tessarin.core:provider.replace', replaceProviders]]);

export const toolRoutes: RouteTable = {
  'GET /api/v1/tasks/artifact'(daemon, { parameters, response }) {
    const { name, bytes } = daemon.artifacts.read(
      requiredText(parameters, 'execId'),
      requiredText(parameters, 'index'),
    );
    response.writeHead(200, { 'content-type': mediaTypeOf(name), 'content-length': bytes.length });
    response.end(bytes);
  },

  async 'POST /api/v1/tools/invoke'(daemon, call) {
    const request = await call.json();
    const name = requiredText(request, 'tool');
    const tool = tools.get(name);
    if (!tool) throw new Refusal('unimplemented', `The stand-in daemon has no tool ${name}.`);
    return tool(daemon, recordOf(request.arguments));
  },
};
