/*
 * Sends JSON requests to the control plane in the cloud on behalf of a window. Both get and post
 * end in portalJson, which first obtains a token through the window's hub and then makes the
 * request with it. Failures are thrown, and a successful answer comes back as a record.
 */
import { Failure } from '../../../shared/api/failure';
import { type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import type { DaemonRpc } from './handler_ports';

/** Nobody can own an address under `.invalid`, so no token goes astray while the service has none of its own. */
const BUILT_IN_API_URL = 'https://api.tessarin.invalid';

type Environment = Readonly<Record<string, string | undefined>>;

/** The maker's service outside, which knows the user by a token that the daemon issues for each request. */
export class CloudControlPlane {
  constructor(
    private readonly rpc: Pick<DaemonRpc, 'requireHub'>,
    private readonly environment: Environment,
  ) {}

  get(binding: WindowBinding, path: string): Promise<JsonRecord> {
    return this.portalJson(binding, path, { method: 'GET' });
  }

  post(binding: WindowBinding, path: string, body: unknown): Promise<JsonRecord> {
    // A missing or null body is sent as {}, so a POST carries valid JSON and its content type even
    // without data.
    return this.portalJson(binding, path, { method: 'POST', body: JSON.stringify(body ?? {}) });
  }

  private get portalApiBase(): string {
    // A blank setting counts as none. One slash at the end is removed, because the path is joined
    // on with a slash of its own: a base ending in '/v1/' becomes '/v1'.
    return (this.environment.TESSARIN_API_BASE_URL?.trim() || BUILT_IN_API_URL).replace(/\/$/, '');
  }

  private async desktopPortalToken(binding: WindowBinding): Promise<string> {
    const hub = await this.rpc.requireHub(binding);
    const identity = recordOf(await hub.invoke('GetGoogleIdentityStatusAsync', {}));
    // The sign-in is checked before a token is asked for, so a user who isn't signed in gets this
    // message and not the one about a missing token.
    if (identity.eventType !== 'success') throw new Error('Google identity required for cloud bind.');
    const answer = recordOf(await hub.invoke('GetGoogleIdentityDesktopTokenAsync', {}));
    const token = textOf(answer, 'token', 'desktopToken', 'accessToken');
    if (token === '') throw new Error('Google identity desktop token is unavailable.');
    return token;
  }

  private async portalJson(
    binding: WindowBinding,
    path: string,
    request: { method: 'GET' | 'POST'; body?: string },
  ): Promise<JsonRecord> {
    // The token is awaited while the arguments are built, so nothing is sent if it can't be had.
    // The path goes in unescaped; callers have to encode its variable parts.
    const response = await fetch(`${this.portalApiBase}/api/control/${path}`, {
      ...request,
      headers: {
        Authorization: `Bearer ${await this.desktopPortalToken(binding)}`,
        ...(request.body !== undefined && { 'Content-Type': 'application/json' }),
      },
    });
    const { ok, status } = response;
    // The status travels in the error as data too, so a caller can tell 404 from 500 without
    // parsing the message.
    if (!ok) throw new Failure(`Cloud control plane request failed (${status}).`, { status });
    // Status 204 has no body, and parsing one would throw.
    return status === 204 ? {} : recordOf(await response.json());
  }
}
