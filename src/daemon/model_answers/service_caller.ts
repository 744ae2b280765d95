import type { AnsweringProtocol, HearPiece, ModelReply, ModelRequest } from '../model_client/model_request';
import { ANSWERING_PROTOCOLS } from '../model_client/model_request';
import type { ModelCandidate } from '../models/choose_model';
import type { ProviderStore } from '../providers/provider_store';
import { Refusal } from '../server/refusal';

type Question = Pick<ModelRequest, 'instructions' | 'messages' | 'functions' | 'retries' | 'signal'>;

function protocolOf({ model }: ModelCandidate): AnsweringProtocol {
  return ANSWERING_PROTOCOLS.find((protocol) => protocol === model.wireProtocol) ?? 'openai-compatible';
}

/** Asks the service behind a model as its provider's settings say. */
export async function askService(
  providers: ProviderStore,
  candidate: ModelCandidate,
  question: Question,
  hear: HearPiece,
): Promise<ModelReply> {
  const { model, reasoningEffort, serviceTier } = candidate;
  const provider = providers.find(model.providerInstanceId);
  if (!provider) throw new Refusal('not_found', `Provider not found: ${model.providerInstanceId}`);
  const key = provider.key ?? provider.accounts?.find((account) => account.key)?.key ?? null;
  // The client library is large, and most starts of the daemon never need it.
  const { askModel } = await import('../model_client/model_client');
  const reply = await askModel(
    {
      ...question,
      address: { baseUrl: provider.baseUrl ?? '', key, proxy: provider.proxy?.trim() || null },
      protocol: protocolOf(candidate),
      modelId: model.modelId,
      reasoningEffort,
      serviceTier,
    },
    hear,
  );
  // Some services repeat the key that they refuse.
  return reply.kind === 'failed' && key ? { ...reply, detail: reply.detail.replaceAll(key, '••••') } : reply;
}
