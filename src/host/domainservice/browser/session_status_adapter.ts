import type { BrowserSessionStatus } from '../../../shared/api/browser_records';
import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { isText } from '../../../shared/api/json_value';
import { redactProxyCredentials } from '../../common/proxy_credentials';

const isFilledText = (value: unknown): value is string => isText(value) && value !== '';
const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean';
const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/** The record that holds the status: one inside the event, also as JSON text, or the event itself. */
function extractRecordFields(payload: unknown): { envelope: JsonRecord; fields: JsonRecord } | undefined {
  if (!isRecord(payload)) return undefined;
  const content = payload.payloadJson ?? payload.payload;
  const inner = isText(content) ? parseRecord(content) : content;
  return { envelope: payload, fields: isRecord(inner) ? inner : payload };
}

/** An agent's browser session as the window shows it, from the daemon's news of it. */
export function adaptBrowserSessionStatus(payload: unknown): BrowserSessionStatus | undefined {
  const records = extractRecordFields(payload);
  if (!records) return undefined;
  const { fields, envelope } = records;

  /** The first value that is acceptable, by name and then by record. */
  function find<Value>(accepts: (value: unknown) => value is Value, ...names: string[]): Value | undefined {
    const values = names.flatMap((name) => [fields[name], envelope[name]]);
    return values.find(accepts);
  }

  const url = find(isText, 'url', 'activeUrl');
  const proxyLabel = find(isFilledText, 'proxyLabel');
  return {
    running: find(isBoolean, 'running') ?? true,
    url: url === undefined ? null : redactProxyCredentials(url),
    title: find(isText, 'title', 'activeTitle') ?? null,
    tabId: find(isFilledText, 'tabId') ?? null,
    proxyLabel: proxyLabel === undefined ? null : redactProxyCredentials(proxyLabel),
    profilePath: find(isText, 'profilePath') ?? '',
    passkeySupported: find(isBoolean, 'passkeySupported') ?? false,
    driver: find(isFilledText, 'driver'),
    connectionId: find(isFilledText, 'connectionId'),
    browserName: find(isFilledText, 'browserName'),
    loading: find(isBoolean, 'loading') ?? null,
    sessionId: find(isFilledText, 'sessionId') ?? null,
    timeline: find(isList, 'timeline') ?? null,
    updatedAtUnixMs: find(isFiniteNumber, 'updatedAtUnixMs') ?? Date.now(),
  };
}
