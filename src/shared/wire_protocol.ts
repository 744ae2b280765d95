/*
 * Works out which protocol a model is spoken to in, from signs that are tried from the strongest
 * to the weakest. A model's id, category and declared protocol may settle it at once; then come
 * the provider's protocols, the model's endpoints, its owner, its id again and what was declared.
 * The tables of signs are ordered, and the first rule that matches wins.
 */
import { lowered, normalizedSet } from './api/json_value';
import type { ProviderDriverSpec } from './api/provider_records';

/**
 * The order is a preference: the first of these that the provider offers is taken when nothing
 * else decides.
 */
const PRIMARY_WIRE_PROTOCOLS = ['openai-responses', 'anthropic', 'gemini', 'openai-compatible', 'pellmora'];
const CHAT_WIRE_PROTOCOLS = ['openai-responses', 'anthropic', 'gemini', 'openai-compatible'];
const MEDIA_ONLY_PROTOCOLS = [
  'kie',
  'runninghub',
  'openai-images',
  'openai-audio',
  'xai-images',
  'xai-videos',
  'xai-tts',
];

/** Whether a service of these protocols has models to talk with, and can list them. */
export const listsChatModels = (protocols: readonly string[] = []): boolean =>
  protocols.some((protocol) => CHAT_WIRE_PROTOCOLS.includes(lowered(protocol)));

/** Owners whose models all speak the same protocol. */
const RESPONSES_OWNERS = ['codex', 'antigravity', 'openai'];

type ProtocolRule = readonly [protocol: string, pattern: RegExp];

/**
 * The order decides between several endpoints: a model with both /v1/chat/completions and
 * /v1/messages gets 'anthropic', whichever it lists first.
 */
const ENDPOINT_SIGNS: readonly ProtocolRule[] = [
  ['openai-responses', /\/v1\/responses|openai-responses/],
  ['anthropic', /\/v1\/messages|anthropic/],
  ['gemini', /gemini|\/v1beta/],
  ['openai-compatible', /\/v1\/chat\/completions|openai-compatible/],
  ['pellmora', /pellmora/],
];

const ID_SIGNS: readonly ProtocolRule[] = [
  ['anthropic', /claude|anthropic/],
  ['gemini', /gemini/],
  ['openai-responses', /codex\/|gpt-|\/gpt|group\//],
];

/** A model as providers describe it. */
export interface ProtocolModel {
  id: string;
  category?: unknown;
  protocol?: unknown;
  wireProtocol?: unknown;
  ownedBy?: string;
  nativeEndpoints?: readonly string[];
}

/**
 * Falls back to the other value when the first is no string or is empty; the empty text means that
 * neither says anything.
 */
const textOr = (value: unknown, other: unknown): string => {
  const text = typeof value === 'string' && value !== '' ? value : other;
  return typeof text === 'string' ? lowered(text) : '';
};

function isMediaOnlyProtocol(protocol: string, drivers: readonly ProviderDriverSpec[]): boolean {
  if (MEDIA_ONLY_PROTOCOLS.includes(protocol)) return true;
  const speaking = drivers.filter(
    ({ driverKey = '', defaultProtocols = [] }) =>
      lowered(driverKey) === protocol || normalizedSet(defaultProtocols).has(protocol),
  );
  // Without the check of the length, a protocol that no driver speaks would count as media-only,
  // since every() holds for an empty list. A driver that names no capabilities also speaks against
  // it.
  return (
    speaking.length > 0 &&
    speaking.every(
      ({ capabilities = [] }) => capabilities.length > 0 && !normalizedSet(capabilities).has('text'),
    )
  );
}

/** The protocol in which the daemon has to speak to a model. */
export function inferModelWireProtocol(
  model: ProtocolModel,
  providerProtocols: readonly string[] = [],
  drivers: readonly ProviderDriverSpec[] = [],
): string {
  const id = lowered(model.id);
  const declared = textOr(model.protocol, model.wireProtocol);
  if (id.includes('zarv') || textOr(model.category, '') === 'decision' || declared === 'pellmora') {
    return 'pellmora';
  }
  // A declared protocol outside the chat ones is final; a chat one is only a hint that endpoints,
  // owner and id can overrule.
  if (declared !== '' && !CHAT_WIRE_PROTOCOLS.includes(declared)) return declared;

  const offered = [...normalizedSet(providerProtocols)];
  const [firstOffered] = offered;
  // An empty offer has no first protocol and so skips this branch, which every() alone would let
  // it enter.
  if (firstOffered && offered.every((protocol) => isMediaOnlyProtocol(protocol, drivers))) {
    return declared || firstOffered;
  }

  // The service's own word weighs more than what somebody once declared.
  const endpoints = [...normalizedSet(model.nativeEndpoints ?? [])];
  const byEndpoint = ENDPOINT_SIGNS.find(([, pattern]) => endpoints.some((text) => pattern.test(text)));
  if (byEndpoint) return byEndpoint[0];
  // The owner counts only where no endpoints are listed; endpoints that match no sign leave the
  // choice to the id.
  if (endpoints.length === 0 && RESPONSES_OWNERS.includes(lowered(model.ownedBy))) {
    return 'openai-responses';
  }
  // The id beats the declaration: 'claude-x' declared as 'openai-compatible' still becomes
  // 'anthropic'.
  return (
    ID_SIGNS.find(([, pattern]) => pattern.test(id))?.[0] ??
    (declared || PRIMARY_WIRE_PROTOCOLS.find((protocol) => offered.includes(protocol)) || 'openai-compatible')
  );
}
