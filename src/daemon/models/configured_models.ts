/*
 * Turns the stored providers into one flat list of models, in their order, and says of each
 * whether it can answer. A model with an obstacle stays in the list, with the reason in words;
 * findAnswering passes over it and takes the first without one. Where a provider lists no sizes,
 * the window is shared out from guesses, and that of the context depends on whether the provider
 * runs on this computer.
 */
import { listOf, recordOf } from '../../shared/api/json_record';
import type { ProviderModelObject } from '../../shared/api/provider_records';
import { canTalk } from '../../shared/talking_models';
import { inSystemLanguage, type Wording } from '../common/language';
import { ANSWERING_PROTOCOLS } from '../model_client/answering_protocol';
import { readContextTokens, readOutputTokens } from '../providers/listed_sizes';
import { shareWindow } from '../providers/model_windows';
import type { StoredProvider } from '../providers/provider_store';
import type { CatalogModel } from '../providers/scripted_models';

/** For models whose provider doesn't say; small computers give their models a small window. */
const UNKNOWN_CONTEXT_TOKENS = 128_000;
const UNKNOWN_LOCAL_CONTEXT_TOKENS = 32_000;
const UNKNOWN_OUTPUT_TOKENS = 8000;

/**
 * After the host and its port only a path, a query, a fragment or the end may follow, so a longer
 * name that merely begins with localhost isn't taken for this computer.
 */
const LOOPBACK_ADDRESS = /^(https?:\/\/)?(127\.0\.0\.1|localhost|\[::1\])(:\d+)?([/?#]|$)/i;

const isAnsweringProtocol = (protocol: string): boolean =>
  ANSWERING_PROTOCOLS.some((known) => known === protocol);

/** Why nothing answers for a model; null when something does. */
function findObstacle(
  { enabled, baseUrl }: StoredProvider,
  protocol: string,
  model: ProviderModelObject,
): Wording | null {
  // The first obstacle found is the one that is told. A provider that doesn't say whether it is
  // enabled counts as enabled.
  if (enabled === false) return { zh: '它的供应商已停用。', en: 'Its provider is switched off.' };
  // A missing or empty category passes here, and the list then shows the model as one for text.
  if (model.category && model.category !== 'text')
    return {
      zh: '替身守护进程只使用生成文本的模型。',
      en: 'The stand-in daemon only uses models that write text.',
    };
  if (!canTalk(model))
    return {
      zh: '看起来不是对话模型。如果它是，请在供应商的模型目录里将它手动登记为文本模型。',
      en: 'It does not seem to be a model that one can talk with. If it is, add it by hand to the models of its provider, as one for text.',
    };
  if (!isAnsweringProtocol(protocol))
    return {
      zh: `替身守护进程不支持协议 ${protocol}。`,
      en: `The stand-in daemon doesn't speak the protocol ${protocol}.`,
    };
  if (!baseUrl?.trim()) return { zh: '它的供应商没有填写地址。', en: 'Its provider has no address.' };
  return null;
}

/** The models of the providers that the user has added. */
export function listConfiguredModels(providers: readonly StoredProvider[]): CatalogModel[] {
  return providers.flatMap((provider) => {
    const { name, baseUrl = '', isLocal, protocols = [], models = [] } = provider;
    // The list of objects goes before the plain ids, even when it is empty.
    const modelObjects = provider.modelObjects ?? models.map((id): ProviderModelObject => ({ id }));
    const isHere = isLocal === true || LOOPBACK_ADDRESS.test(baseUrl.trim());
    return modelObjects.map((model): CatalogModel => {
      const wireProtocol = model.protocol ?? model.wireProtocol ?? protocols[0] ?? 'openai-compatible';
      const obstacle = findObstacle(provider, wireProtocol, model);
      // Without any listed sizes a local model gets its shares from 32,000 and 8000 tokens, a
      // remote one from 128,000 and 8000. `windowGuess` marks only a guessed context; a guessed
      // output shows in that `mostOutputTokens` is left out.
      const listedTokens = readContextTokens(model);
      const guessedTokens = isHere ? UNKNOWN_LOCAL_CONTEXT_TOKENS : UNKNOWN_CONTEXT_TOKENS;
      const mostOutputTokens = readOutputTokens(model);
      return {
        providerInstanceId: name,
        modelId: model.id,
        wireProtocol,
        displayName: model.displayName ?? model.id,
        category: model.category || 'text',
        ...shareWindow(listedTokens ?? guessedTokens, mostOutputTokens ?? UNKNOWN_OUTPUT_TOKENS),
        ...(listedTokens === undefined && { windowGuess: isHere ? 'nearby' : 'remote' }),
        readsDocuments: listOf(recordOf(model.architecture).input_modalities).includes('file'),
        ...(mostOutputTokens !== undefined && { mostOutputTokens }),
        isRuntimeAvailable: obstacle === null,
        ...(obstacle !== null && { runtimeStatus: inSystemLanguage(obstacle) }),
      };
    });
  });
}

/** The first model of the user's providers that answers. */
export const findAnswering = (providers: readonly StoredProvider[]): CatalogModel | undefined =>
  listConfiguredModels(providers).find(({ isRuntimeAvailable }) => isRuntimeAvailable);
