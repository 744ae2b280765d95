import { isRecord, parseRecord } from '../../../shared/api/json_record';
import type { ProjectResourceReadResult, ProjectResourceSibling } from '../../../shared/api/resource_records';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { type HttpExchange, logEvent, logHttpExchange, newRequestId } from '../../common/logger';
import type { DaemonRpc } from './handler_ports';

export const MAX_RESOURCE_BYTES = 52_428_800;
export const MAX_PROJECT_RESOURCE_SIBLINGS = 500;
const FIRST_CAPACITY_BYTES = 65_536;

/** What the page asks for: checked ids and path, and the optional ids as the page gave them. */
export interface ResourceScope {
  projectId: string;
  path: string;
  sessionId?: unknown;
  turnId?: unknown;
  spaceId?: unknown;
}

export interface ProjectResourceInspection {
  resolvedPath: string | null;
  siblings: ProjectResourceSibling[];
}

export function refuseLargeResource(size?: number): ProjectResourceReadResult {
  const detail = size === undefined ? '' : ` (size: ${size})`;
  return {
    ok: false,
    errorCode: 'PAYLOAD_TOO_LARGE',
    message: `Resource exceeds ${MAX_RESOURCE_BYTES} byte limit${detail}`,
  };
}

const textIn = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined);

/** The whole body in one buffer, or nothing when it grows past the limit. */
async function readBody(
  body: ReadableStream<Uint8Array>,
  declaredLength: number,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  let buffer = new Uint8Array(declaredLength > 0 ? declaredLength : FIRST_CAPACITY_BYTES);
  let total = 0;
  const reader = body.getReader();
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    const start = total;
    total += part.value.byteLength;
    if (total > MAX_RESOURCE_BYTES) {
      await reader.cancel();
      return undefined;
    }
    if (total > buffer.byteLength) {
      let capacity = buffer.byteLength;
      while (capacity < total) capacity = Math.min(Math.ceil(capacity * 1.5), MAX_RESOURCE_BYTES);
      const larger = new Uint8Array(capacity);
      larger.set(buffer.subarray(0, start));
      buffer = larger;
    }
    buffer.set(part.value, start);
  }
  return buffer.byteLength === total ? buffer : buffer.slice(0, total);
}

function readSibling(value: unknown): ProjectResourceSibling | undefined {
  if (!isRecord(value)) return undefined;
  const { name, path } = value;
  const isUsable = (text: unknown): text is string =>
    typeof text === 'string' && text.trim() !== '' && !text.includes('\0');
  if (!isUsable(name) || !isUsable(path) || name.startsWith('.')) return undefined;
  const size = typeof value.sizeBytes === 'number' ? value.sizeBytes : value.size_bytes;
  const isSize = typeof size === 'number' && Number.isFinite(size) && size >= 0;
  return { name, path, sizeBytes: isSize ? Math.trunc(size) : 0 };
}

export function readInspectPayload(body: unknown): ProjectResourceInspection {
  const record = isRecord(body) ? body : {};
  const listed = Array.isArray(body) ? body : record.siblings;
  const siblings: ProjectResourceSibling[] = [];
  for (const entry of Array.isArray(listed) ? listed : []) {
    const sibling = readSibling(entry);
    if (sibling) siblings.push(sibling);
    if (siblings.length >= MAX_PROJECT_RESOURCE_SIBLINGS) break;
  }
  const resolved = [record.resolvedPath, record.resolved_path].find((path) => typeof path === 'string');
  const path = typeof resolved === 'string' ? resolved.trim() : '';
  return { resolvedPath: path === '' || path.includes('\0') ? null : path, siblings };
}

/** Resources that only the daemon can resolve, or that are not on this disk. */
export class DaemonResources {
  constructor(private readonly rpc: Pick<DaemonRpc, 'requireHub'>) {}

  async read(binding: WindowBinding, scope: ResourceScope): Promise<ProjectResourceReadResult> {
    const { response, requestId, log } = await this.post(binding, 'read', 'ReadProjectResource', scope);
    if (!response.ok) {
      const text = await response.text().catch(() => '');
      log({ status: response.status, error: text.slice(0, 300) });
      const refusal = parseRecord(text);
      const status = response.statusText || `HTTP ${response.status}`;
      return {
        ok: false,
        errorCode: textIn(refusal?.errorCode) ?? `HTTP_${response.status}`,
        message: textIn(refusal?.message) ?? (text !== '' && !isJson(text) ? text.slice(0, 200) : status),
      };
    }
    const declaredLength = Number.parseInt(response.headers.get('content-length') ?? '', 10);
    if (declaredLength > MAX_RESOURCE_BYTES) {
      await response.body?.cancel();
      return refuseLargeResource(declaredLength);
    }
    const bytes = response.body ? await readBody(response.body, declaredLength) : new Uint8Array();
    if (!bytes) return refuseLargeResource();
    const mime = response.headers.get('content-type') ?? 'application/octet-stream';
    log({ status: response.status });
    logEvent('debug', 'resource', 'resource loaded', { requestId, ...scope, mime, bytes: bytes.byteLength });
    return { ok: true, mime, etag: response.headers.get('etag') ?? '', bytes };
  }

  /** Null on every failure. */
  async inspect(binding: WindowBinding, scope: ResourceScope): Promise<ProjectResourceInspection | null> {
    try {
      const { response, log } = await this.post(binding, 'inspect', 'InspectProjectResource', scope);
      if (!response.ok) {
        log({ status: response.status, error: (await response.text()).slice(0, 300) });
        return null;
      }
      const body: unknown = await response.json().catch(() => undefined);
      log({ status: response.status });
      return readInspectPayload(body);
    } catch {
      return null;
    }
  }

  private async post(binding: WindowBinding, action: string, method: string, scope: ResourceScope) {
    await this.rpc.requireHub(binding);
    const { daemonUrl, token } = binding.connection;
    const requestId = newRequestId('resource');
    const url = `${daemonUrl.replace(/\/$/, '')}/api/v1/projects/resources/${action}`;
    const startedAt = Date.now();
    const response = await fetch(url, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${token}`,
        'Content-Type': 'application/json',
        'x-request-id': requestId,
      },
      body: JSON.stringify(scope),
    });
    const log = (outcome: HttpExchange) =>
      logHttpExchange('resource', {
        requestId,
        method,
        url,
        durationMs: Date.now() - startedAt,
        ...outcome,
      });
    return { response, requestId, log };
  }
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}
