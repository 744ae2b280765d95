import { listOf, recordOf } from './api/json_record';
import type { ProviderModelObject } from './api/provider_records';

/** Services list these beside the models that one can talk to, and often say nothing of what they are for. */
const OTHER_KINDS: readonly RegExp[] = [
  /embed|rerank|moderation|guard|minilm|paraphrase|\b(bge|gte|e5)-/i,
  /whisper|tts|speech|voice|audio|transcri|realtime|music/i,
  /image|dall-e|diffusion|flux|kolors|video|sora|\bveo|\bwan\d/i,
  // These only write on.
  /babbage|davinci|turbo-instruct/i,
];

/** Whether one can talk to the model, as its service tells in its own way; undefined where that decides nothing. */
function isToldToTalk({ type, capabilities, architecture, supportedGenerationMethods }: ProviderModelObject) {
  const abilities = recordOf(capabilities);
  const kind = String(abilities.type ?? type);
  if (/^(chat|llm|vlm)$/.test(kind)) return true;
  if (/embed|rerank|image|audio|moderation|speech|video|transcri/.test(kind)) return false;
  if (typeof abilities.completion_chat === 'boolean') return abilities.completion_chat;
  const outputs = listOf(recordOf(architecture).output_modalities);
  if (outputs.length > 0 && !outputs.includes('text')) return false;
  if (outputs.length === 1) return true;
  const methods = listOf(supportedGenerationMethods);
  return methods.length > 0 && !methods.includes('generateContent') ? false : undefined;
}

/** Whether one can talk to a model. What a user has declared counts for more than what its service and its name say. */
export function canTalk(model: ProviderModelObject): boolean {
  if (model.category && model.category !== 'text') return false;
  if (model.source === 'manual') return true;
  return isToldToTalk(model) ?? !OTHER_KINDS.some((kind) => kind.test(model.id));
}
