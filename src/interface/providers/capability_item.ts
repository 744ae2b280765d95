/** One entry of the capabilities page. */
export interface CapabilityItem {
  id: string;
  /** The kind of record that it was made from; the page sorts by this, the id and the key. */
  category: string;
  key: string;
  title: string;
  summary: string;
  content: string;
  statusText: string;
  /** Whether agents can use it now; absent where nothing tells. */
  isReady?: boolean;
  /** Of a tool, as formatted JSON. */
  parametersSchema?: string;
  extensionPackage?: string;
  providerName?: string;
  providerType?: string;
  accountGroupKey?: string;
  accountInfo?: {
    providerId: string;
    accountId: string;
    accountAlias: string;
    baseUrl?: string;
    proxy?: string;
    authType: 'api_key' | 'oauth';
    isReady: boolean;
    enabled: boolean;
    credentialMasked?: string;
  };
  credentialMasked?: string;
  baseUrl?: string;
  proxy?: string;
}
