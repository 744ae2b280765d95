import type { AppUpdateCheckResult, AppUpdatePrefs } from '../../../shared/api/app_update_records';
import { isRecord } from '../../../shared/api/json_record';
import { parseSemver } from '../../common/semver';
import { updateTexts } from '../../common/texts/update_texts';
import { isAppUpdateChannel } from './update_prefs';
import { isHttpUrl, isSha256Hex } from './update_request';

type Artifact = NonNullable<AppUpdateCheckResult['artifact']>;

const APP_UPDATE_SCHEMA_VERSION = 1;

/** The offer of one channel of the update server: one package for each platform. */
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
  const texts = updateTexts().manifest;
  demand(isRecord(value), texts.noObject);
  const { channel, version, publishedAt, platforms } = value;
  demand(value.schemaVersion === APP_UPDATE_SCHEMA_VERSION, texts.schemaVersion);
  demand(isAppUpdateChannel(channel), texts.channel);
  demand(typeof version === 'string' && parseSemver(version), texts.version);
  demand(typeof publishedAt === 'string' && publishedAt.trim(), texts.publishedAt);
  const notes = parseNotes(value.notes ?? null);
  demand(isRecord(platforms), texts.platforms);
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
  const texts = updateTexts().manifest;
  demand(isRecord(value), texts.object('notes'));
  const { 'zh-CN': chinese, en: english } = value;
  demand(chinese === undefined || typeof chinese === 'string', texts.text('notes.zh-CN'));
  demand(english === undefined || typeof english === 'string', texts.text('notes.en'));
  return {
    ...(chinese !== undefined && { 'zh-CN': chinese }),
    ...(english !== undefined && { en: english }),
  };
}

function parseArtifact(key: string, entry: unknown): Artifact {
  const texts = updateTexts().manifest;
  const name = `platforms.${key}`;
  demand(isRecord(entry), texts.object(name));
  const { url, sha256, size } = entry;
  demand(typeof url === 'string' && isHttpUrl(url), texts.address(`${name}.url`));
  demand(typeof sha256 === 'string' && isSha256Hex(sha256), texts.digest(`${name}.sha256`));
  demand(typeof size === 'number' && Number.isInteger(size) && size >= 0, texts.size(`${name}.size`));
  return { url, sha256: sha256.toLowerCase(), size };
}
