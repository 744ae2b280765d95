/*
 * Checks whether an address and key lead to a working model service by asking it for its models.
 * `testProvider` times `findModels`, which tries the candidate addresses in two rounds: first
 * `askForModels` at each, then `answersQuestions` if none gave a list. The cause 'foreign' steers
 * this: it alone means that another address may be the right one, while success or another failure
 * ends the search. The requests share one fetch, opened for the input's proxy and closed at the
 * end.
 */
import { textOf } from '../../shared/api/json_record';
import type {
  ProviderModelObject,
  ProviderTestFailure,
  ProviderTestInput,
  ProviderTestResult,
} from '../../shared/api/provider_records';
import { inSystemLanguage } from '../common/language';
import { BrokenOff } from '../model_client/broken_off';
import { causeOf, describeFailure, type FailureCause } from '../model_client/model_failure';
import type { ServiceFailure } from '../model_client/model_request';
import { codesIn, reasonIn } from '../model_client/service_reason';
import { readModelList } from './model_list';
import { findAddressFault } from './provider_store';
import { addressesOf } from './service_addresses';

/**
 * Holds for each request by itself, so a test with several addresses or header sets can take
 * longer.
 */
const TIME_LIMIT_MS = 10_000;

interface ListRequest {
  headers: Record<string, string>;
  query?: string;
}

/** How a service is asked for its models, by the protocols that it speaks; most speak the first one's way. */
function listRequests(key: string | undefined, protocols: readonly string[] = []): ListRequest[] {
  // Without a key no authorization header is sent at all, as for services that ask for none.
  const usual: ListRequest = { headers: key ? { authorization: `Bearer ${key}` } : {} };
  if (!key) return [usual];
  const special: Readonly<Record<string, ListRequest>> = {
    anthropic: { headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' }, query: '?limit=1000' },
    gemini: { headers: { 'x-goog-api-key': key }, query: '?pageSize=1000' },
  };
  // Protocols without an entry in `special` add nothing, so `own` can be shorter than `protocols`.
  const own = protocols.flatMap((protocol) => special[protocol] ?? []);
  // The usual way is left out only if each protocol has its own: ['anthropic'] gives one request,
  // but ['anthropic', 'openai-responses'] gives the usual one first and then anthropic's. Without
  // protocols both lengths are 0, and the second condition keeps the result from being empty.
  return own.length === protocols.length && own.length > 0 ? own : [usual, ...own];
}

/** The models of an answer; one service names them by their paths. */
function readModels(text: string): ProviderModelObject[] | null {
  const list = readModelList(text);
  if (!list) return null;
  return list.flatMap((model): ProviderModelObject[] => {
    // 'models/abc' becomes 'abc'. An entry with neither id nor name is dropped below.
    const id = (textOf(model, 'id') || textOf(model, 'name')).replace(/^models\//, '');
    const displayName = textOf(model, 'displayName', 'display_name');
    return id ? [{ ...model, id, ...(displayName && { displayName }) }] : [];
  });
}

/** Causes for which clients have their own words. An address without models and answers is something else's. */
const testCauses: Partial<Record<FailureCause, ProviderTestFailure>> = {
  key: 'key',
  down: 'down',
  model: 'foreign',
  certificate: 'certificate',
  unsafe: 'unsafe',
};

type Outcome = Omit<ProviderTestResult, 'latencyMs'>;

/** Asks a service for its models, which tells whether address and key are right. */
export async function testProvider(input: ProviderTestInput): Promise<ProviderTestResult> {
  const startedAt = performance.now();
  const outcome = await findModels(input);
  return { ...outcome, latencyMs: Math.round(performance.now() - startedAt) };
}

async function findModels(input: ProviderTestInput): Promise<Outcome> {
  const { baseUrl = '' } = input;
  if (baseUrl.trim() === '') {
    return {
      success: false,
      errorMessage: inSystemLanguage({ zh: '请填写服务端点。', en: 'There is no address to ask.' }),
    };
  }
  // Both checks come before the fetch is opened, so a refused input sends nothing.
  const fault = findAddressFault(input);
  if (fault !== null) return { success: false, errorMessage: fault };
  const { openServiceFetch } = await import('../model_client/service_fetch');
  const service = openServiceFetch(input.proxy ?? null);
  try {
    const addresses = addressesOf(baseUrl);
    // 'host/v1/' counts as typed, since only slashes were cut. For 'host/v1/chat/completions' the
    // address asked is 'host/v1', and the result then carries it as `baseUrl` so that the caller
    // learns which one worked or failed.
    const isAsTyped = (address: string) => address === baseUrl.trim().replace(/\/+$/, '');
    const at = (address: string) => (isAsTyped(address) ? {} : { baseUrl: address });
    let outcome: Outcome | undefined;
    for (const address of addresses) {
      const next = await askForModels(input, address, service.fetch);
      if (next.cause !== 'foreign') return { ...next, ...at(address) };
      // Keeps the failure at the first address, which is reported if the second round finds
      // nothing either.
      outcome ??= next;
    }
    for (const address of addresses) {
      if (await answersQuestions(input, address, service.fetch)) return { success: true, ...at(address) };
    }
    return outcome ?? { success: false };
  } finally {
    await service.close();
  }
}

/** The path at which the models of each protocol are asked. */
const questionPaths: Readonly<Record<string, string>> = {
  anthropic: 'messages',
  'openai-responses': 'responses',
};

/**
 * Some services work and list no models. An empty question costs nothing, and is refused with a reason where real ones
 * are answered.
 */
async function answersQuestions(
  { key, protocols = [] }: ProviderTestInput,
  baseUrl: string,
  ask: typeof fetch,
): Promise<boolean> {
  // The set keeps a path from being asked twice when protocols share it.
  const paths = new Set(['chat/completions', ...protocols.flatMap((name) => questionPaths[name] ?? [])]);
  const [{ headers } = { headers: {} }] = listRequests(key, protocols);
  for (const path of paths) {
    try {
      const answer = await ask(`${baseUrl}/${path}`, {
        method: 'POST',
        headers: { ...headers, 'content-type': 'application/json' },
        body: '{}',
        signal: AbortSignal.timeout(TIME_LIMIT_MS),
      });
      // The status alone isn't enough: the body must also hold a reason that `reasonIn` can find.
      // A 404 or 401 doesn't count, and the next path is tried.
      if ([400, 422].includes(answer.status) && reasonIn(await answer.text()) !== '') return true;
    } catch {
      // Nobody is there.
    }
  }
  return false;
}

async function askForModels(
  { providerName, key, protocols }: ProviderTestInput,
  baseUrl: string,
  ask: typeof fetch,
): Promise<Outcome> {
  const fail = (failure: ServiceFailure): Outcome => {
    const service = { provider: providerName || baseUrl, model: '' };
    const described = describeFailure(failure, service);
    // A service may repeat the key in its message, so it is masked there. The test for an empty
    // key matters, as `replaceAll` with '' would put dots between all characters. Causes that
    // `testCauses` lacks leave `cause` undefined, which ends the search in `findModels`.
    return {
      success: false,
      models: [],
      cause: testCauses[causeOf(failure)],
      ...(failure.kind === 'moved' && { movedTo: failure.address }),
      errorMessage: key ? described.replaceAll(key, '••••') : described,
    };
  };
  const foreign: Outcome = {
    success: false,
    models: [],
    cause: 'foreign',
    errorMessage: inSystemLanguage({ zh: '该服务没有给出模型列表。', en: 'The service lists no models.' }),
  };
  let outcome = foreign;
  try {
    // Header sets are tried until one gets an ok answer. If that answer holds no readable list,
    // the result is `foreign` at once, without trying the rest.
    for (const { headers, query = '' } of listRequests(key, protocols)) {
      const signal = AbortSignal.timeout(TIME_LIMIT_MS);
      const answer = await ask(`${baseUrl}/models${query}`, { headers, signal });
      const { ok, status } = answer;
      const text = await answer.text();
      if (ok) {
        const modelObjects = readModels(text);
        return modelObjects
          ? { success: true, models: modelObjects.map(({ id }) => id), modelObjects }
          : foreign;
      }
      // Overwritten by each further refusal, so the last one is reported.
      outcome = fail({
        kind: 'failed',
        hasSpoken: false,
        status,
        detail: reasonIn(text),
        code: codesIn(text),
      });
    }
    return outcome;
  } catch (error) {
    // An error that is thrown, such as a timeout, ends the attempts at this address, since the
    // `try` surrounds the whole loop.
    const hasSpoken = false;
    return fail(
      error instanceof BrokenOff
        ? error.describe(hasSpoken)
        : { kind: 'failed', hasSpoken, status: null, detail: '' },
    );
  }
}
