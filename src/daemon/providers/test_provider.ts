import { isRecord, type JsonRecord, parseRecord, recordOf, textOf } from '../../shared/api/json_record';
import type {
  ProviderModelObject,
  ProviderTestFailure,
  ProviderTestInput,
  ProviderTestResult,
} from '../../shared/api/provider_records';
import { inSystemLanguage } from '../common/language';
import { causeOf, describeFailure, type FailureCause } from '../model_client/model_failure';
import type { ServiceFailure } from '../model_client/model_request';
import { findAddressFault } from './provider_store';

const TIME_LIMIT_MS = 10_000;

interface ListRequest {
  headers: Record<string, string>;
  query?: string;
}

/** How a service is asked for its models, by the protocols that it speaks; most speak the first one's way. */
function listRequests(key: string | undefined, protocols: readonly string[] = []): ListRequest[] {
  const usual: ListRequest = { headers: key ? { authorization: `Bearer ${key}` } : {} };
  if (!key) return [usual];
  const special: Readonly<Record<string, ListRequest>> = {
    anthropic: { headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' }, query: '?limit=1000' },
    gemini: { headers: { 'x-goog-api-key': key }, query: '?pageSize=1000' },
  };
  const own = protocols.flatMap((protocol) => special[protocol] ?? []);
  return own.length === protocols.length && own.length > 0 ? own : [usual, ...own];
}

/** The models of an answer; one service names them by their paths. */
function readModels(answer: JsonRecord): ProviderModelObject[] | null {
  const list = answer.data ?? answer.models;
  if (!Array.isArray(list)) return null;
  return list.filter(isRecord).flatMap((model): ProviderModelObject[] => {
    const id = (textOf(model, 'id') || textOf(model, 'name')).replace(/^models\//, '');
    const displayName = textOf(model, 'displayName', 'display_name');
    return id ? [{ ...model, id, ...(displayName && { displayName }) }] : [];
  });
}

/** What a client has its own words for. An address without a list of models belongs to something else. */
const testCauses: Partial<Record<FailureCause, ProviderTestFailure>> = {
  key: 'key',
  down: 'down',
  model: 'foreign',
};

const LONGEST_REASON = 300;

/** What a service says of a refusal. */
function reasonIn(text: string): string {
  const { error, message } = parseRecord(text) ?? {};
  return textOf({ error, message, inner: recordOf(error).message }, 'inner', 'message', 'error').slice(
    0,
    LONGEST_REASON,
  );
}

/** Asks a service for its models, which tells whether address and key are right. */
export async function testProvider(input: ProviderTestInput): Promise<ProviderTestResult> {
  const { providerName = '', key } = input;
  const baseUrl = input.baseUrl?.trim().replace(/\/+$/, '');
  const startedAt = performance.now();
  const outcome = (success: boolean, more: Partial<ProviderTestResult>): ProviderTestResult => ({
    success,
    latencyMs: Math.round(performance.now() - startedAt),
    models: [],
    ...more,
  });
  const fail = (failure: Pick<Extract<ServiceFailure, { kind: 'failed' }>, 'status' | 'detail'>) => {
    const service = { provider: providerName || (baseUrl ?? ''), model: '' };
    const described = describeFailure(
      { kind: 'failed', hasSpoken: false, ...failure },
      service,
      inSystemLanguage,
    );
    const cause = testCauses[causeOf({ kind: 'failed', hasSpoken: false, ...failure })];
    return outcome(false, { cause, errorMessage: key ? described.replaceAll(key, '••••') : described });
  };
  if (!baseUrl) {
    return outcome(false, {
      errorMessage: inSystemLanguage({ zh: '请填写服务端点。', en: 'There is no address to ask.' }),
    });
  }
  const fault = findAddressFault(input);
  if (fault !== null) return outcome(false, { errorMessage: fault });
  const proxy = input.proxy
    ? (await import('../model_client/proxied_fetch')).openProxiedFetch(input.proxy)
    : null;
  try {
    const ask = proxy?.fetch ?? fetch;
    let answer: Response | undefined;
    for (const { headers, query = '' } of listRequests(key, input.protocols)) {
      const signal = AbortSignal.timeout(TIME_LIMIT_MS);
      answer = await ask(`${baseUrl}/models${query}`, { headers, signal });
      if (answer.ok) break;
    }
    const text = (await answer?.text()) ?? '';
    if (!answer?.ok) return fail({ status: answer?.status ?? null, detail: reasonIn(text) });
    const modelObjects = readModels(parseRecord(text) ?? {});
    if (!modelObjects) {
      const errorMessage = inSystemLanguage({
        zh: '该服务没有给出模型列表。',
        en: 'The service lists no models.',
      });
      return outcome(false, { cause: 'foreign', errorMessage });
    }
    return outcome(true, { models: modelObjects.map(({ id }) => id), modelObjects });
  } catch {
    return fail({ status: null, detail: '' });
  } finally {
    await proxy?.close();
  }
}
