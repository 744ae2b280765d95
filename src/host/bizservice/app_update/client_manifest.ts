import type { AppUpdateCheckResult, AppUpdatePrefs } from '../../../shared/api/app_update_records';
import { isRecord } from '../../../shared/api/json_record';
import { parseSemver } from '../../common/semver';
import { isAppUpdateChannel } from './update_prefs';
import { isHttpUrl, isSha256Hex } from './update_request';

type Artifact = NonNullable<AppUpdateCheckResult['artifact']>;

const APP_UPDATE_SCHEMA_VERSION = 1;

/** What a channel of the update server offers: one package for each platform. */
interface ClientUpdateManifest {
  channel: AppUpdatePrefs['channel'];
  version: string;
  publishedAt: string;
  notes: AppUpdateCheckResult['notes'];
  platforms: Map<string, Artifact>;
}

function demand(condition: unknown, reason: string): asserts condition {
  if (!condition) throw new Error(reason);
}

/** Fails with the first reason why the value is no manifest. */
export function parseClientManifest(value: unknown): ClientUpdateManifest {
  demand(isRecord(value), '清单根节点必须是对象');
  const { channel, version, publishedAt, platforms } = value;
  demand(value.schemaVersion === APP_UPDATE_SCHEMA_VERSION, '缺少或非法 schemaVersion（需要 1）');
  demand(isAppUpdateChannel(channel), '缺少或非法 channel（需要 stable 或 beta）');
  demand(typeof version === 'string' && parseSemver(version), '缺少或非法 version（需要 semver）');
  demand(typeof publishedAt === 'string' && publishedAt.trim(), '缺少 publishedAt');
  const notes = parseNotes(value.notes ?? null);
  demand(isRecord(platforms), '缺少 platforms 对象');
  return {
    channel,
    version: version.trim(),
    publishedAt: publishedAt.trim(),
    notes,
    platforms: new Map(Object.entries(platforms).map(([key, entry]) => [key, parseArtifact(key, entry)])),
  };
}

function parseNotes(value: unknown): ClientUpdateManifest['notes'] {
  if (value === null) return null;
  demand(isRecord(value), 'notes 必须是对象');
  const { 'zh-CN': chinese, en: english } = value;
  demand(chinese === undefined || typeof chinese === 'string', 'notes.zh-CN 必须是字符串');
  demand(english === undefined || typeof english === 'string', 'notes.en 必须是字符串');
  return {
    ...(chinese !== undefined && { 'zh-CN': chinese }),
    ...(english !== undefined && { en: english }),
  };
}

function parseArtifact(key: string, entry: unknown): Artifact {
  demand(isRecord(entry), `platforms.${key} 必须是对象`);
  const { url, sha256, size } = entry;
  demand(typeof url === 'string' && isHttpUrl(url), `platforms.${key}.url 必须是 http/https URL`);
  demand(typeof sha256 === 'string' && isSha256Hex(sha256), `platforms.${key}.sha256 必须是 64 位十六进制`);
  demand(
    typeof size === 'number' && Number.isInteger(size) && size >= 0,
    `platforms.${key}.size 必须是非负整数`,
  );
  return { url, sha256: sha256.toLowerCase(), size };
}
