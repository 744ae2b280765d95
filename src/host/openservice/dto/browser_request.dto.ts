import type { BrowserNewTabInput } from '../../../shared/api/browser_records';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import { textOrEmpty, textOrUndefined, trimmed } from '../../../shared/api/json_value';
import type { ProxyPresetRequest } from '../../bizservice/browser/browser_proxy_service';

/** An address alone, or a record that can also name a proxy. */
export function readTabRequest(input: unknown): BrowserNewTabInput & { newTab: boolean; isBeside: boolean } {
  if (!isRecord(input)) return { url: trimmed(input), newTab: false, isBeside: false };
  return {
    url: trimmed(input.url),
    proxy: textOrUndefined(input.proxy),
    newTab: input.newTab === true,
    isBeside: input.stayOnCurrentRoute === true,
  };
}

/** Members that are missing or of another type are left for the service to refuse. */
export function readProxyPresetInput(input: unknown): ProxyPresetRequest {
  const record = recordOf(input);
  return {
    id: textOrUndefined(record.id),
    name: textOrEmpty(record.name),
    scheme: textOrEmpty(record.scheme),
    host: textOrEmpty(record.host),
    port: record.port,
    username: textOrUndefined(record.username),
    password: textOrUndefined(record.password),
    bypassRules: textOrUndefined(record.bypassRules),
  };
}
