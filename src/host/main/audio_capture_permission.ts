import type { OutgoingRequest, PermissionRequest, SessionPort } from '../../platform/session_port';
import type { WindowBinding } from '../bizservice/window/window_binding';

type AddressCheck = (url: string) => boolean;

const FILE_ORIGINS = ['null', 'file://', 'file:///'];

/** Whether an origin that the platform names is the origin of the page's address. */
function isTrustedSecurityOrigin(contentsUrl: string, otherOrigin: string | undefined): boolean {
  if (!otherOrigin) return true;
  if (!URL.canParse(contentsUrl)) return false;
  const contents = new URL(contentsUrl);
  // Pages from files have no origin of their own, so the platform names it in several ways.
  if (contents.protocol === 'file:')
    return FILE_ORIGINS.includes(otherOrigin) || otherOrigin.startsWith('file:');
  return URL.canParse(otherOrigin) && new URL(otherOrigin).origin === contents.origin;
}

/** The microphone alone, for the main frame of an own page. */
function allowMediaPermission(request: PermissionRequest, isTrustedUrl: AddressCheck): boolean {
  const url = request.page?.url || request.requestingUrl;
  const mediaTypes = request.mediaTypes ?? [];
  return (
    request.permission === 'media' &&
    request.isMainFrame &&
    mediaTypes.length > 0 &&
    mediaTypes.every((type) => type === 'audio') &&
    isTrustedUrl(url) &&
    isTrustedSecurityOrigin(url, request.securityOrigin)
  );
}

/** Further rights of an own page's main frame: to copy, and to show an image or a video on the whole screen. */
const PLAIN_PERMISSIONS = ['clipboard-sanitized-write', 'fullscreen'];

export function registerAudioCapturePermission(session: SessionPort, isTrustedUrl: AddressCheck): void {
  const createRule =
    (tag: string, describeMedia: (types: string[]) => string) => (request: PermissionRequest) => {
      const url = request.page?.url || request.requestingUrl;
      if (PLAIN_PERMISSIONS.includes(request.permission)) return request.isMainFrame && isTrustedUrl(url);
      const isAllowed = allowMediaPermission(request, isTrustedUrl);
      console.log(
        `[${tag}] permission=${request.permission} allowed=${isAllowed} isMainFrame=${request.isMainFrame} ${describeMedia(request.mediaTypes ?? [])} url=${url} origin=${request.securityOrigin}`,
      );
      return isAllowed;
    };
  session.setPermissionRequestRule(
    createRule('AUDIO_PERMISSION_REQUEST', (types) => `mediaTypes=${JSON.stringify(types)}`),
  );
  session.setPermissionCheckRule(createRule('AUDIO_PERMISSION_CHECK', ([type]) => `mediaType=${type}`));
}

const ARTIFACT_PATH = '/api/v1/tasks/artifact';

/** Pages show task artifacts by plain addresses; the daemon wants its token, which pages never get. */
export function authorizeTaskArtifact(
  session: SessionPort,
  getBindings: () => Iterable<WindowBinding>,
): void {
  session.setLoopbackHeaderRule(({ url, headers }: OutgoingRequest) => {
    if (!URL.canParse(url)) return headers;
    const { origin, pathname } = new URL(url);
    if (pathname !== ARTIFACT_PATH) return headers;
    for (const { connection } of getBindings()) {
      if (!connection.token || !URL.canParse(connection.daemonUrl)) continue;
      if (new URL(connection.daemonUrl).origin === origin)
        return { ...headers, Authorization: `Bearer ${connection.token}` };
    }
    return headers;
  });
}
