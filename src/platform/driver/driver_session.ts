import type { CDPSession, Protocol } from 'puppeteer-core';
import type { PagePort } from '../page_port';
import type { Cookie, OutgoingRequest, PermissionRequest, SessionPort } from '../session_port';

type PermissionRule = (request: PermissionRequest) => boolean;
type PermissionType = Protocol.Browser.PermissionType;

const MEDIA_PERMISSIONS: Record<string, PermissionType> = { audio: 'audioCapture', video: 'videoCapture' };
/** Without it a page could not fetch large byte arrays from the host. */
const ALWAYS_GRANTED: PermissionType[] = ['loopbackNetwork', 'localNetworkAccess'];

interface DriverSessionOptions {
  getRoot(): Promise<CDPSession>;
  getCookies(url: string): Promise<Cookie[]>;
}

/**
 * The rules of one partition. Its storage is that of the browser's one profile, which all partitions share:
 * one that needs its own needs a browser context of its own first.
 *
 * The browser takes permissions as settings of an origin and asks nobody later. So the rules are asked when a
 * page has appeared and when it wants the microphone or a camera; every other permission is refused.
 */
export class DriverSession implements SessionPort {
  private requestRule: PermissionRule = () => false;
  private checkRule: PermissionRule = () => false;
  private headerRule: ((request: OutgoingRequest) => Record<string, string>) | undefined;
  private readonly granted = new Map<string, Set<PermissionType>>();

  constructor(
    readonly partition: string | undefined,
    private readonly options: DriverSessionOptions,
  ) {}

  setPermissionRequestRule(rule: PermissionRule): void {
    this.requestRule = rule;
  }

  setPermissionCheckRule(rule: PermissionRule): void {
    this.checkRule = rule;
  }

  setLoopbackHeaderRule(rule: (request: OutgoingRequest) => Record<string, string>): void {
    this.headerRule = rule;
  }

  getCookies(url: string): Promise<Cookie[]> {
    return this.options.getCookies(url);
  }

  /** Settles what a page may do that has just appeared. */
  async admitPage(page: PagePort, origin: string): Promise<void> {
    const request = { page, isMainFrame: true, requestingUrl: page.url, securityOrigin: origin };
    const granted = new Set(ALWAYS_GRANTED);
    if (this.checkRule({ ...request, permission: 'clipboard-sanitized-write' }))
      granted.add('clipboardSanitizedWrite');
    if (this.checkRule({ ...request, permission: 'media', mediaTypes: ['audio'] }))
      granted.add('audioCapture');
    await this.grant(origin, granted);
  }

  /** Decides about a page's request for the microphone or a camera. */
  async admitMedia(page: PagePort, origin: string, mediaTypes: string[]): Promise<void> {
    const isAllowed = this.requestRule({
      permission: 'media',
      page,
      isMainFrame: true,
      requestingUrl: page.url,
      securityOrigin: origin,
      mediaTypes,
    });
    const granted = new Set(this.granted.get(origin) ?? ALWAYS_GRANTED);
    for (const type of mediaTypes) {
      const permission = MEDIA_PERMISSIONS[type];
      if (permission && isAllowed) granted.add(permission);
      else if (permission) granted.delete(permission);
    }
    await this.grant(origin, granted);
  }

  /** Answers the headers for a request, or nothing when it may leave as it is. */
  ruleHeaders({ url, method, headers }: Protocol.Network.Request): Record<string, string> | undefined {
    if (!this.headerRule || !/^http:\/\/(127\.0\.0\.1|localhost)[:/]/.test(url)) return undefined;
    const ruled = this.headerRule({ url, method, headers: { ...headers } });
    const isChanged =
      Object.keys(ruled).length !== Object.keys(headers).length ||
      Object.entries(ruled).some(([name, value]) => headers[name] !== value);
    return isChanged ? ruled : undefined;
  }

  private async grant(origin: string, granted: Set<PermissionType>): Promise<void> {
    this.granted.set(origin, granted);
    const root = await this.options.getRoot();
    // Refuses everything else at once.
    await root.send('Browser.grantPermissions', { origin, permissions: [...granted] });
  }
}
