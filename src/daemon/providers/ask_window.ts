import { type JsonRecord, parseRecord, recordsOf } from '../../shared/api/json_record';
import { numberOrNull } from '../../shared/api/json_value';
import { readContextTokens } from './listed_sizes';
import { readModelList } from './model_list';
import { anyKeyOf, type StoredProvider } from './provider_store';
import { addressesOf } from './service_addresses';

const TIME_LIMIT_MS = 2000;
/** A laptop that is busy takes some seconds, and a long text without that answer would lose its beginning. */
const WANTED_LIMIT_MS = 15_000;
const LOADING_LIMIT_MS = 5 * 60_000;

const findModel = (list: unknown, modelId: string): JsonRecord | undefined =>
  recordsOf(list).find(({ id, name, model }) =>
    [id, name, model].some((known) => known === modelId || known === `${modelId}:latest`),
  );

/**
 * How much room a model has that runs nearby: whoever runs it decides that with each start. Null when its service never
 * tells, undefined when it may do so another time. `isWanted` says that it is about to answer, so it may be loaded.
 */
export async function askWindow(
  serviceFetch: typeof fetch,
  provider: StoredProvider,
  modelId: string,
  { isWanted, signal }: { isWanted: boolean; signal?: AbortSignal },
): Promise<number | null | undefined> {
  const [address = '', other] = addressesOf(provider.baseUrl ?? '');
  // Services in the network have addresses that nobody can listen to, and list the sizes of their models.
  if (!/^http:/i.test(address) || !URL.canParse(address)) return null;
  const key = anyKeyOf(provider);
  const headers = key ? { authorization: `Bearer ${key}` } : undefined;

  async function ask(url: string, { limit = TIME_LIMIT_MS, body }: { limit?: number; body?: string } = {}) {
    const ends = [AbortSignal.timeout(limit), ...(signal ? [signal] : [])];
    try {
      const method = body === undefined ? 'GET' : 'POST';
      const answer = await serviceFetch(url, { method, headers, body, signal: AbortSignal.any(ends) });
      const text = await answer.text();
      return answer.ok ? text : undefined;
    } catch {
      return undefined;
    }
  }

  const { origin } = new URL(address);
  const limit = isWanted ? WANTED_LIMIT_MS : TIME_LIMIT_MS;
  const readRunning = async () => parseRecord((await ask(`${origin}/api/ps`, { limit })) ?? '');
  const running = await readRunning();
  if (running && Array.isArray(running.models)) {
    const loaded = findModel(running.models, modelId);
    if (loaded || !isWanted) return loaded && readContextTokens(loaded);
    // An empty question only loads it, as the real one would.
    const body = JSON.stringify({ model: modelId });
    await ask(`${origin}/api/generate`, { limit: LOADING_LIMIT_MS, body });
    const model = findModel((await readRunning())?.models, modelId);
    return model && readContextTokens(model);
  }
  const listed = (await ask(`${address}/models`)) ?? (other && (await ask(`${other}/models`)));
  const model = findModel(readModelList(listed ?? ''), modelId);
  if (!model) return undefined;
  const tokens = readContextTokens(model);
  if (tokens !== undefined) return tokens;
  // One service has a second list, which tells it of loaded models.
  const own = findModel(readModelList((await ask(`${origin}/api/v0/models`)) ?? ''), modelId);
  return own ? (numberOrNull(own.loaded_context_length) ?? undefined) : null;
}
