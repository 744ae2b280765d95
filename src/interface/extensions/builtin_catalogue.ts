import type { ExtensionBundle } from '../../shared/api/extension_records';
import type { JsonRecord } from '../../shared/api/json_record';
import allinone from '../../shared/extensions/@dravent.allinone/manifest.json';
import feishu from '../../shared/extensions/@dravent.feishu/manifest.json';
import zuli from '../../shared/extensions/@dravent.zuli/manifest.json';
import core from '../../shared/extensions/@tessarin.core/manifest.json';
import cutloom from '../../shared/extensions/@tessarin.cutloom/manifest.json';
import { toExtensionBundle } from './extension_bundle';

/** The packages that ship with the system. */
const BUILTIN_EXTENSION_MANIFESTS: readonly (JsonRecord & { id: string; version: string })[] = [
  allinone,
  feishu,
  zuli,
  core,
  cutloom,
];

/** The extensions that can be installed when the daemon lists no catalogue. */
export const BUILTIN_EXTENSION_CATALOGUE: readonly ExtensionBundle[] = BUILTIN_EXTENSION_MANIFESTS.map(
  toExtensionBundle,
).sort((left, right) => (left.source ?? '').localeCompare(right.source ?? ''));
