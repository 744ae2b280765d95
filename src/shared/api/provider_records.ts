import type { ModelServiceTier } from './model_records';

/** They stand for a key or a token that is there and never shown. */
export const API_KEY_MASK = 'sk-••••';
export const TOKEN_MASK = 'token ••••';

/** One entry of a provider's model catalog; members of the upstream service are carried along. */
export interface ProviderModelObject {
  id: string;
  displayName?: string;
  name?: string;
  category?: string;
  protocol?: string;
  /** The older name of `protocol`. */
  wireProtocol?: string;
  workflowId?: string;
  parameterMappings?: { param: string; nodeId: string; fieldName: string }[];
  source?: string;
  /** As the model's service tells it. */
  ownedBy?: string;
  /** The paths at which the service answers for the model. */
  nativeEndpoints?: string[];
  supportedReasoningEfforts?: string[] | null;
  serviceTiers?: ModelServiceTier[];
  [member: string]: unknown;
}

/** The account's key never leaves the host; `maskedKey` tells that there is one. */
export interface ProviderAccount {
  accountId: string;
  alias?: string;
  maskedKey?: string;
  authType?: 'oauth' | 'api_key';
  enabled?: boolean;
  preferred?: boolean;
  isDefault?: boolean;
  baseUrl?: string;
  proxy?: string;
}

/** A configured provider instance, joined with what its driver says. */
export interface ProviderRecord {
  name: string;
  /** Whoever still calls it so means this provider. */
  formerNames?: string[];
  displayName: string | null;
  type: string;
  providerType: string;
  driverKey?: string;
  extensionPackage?: string;
  officialProvider?: string;
  protocols: string[];
  icon?: string;
  baseUrl?: string;
  proxy?: string;
  /** The ids of `modelObjects`. */
  models: string[];
  modelObjects: ProviderModelObject[];
  credentialStatus: 'configured' | 'expired' | 'not_configured';
  loginStatus: 'logged_in' | 'not_logged_in' | 'login_expired' | null;
  authType: 'oauth' | 'api_key' | 'none';
  supportsDeviceFlow: boolean;
  isCustom: boolean;
  enabled: boolean;
  routingStrategy: string | null;
  supportsQuota: boolean;
  isLocal: boolean;
  groupCategory: string | null;
  accounts?: ProviderAccount[];
}

/** A kind of provider, as an extension declares it. */
export interface ProviderDriverSpec {
  id?: string;
  driverKey?: string;
  name?: string;
  aliases?: string[];
  brandKey?: string;
  /** `api_key`, `token`, `oauth` or `none`. */
  authType?: string;
  defaultBaseUrl?: string;
  fixedBaseUrl?: boolean;
  placeholderKey?: string;
  description?: string;
  apiDocsUrl?: string;
  defaultProtocols?: string[];
  capabilities?: string[];
  presetModels?: ProviderModelObject[];
  isLocal?: boolean;
  selfConfiguredModels?: boolean;
  configMode?: string;
  groupCategory?: string;
  extensionPackage?: string;
  /** The tool that reads the quota; without one there is none to read. */
  quotaTool?: string;
  [member: string]: unknown;
}

export interface ProviderProxyInput {
  providerName: string;
  /** Blank or null clears it. */
  proxy?: string | null;
}

export interface ProviderToggleInput {
  providerName: string;
  enabled: boolean;
}

/** A new key of an account travels only in this direction. */
export type ProviderAccountInput = ProviderAccount & { key?: string };

/** Members that are left out keep their stored value. */
export interface ProviderSaveInput extends Partial<Omit<ProviderRecord, 'accounts' | 'proxy'>> {
  name: string;
  /** Null clears it. */
  proxy?: string | null;
  /** When the provider is renamed. */
  originalName?: string;
  key?: string;
  accounts?: ProviderAccountInput[];
}

export interface ProviderSaveResult {
  success: boolean;
  name?: string;
  requiresRestart: boolean;
  errorMessage?: string;
}

export interface ProviderTestInput {
  providerName?: string;
  baseUrl?: string;
  key?: string;
  proxy?: string;
  protocols?: string[];
  modelObjects?: ProviderModelObject[];
}

/** The action of the event by which the daemon says that it has found a provider's first models by itself. */
export const MODELS_FOUND = 'provider.models.found';

/**
 * Why a service didn't pass: it refused the key, nobody answered, what answered is no such service, nobody here knows who
 * has made its certificate, or that is somebody else's or not valid now.
 */
export type ProviderTestFailure = 'key' | 'down' | 'foreign' | 'certificate' | 'unsafe';

export interface ProviderTestResult {
  success: boolean;
  /** Absent when the daemon doesn't know it. */
  cause?: ProviderTestFailure;
  /** The service's real address, when it wasn't quite the one that was asked. */
  baseUrl?: string;
  /** The origin of somebody else to whom the service sends its callers. */
  movedTo?: string;
  latencyMs: number;
  models?: string[];
  modelObjects?: ProviderModelObject[];
  errorMessage?: string;
}

export interface CodexImportResult {
  success: boolean;
  errorMessage?: string;
  accountId?: string;
  alias?: string;
  key?: string;
  maskedKey?: string;
  authType?: 'oauth' | 'api_key';
}

export interface SettingsMigrationResult {
  success?: boolean;
  errorMessage?: string;
}

export interface ProviderQuotaInput {
  instanceName: string;
  accountId?: string;
}

interface QuotaWindow {
  remainingPercent?: number;
}

/** The daemon's figures for a provider or for one of its accounts. */
export interface ProviderQuota {
  providerName?: string;
  accountId?: string;
  allowed?: boolean;
  limitReached?: boolean;
  supportStatus?: string;
  statusMessage?: string;
  observedAtUnixMs?: number;
  balance?: {
    credits?: number;
    unit?: string;
    remainPoint?: number;
    cashBalance?: number | string;
    totalBalance?: number | string;
    currency?: string;
  };
  shortTermWindow?: QuotaWindow;
  weeklyWindow?: QuotaWindow;
  monthlyWindow?: QuotaWindow;
  accountQuotas?: ProviderQuota[];
}

export interface ProviderPanelInput {
  driverId: string;
  providerInstanceId: string;
  entry?: string;
}

export interface ProviderPanelAsset {
  entry: string;
  contentType: string;
  html: string;
}

export interface ProviderPanelActionInput {
  driverId: string;
  providerInstanceId: string;
  action: string;
  /** Whatever the panel sends to its own extension. */
  payload?: unknown;
}
