import { messageOf } from '../../shared/api/failure';
import { isRecord, recordOf } from '../../shared/api/json_record';
import type { ProviderTestInput, ProviderTestResult } from '../../shared/api/provider_records';

const TIME_LIMIT_MS = 10_000;

/** Asks an OpenAI-compatible service for its models, which tells whether address and key are right. */
export async function testProvider({ baseUrl, key, proxy }: ProviderTestInput): Promise<ProviderTestResult> {
  const startedAt = performance.now();
  const outcome = (success: boolean, more: Partial<ProviderTestResult>): ProviderTestResult => ({
    success,
    latencyMs: Math.round(performance.now() - startedAt),
    models: [],
    ...more,
  });
  if (!baseUrl) return outcome(false, { errorMessage: 'There is no address to ask.' });
  if (proxy) return outcome(false, { errorMessage: 'The stand-in daemon uses no proxy.' });
  try {
    const response = await fetch(`${baseUrl.replace(/\/$/, '')}/models`, {
      headers: key ? { authorization: `Bearer ${key}` } : {},
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    });
    if (!response.ok) return outcome(false, { errorMessage: `HTTP ${response.status}` });
    const { data } = recordOf(await response.json());
    if (!Array.isArray(data)) return outcome(false, { errorMessage: 'The service lists no models.' });
    const modelObjects = data
      .filter(isRecord)
      .flatMap((model) => (typeof model.id === 'string' ? [{ ...model, id: model.id }] : []));
    return outcome(true, { models: modelObjects.map(({ id }) => id), modelObjects });
  } catch (error) {
    return outcome(false, { errorMessage: messageOf(error) });
  }
}
