/*
 * Shapes the daemon's answers about providers, their accounts, drivers, quotas and test results.
 * The model shape is shared by providers, driver presets and test results, and takes its tuning
 * members from the model shapes. A provider gets many fallbacks, so that readers can do without
 * checks, whereas a driver and a quota mostly have members that may be missing.
 */
import type {
  ProviderAccount,
  ProviderDriverSpec,
  ProviderModelObject,
  ProviderQuota,
  ProviderRecord,
  ProviderSaveResult,
  ProviderTestResult,
  SettingsMigrationResult,
} from '../../../shared/api/provider_records';
import { tuningMembers } from './model_shapes';
import { each, flag, list, number, oneOf, record, required, type Shape, text } from './record_shape';

const name = required(text, '');
const texts = list(text);
const no = required(flag, false);

/**
 * Lists of these models are keyed by id, and their parameter mappings by param, so an entry whose
 * key is empty never reaches the reader.
 */
const providerModel = record<ProviderModelObject>({
  id: name,
  ...each(
    text,
    'displayName',
    'name',
    'category',
    'protocol',
    'wireProtocol',
    'workflowId',
    'source',
    'ownedBy',
  ),
  ...tuningMembers,
  nativeEndpoints: texts,
  parameterMappings: list(record({ param: name, nodeId: name, fieldName: name }), 'param'),
});

const account = record<ProviderAccount>({
  accountId: name,
  ...each(text, 'alias', 'maskedKey', 'baseUrl', 'proxy'),
  authType: oneOf('oauth', 'api_key'),
  ...each(flag, 'enabled', 'preferred', 'isDefault'),
});

/**
 * The fallbacks also catch words that aren't known: a credentialStatus of 'broken' becomes
 * 'not_configured', and an authType of 'saml' becomes 'api_key'. A provider counts as enabled
 * unless it says false. The empty arrays are one shared instance for all providers that lack them,
 * so don't change them in place. Accounts has no fallback and may be undefined.
 */
export const provider = record<ProviderRecord>({
  ...each(name, 'name', 'type', 'providerType'),
  ...each(required(text, null), 'displayName', 'routingStrategy', 'groupCategory'),
  ...each(text, 'driverKey', 'extensionPackage', 'officialProvider', 'icon', 'baseUrl', 'proxy'),
  ...each(required(texts, []), 'protocols', 'models'),
  formerNames: texts,
  modelObjects: required(list(providerModel, 'id'), []),
  credentialStatus: required(oneOf('configured', 'expired', 'not_configured'), 'not_configured'),
  loginStatus: required(oneOf('logged_in', 'not_logged_in', 'login_expired'), null),
  authType: required(oneOf('oauth', 'api_key', 'none'), 'api_key'),
  ...each(no, 'supportsDeviceFlow', 'isCustom', 'supportsQuota', 'isLocal'),
  enabled: required(flag, true),
  accounts: list(account, 'accountId'),
});

/**
 * Here authType is any text, so a word that a provider's own authType would not accept survives in
 * its driver.
 */
export const driver = record<ProviderDriverSpec>({
  ...each(
    text,
    'id',
    'driverKey',
    'name',
    'brandKey',
    'authType',
    'defaultBaseUrl',
    'placeholderKey',
    'description',
    'apiDocsUrl',
    'configMode',
    'groupCategory',
    'extensionPackage',
    'quotaTool',
  ),
  ...each(texts, 'aliases', 'defaultProtocols', 'capabilities'),
  ...each(flag, 'fixedBaseUrl', 'isLocal', 'selfConfiguredModels'),
  presetModels: list(providerModel, 'id'),
});

/**
 * An answer that doesn't say it succeeded counts as failed.
 */
export const providerSaveResult = record<ProviderSaveResult>({
  ...each(no, 'success', 'requiresRestart'),
  ...each(text, 'name', 'errorMessage'),
});

export const providerTestResult = record<ProviderTestResult>({
  success: no,
  cause: oneOf('key', 'down', 'foreign'),
  ...each(text, 'baseUrl', 'movedTo', 'errorMessage'),
  latencyMs: required(number, 0),
  models: texts,
  modelObjects: list(providerModel, 'id'),
});

/**
 * The percentage isn't held to a range: 140 stays 140.
 */
const window = record({ remainingPercent: number });
/**
 * The number has to be tried first, since text would turn 12.5 into '12.5'. An amount sent as a
 * string stays a string, so readers have to handle both.
 */
const amount = (claimed: unknown) => number(claimed) ?? text(claimed);
/**
 * The type is written out because the shape refers to itself, which the compiler can't infer. The
 * arrow around the inner quota is needed too: the constant has no value yet while its members are
 * being built, and the arrow looks it up only when an answer is shaped.
 */
export const quota: Shape<ProviderQuota | undefined> = record<ProviderQuota>({
  ...each(text, 'providerName', 'accountId', 'supportStatus', 'statusMessage'),
  ...each(flag, 'allowed', 'limitReached'),
  observedAtUnixMs: number,
  balance: record({
    ...each(number, 'credits', 'remainPoint'),
    ...each(text, 'unit', 'currency'),
    ...each(amount, 'cashBalance', 'totalBalance'),
  }),
  ...each(window, 'shortTermWindow', 'weeklyWindow', 'monthlyWindow'),
  accountQuotas: list((claimed) => quota(claimed)),
});

export const migrationResult = record<SettingsMigrationResult>({ success: flag, errorMessage: text });
