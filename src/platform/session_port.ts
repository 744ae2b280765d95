import type { PagePort } from './page_port';

export interface PermissionRequest {
  permission: string;
  page: PagePort | undefined;
  isMainFrame: boolean;
  requestingUrl: string;
  securityOrigin?: string;
  mediaTypes?: string[];
}

export interface OutgoingRequest {
  url: string;
  method: string;
  headers: Record<string, string>;
}

export interface Cookie {
  name: string;
  value: string;
}

/** The storage, permissions and network rules that all pages of one partition share. */
export interface SessionPort {
  readonly partition: string | undefined;
  /** Answers a page that asks for a permission. */
  setPermissionRequestRule(rule: (request: PermissionRequest) => boolean): void;
  /** Answers whether a page has a permission now. */
  setPermissionCheckRule(rule: (request: PermissionRequest) => boolean): void;
  /** Answers the headers with which a request to 127.0.0.1 or localhost leaves. */
  setLoopbackHeaderRule(rule: (request: OutgoingRequest) => Record<string, string>): void;
  getCookies(url: string): Promise<Cookie[]>;
}

export interface SessionsPort {
  readonly default: SessionPort;
  fromPartition(partition: string): SessionPort;
}
