/*
 * Answers a client's tool call by its name: one name replaces the providers, the others go to the
 * rows of the extensions' forms, and what finds no answer there is refused.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { Refusal } from '../common/refusal';
import type { ProviderStore } from '../providers/provider_store';
import type { ExtensionRows } from './extension_rows';
import type { ExtensionStore } from './extension_store';

export interface ToolParts {
  extensionRows: ExtensionRows;
  extensions: ExtensionStore;
  providers: ProviderStore;
}

/** Runs one of the few tools that a client may call itself, by its full name. */
export function runTool(daemon: ToolParts, name: string, input: JsonRecord): JsonRecord {
  if (name === '@tessarin.core:provider.replace') {
    const { providers } = input;
    if (!Array.isArray(providers)) throw new Refusal('invalid_argument', 'providers must be a list.');
    daemon.providers.replace(providers);
    return { ok: true, success: true, count: providers.length };
  }
  // Only active manifests are passed, so the tools of a switched-off extension end in the refusal
  // below. A list without rows still gives an object, which counts as an answer.
  const answer = daemon.extensionRows.run(daemon.extensions.activeManifests(), name, input);
  if (!answer)
    throw new Refusal('unimplemented', {
      zh: `替身守护进程不能运行工具 ${name}。`,
      en: `The stand-in daemon cannot run the tool ${name}.`,
    });
  return answer;
}
