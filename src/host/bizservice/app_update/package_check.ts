import type {
  AppUpdateCheckResult,
  AppUpdateClientInfo,
  AppUpdatePrefs,
} from '../../../shared/api/app_update_records';
import { messageOf } from '../../../shared/api/failure';
import { httpGetText } from '../../call/http/http_get';
import { isNewerVersion, parseSemver } from '../../common/semver';
import { updateTexts } from '../../common/texts/update_texts';
import { parseClientManifest } from './client_manifest';
import { buildUserAgent, describeRequestFailure, isHttpUrl } from './update_request';

const MANIFEST_TIMEOUT_MS = 15_000;

export interface UpdateSource {
  /** Without a slash at its end; empty when there is no update server. */
  baseUrl: string;
  channel: AppUpdatePrefs['channel'];
  client: AppUpdateClientInfo;
}

/** Asks the channel for a newer package. Failures are answers too. */
export async function checkForClientUpdate(source: UpdateSource): Promise<AppUpdateCheckResult> {
  const { baseUrl, channel, client } = source;
  const currentVersion = client.version.trim();
  const result: AppUpdateCheckResult = {
    status: 'error',
    currentVersion,
    remoteVersion: null,
    channel,
    manifestUrl: null,
    publishedAt: null,
    notes: null,
    artifact: null,
    errorCode: null,
    errorMessage: null,
  };
  const texts = updateTexts();
  const fail = (errorCode: AppUpdateCheckResult['errorCode'], errorMessage: string) => ({
    ...result,
    errorCode,
    errorMessage,
  });
  if (!parseSemver(currentVersion)) return fail('invalid-manifest', texts.invalidOwnVersion(currentVersion));
  if (baseUrl === '') return fail('unconfigured', texts.noSource);
  if (!isHttpUrl(baseUrl)) return fail('invalid-manifest', texts.invalidSource);

  const manifestUrl = `${baseUrl}/${channel}/latest-client.json`;
  result.manifestUrl = manifestUrl;
  let answer: Awaited<ReturnType<typeof httpGetText>>;
  try {
    const headers = { Accept: 'application/json', 'User-Agent': buildUserAgent(client) };
    answer = await httpGetText(manifestUrl, { headers, idleLimitMs: MANIFEST_TIMEOUT_MS });
  } catch (error) {
    return fail('network', texts.checkFailed(describeRequestFailure(error)));
  }
  if (answer.status !== 200) return fail('http', texts.checkRefused(answer.status, manifestUrl));
  let content: unknown;
  try {
    content = JSON.parse(answer.text);
  } catch {
    return fail('invalid-json', texts.noJson(manifestUrl));
  }
  let manifest: ReturnType<typeof parseClientManifest>;
  try {
    manifest = parseClientManifest(content);
  } catch (error) {
    return fail('invalid-manifest', texts.invalidManifest(messageOf(error)));
  }
  result.remoteVersion = manifest.version;
  if (manifest.channel !== channel)
    return fail('invalid-manifest', texts.otherChannel(manifest.channel, channel));
  result.publishedAt = manifest.publishedAt;
  result.notes = manifest.notes;
  const artifact = manifest.platforms.get(client.packageKey);
  if (!artifact) return fail('no-platform', texts.noPackage(client.packageKey));
  return isNewerVersion(manifest.version, currentVersion)
    ? { ...result, status: 'available', artifact }
    : { ...result, status: 'up-to-date' };
}
