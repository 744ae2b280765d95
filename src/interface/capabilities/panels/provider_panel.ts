/*
 * Answers the messages by which an extension's panel reads its provider, saves a model's
 * configuration or runs an action. `createPanelRequests` builds one function that takes an unknown
 * message, looks up the method and turns its result or thrown error into a reply with the same id.
 * Each request fetches the descriptor anew and checks the panel's wishes against it before a
 * callback is called. The checks refuse by throwing a code, which the answering function catches
 * in one place.
 */
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { isNonBlankText, trimmed } from '../../../shared/api/json_value';
import type { ProviderPanelActionInput } from '../../../shared/api/provider_records';

export interface PanelModel {
  modelId: string;
  displayName: string;
  protocol: string;
  config: JsonRecord;
}

/** The provider that an extension's panel works on; the panel sees only the harmless part of it. */
export interface ProviderPanelDescriptor {
  driverId: string;
  providerInstanceId: string;
  entry: string;
  apiVersion: number;
  /** Tools that the driver lets its panel run. */
  actions: readonly string[];
  spaceId: string;
  sanitizedProvider: JsonRecord;
  models: readonly PanelModel[];
  selectedModelId: string | null;
  /** The keys that the panel may write in a model's configuration. */
  editableConfigKeys: readonly string[];
}

export interface PanelModelWrite {
  modelId: string;
  protocol: string;
  config: JsonRecord;
}

interface PanelSurroundings {
  /** Asked for with each request: the provider may have changed meanwhile. */
  getPanel(): ProviderPanelDescriptor;
  getLook(): { locale: string; theme: 'dark' | 'light' };
  saveModelConfig(write: PanelModelWrite): Promise<unknown>;
  invokeAction(input: ProviderPanelActionInput): Promise<unknown>;
}

/**
 * A list of what may pass: a field that is added to the provider record stays hidden from panels
 * until it is named here.
 */
const PROVIDER_FIELDS = [
  'name',
  'displayName',
  'driverKey',
  'businessType',
  'baseUrl',
  'protocols',
  'authType',
  'enabled',
  'groupCategory',
  'isLocal',
];
/**
 * Entries have to be in lower case, because a key is lowered before it is looked up: "apiKey" is
 * found as "apikey". The whole key is compared, not a part of it.
 */
const SECRET_CONFIG_KEYS = [
  'apikey',
  'api_key',
  'key',
  'accesstoken',
  'access_token',
  'secret',
  'token',
  'password',
  'credential',
];
/**
 * Compared with the length of the JSON text in characters, not bytes.
 */
const MAX_CONFIG_LENGTH = 64 * 1024;

/** Refuses a request with a code that panels are written against. */
function refuse(code: string): never {
  throw new Error(code);
}

/**
 * Copies one level only; nested values are still those of the record.
 */
const pick = (record: JsonRecord, isWanted: (key: string) => boolean): JsonRecord =>
  Object.fromEntries(Object.entries(record).filter(([key, value]) => value !== undefined && isWanted(key)));

/**
 * Without a protocol the id alone has to settle it. With "two" under "x" and "y", the id alone
 * finds both and is refused as ambiguous; the id with "y" finds one.
 */
function findModel({ models }: ProviderPanelDescriptor, { modelId, protocol }: JsonRecord): PanelModel {
  const wantedProtocol = trimmed(protocol);
  const [model, ...others] = models.filter(
    (candidate) =>
      candidate.modelId === trimmed(modelId) &&
      (wantedProtocol === '' || candidate.protocol === wantedProtocol),
  );
  if (!model) return refuse('MODEL_NOT_FOUND');
  return others.length > 0 ? refuse('MODEL_AMBIGUOUS') : model;
}

/**
 * An id in the request must match, or the request is refused. Without one it takes the selected
 * model if exactly one has that id, then the only model there is, and otherwise none, which is no
 * error.
 */
function findContextModel(panel: ProviderPanelDescriptor, payload: JsonRecord): PanelModel | undefined {
  if (trimmed(payload.modelId) !== '') return findModel(panel, payload);
  const { models, selectedModelId } = panel;
  const selected = models.filter(({ modelId }) => modelId === selectedModelId);
  if (selected.length === 1) return selected[0];
  return models.length === 1 ? models[0] : undefined;
}

/**
 * Returns the record itself once it has passed. Keys are checked before the size, so a forbidden
 * key is reported even in a config that is too large.
 */
function readConfig(config: unknown, editableKeys: readonly string[]): JsonRecord {
  if (!isRecord(config)) return refuse('INVALID_ARGUMENT');
  const entries = Object.entries(config);
  for (const [key, value] of entries) {
    if (!editableKeys.includes(key)) refuse('CONFIG_KEY_NOT_ALLOWED');
    // `JSON.stringify` would leave such a key out without a word.
    if (value === undefined) refuse('INVALID_ARGUMENT');
  }
  if (entries.length === 0) refuse('INVALID_ARGUMENT');
  let text: string;
  try {
    text = JSON.stringify(config);
  } catch {
    return refuse('INVALID_ARGUMENT'); // A record that holds itself.
  }
  return text.length > MAX_CONFIG_LENGTH ? refuse('CONFIG_TOO_LARGE') : config;
}

type Request = (payload: JsonRecord) => unknown;

/** Everything that an extension's panel can ask of the page. */
export function createPanelRequests({ getPanel, getLook, saveModelConfig, invokeAction }: PanelSurroundings) {
  const requests: Readonly<Record<string, Request | undefined>> = {
    getContext(payload) {
      const panel = getPanel();
      const model = findContextModel(panel, payload);
      // Without a model this is empty, and the reply then has no `config` at all.
      const config = pick(model?.config ?? {}, (key) => !SECRET_CONFIG_KEYS.includes(key.toLowerCase()));
      const { spaceId, driverId, providerInstanceId, editableConfigKeys } = panel;
      return {
        spaceId,
        driverId,
        providerInstanceId,
        ...getLook(),
        sanitizedProvider: pick(panel.sanitizedProvider, (key) => PROVIDER_FIELDS.includes(key)),
        models: panel.models.map(({ modelId, displayName, protocol }) => ({
          modelId,
          displayName: displayName.trim() || modelId,
          protocol,
        })),
        ...(model && { selectedModelId: model.modelId }),
        editableConfigKeys: [...editableConfigKeys],
        ...(Object.keys(config).length > 0 && { config }),
      };
    },

    async saveModelConfig(payload) {
      const panel = getPanel();
      const editableKeys = panel.editableConfigKeys.filter(isNonBlankText);
      if (editableKeys.length === 0) refuse('PANEL_WRITE_UNAVAILABLE');
      // Unlike reading, writing doesn't fall back to the selected model: the panel has to name its
      // target.
      if (trimmed(payload.modelId) === '') refuse('INVALID_ARGUMENT');
      const { modelId, protocol } = findModel(panel, payload);
      const write = { modelId, protocol, config: readConfig(payload.config, editableKeys) };
      // The callback may return its own result; when it gives null or undefined, the panel gets
      // back what was written, with the protocol that was found.
      return (await saveModelConfig(write)) ?? write;
    },

    invokeAction({ action: wanted, payload }) {
      const { actions, driverId, providerInstanceId } = getPanel();
      const action = trimmed(wanted);
      if (action === '' || !actions.includes(action)) refuse('ACTION_NOT_ALLOWED');
      return invokeAction({ driverId, providerInstanceId, action, payload: payload ?? null });
    },
  };

  /** The reply to a message of the panel; nothing for what is no request. */
  return async function answerPanel(message: unknown): Promise<JsonRecord | null> {
    if (!isRecord(message)) return null;
    const { id, method, payload } = message;
    // An id of 0 or an empty text is valid. Without a usable id a reply couldn't be matched to its
    // request, so none is sent.
    if (typeof id !== 'string' && typeof id !== 'number') return null;
    try {
      // `Object.hasOwn` keeps inherited names such as "constructor" from being called as requests.
      // An unknown name becomes the empty one, which has no entry and is refused.
      const name = typeof method === 'string' && Object.hasOwn(requests, method) ? method : '';
      const request = requests[name] ?? refuse('METHOD_NOT_ALLOWED');
      // Awaited inside the try, so a rejected callback becomes an error reply just like a thrown
      // code. A payload that isn't a record counts as an empty one.
      const result = await request(isRecord(payload) ? payload : {});
      return { id, result: result ?? null };
    } catch (error) {
      return { id, error: (error instanceof Error && error.message) || 'PANEL_REQUEST_FAILED' };
    }
  };
}

export type AnswerPanel = ReturnType<typeof createPanelRequests>;
