import type { BrowserNewTabInput } from '../../../shared/api/browser_records';
import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { trimmed } from '../../../shared/api/json_value';
import type { ProxyPresetRequest } from '../../bizservice/browser/browser_proxy_service';

const textMember = (record: JsonRecord, name: string): string | undefined => {
  const value = record[name];
  return typeof value === 'string' ? value : undefined;
};

/** An address alone, or a record that can also name a proxy. */
export function readTabRequest(input: unknown): BrowserNewTabInput & { newTab: boolean } {
  if (!isRecord(input)) return { url: trimmed(input), newTab: false };
  return {
    url: textMember(input, 'url')?.trim() ?? '',
    proxy: textMember(input, 'proxy'),
    newTab: input.newTab === true,
  };
}

/** What is missing or of another type is left for the service to refuse. */
export function readProxyPresetInput(input: unknown): ProxyPresetRequest {
  const record = recordOf(input);
  return {
    id: textMember(record, 'id'),
    name: textMember(record, 'name') ?? '',
    scheme: textMember(record, 'scheme') ?? '',
    host: textMember(record, 'host') ?? '',
    port: record.port,
    username: textMember(record, 'username'),
    password: textMember(record, 'password'),
    bypassRules: textMember(record, 'bypassRules'),
  };
}
