/*
 * Reads and inspects project resources through the daemon's HTTP API. Both operations go through
 * one private post, which waits for the hub, sends the scope as the JSON body and hands back the
 * unread answer with a log function bound to that request. The caller consumes the body and then
 * logs the outcome. A read turns refusals into coded results but lets connection errors reject,
 * while an inspection gives null for either.
 */
import { isRecord, listOf, parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { trimmed } from '../../../shared/api/json_value';
import type { ProjectResourceReadResult, ProjectResourceSibling } from '../../../shared/api/resource_records';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { isSuccess, readText } from '../../call/connect_rpc/connect_request';
import {
  daemonAddress,
  declaredLength,
  readBoundedBody,
  sendDaemonRequest,
} from '../../call/daemon_http/daemon_request';
import { type HttpExchange, logEvent, logHttpExchange, newRequestId } from '../../common/logger';
import type { DaemonRpc } from './handler_ports';

/**
 * 50 MiB, as 50 * 1024 * 1024.
 */
export const MAX_RESOURCE_BYTES = 52_428_800;
/**
 * Counts the neighbours that are kept, not the entries looked at, so skipped ones don't use it up.
 */
export const MAX_PROJECT_RESOURCE_SIBLINGS = 500;
const LOGGED_REFUSAL_LENGTH = 300;
const SHOWN_REFUSAL_LENGTH = 200;

/** The resource that a page asks for: checked ids and path, and the optional ids as the page gave them. */
export interface ResourceScope {
  /**
   * The whole scope is posted and logged as it stands, so a field added here goes to both places.
   */
  projectId: string;
  path: string;
  sessionId?: unknown;
  turnId?: unknown;
  spaceId?: unknown;
}

interface ProjectResourceInspection {
  resolvedPath: string | null;
  siblings: ProjectResourceSibling[];
}

/** A size of 0 is an unknown one. */
export function refuseLargeResource(size: number): ProjectResourceReadResult {
  // Reads "(size: 62914560)" for a resource announced as 60 MiB, and is left out where no size is
  // known.
  const detail = size === 0 ? '' : ` (size: ${size})`;
  return {
    ok: false,
    errorCode: 'PAYLOAD_TOO_LARGE',
    message: `Resource exceeds ${MAX_RESOURCE_BYTES} byte limit${detail}`,
  };
}

/**
 * Undefined means that the entry is skipped: one that isn't a record, has a blank name or path or
 * a NUL byte in either, or whose name starts with a dot. The name and path that pass are kept
 * untrimmed.
 */
function readSibling(value: unknown): ProjectResourceSibling | undefined {
  if (!isRecord(value)) return undefined;
  const { name, path } = value;
  const isUsable = (text: unknown): text is string =>
    typeof text === 'string' && text.trim() !== '' && !text.includes('\0');
  if (!isUsable(name) || !isUsable(path) || name.startsWith('.')) return undefined;
  // Takes either spelling, the camel case one first if it is a number. A missing, negative or
  // non-finite size doesn't cost the entry its place; it becomes 0, and fractions are cut, so 2.5
  // gives 2.
  const size = typeof value.sizeBytes === 'number' ? value.sizeBytes : value.size_bytes;
  const isSize = typeof size === 'number' && Number.isFinite(size) && size >= 0;
  return { name, path, sizeBytes: isSize ? Math.trunc(size) : 0 };
}

function readInspectPayload(body: unknown): ProjectResourceInspection {
  const record = recordOf(body);
  // The body may be the list of neighbours itself or a record that holds it under siblings.
  const listed = Array.isArray(body) ? body : record.siblings;
  const siblings: ProjectResourceSibling[] = [];
  for (const entry of listOf(listed)) {
    const sibling = readSibling(entry);
    if (sibling) siblings.push(sibling);
    if (siblings.length >= MAX_PROJECT_RESOURCE_SIBLINGS) break;
  }
  // The first spelling that holds a string is taken. A path that is blank after trimming or
  // contains a NUL byte ends up as null, without affecting the neighbours.
  const resolved = [record.resolvedPath, record.resolved_path].find((path) => typeof path === 'string');
  const path = trimmed(resolved);
  return { resolvedPath: path === '' || path.includes('\0') ? null : path, siblings };
}

/** Resources that only the daemon can resolve, or that are not on this disk. */
export class DaemonResources {
  constructor(private readonly rpc: Pick<DaemonRpc, 'requireHub'>) {}

  async read(binding: WindowBinding, scope: ResourceScope): Promise<ProjectResourceReadResult> {
    const { answer, requestId, log } = await this.post(binding, 'read', 'ReadProjectResource', scope);
    const { statusCode: status = 0, statusMessage, headers } = answer;
    if (!isSuccess(answer)) {
      const text = await readText(answer);
      log({ status, error: text.slice(0, LOGGED_REFUSAL_LENGTH) });
      const refusal = parseRecord(text);
      // A JSON refusal contributes its message field alone, so a record without one falls through
      // to the status line and its raw JSON isn't shown. Plain text is shown up to 200 characters,
      // while the log above keeps 300.
      const reason = refusal ? textOf(refusal, 'message') : text.slice(0, SHOWN_REFUSAL_LENGTH);
      return {
        ok: false,
        errorCode: textOf(refusal ?? {}, 'errorCode') || `HTTP_${status}`,
        message: reason || statusMessage || `HTTP ${status}`,
      };
    }
    const bytes = await readBoundedBody(answer, MAX_RESOURCE_BYTES);
    // No bytes means that the limit was exceeded. The headers are still at hand then, so the size
    // can be named if the daemon declared one.
    if (!bytes) return refuseLargeResource(declaredLength(answer));
    const mime = headers['content-type'] ?? UNKNOWN_MEDIA_TYPE;
    log({ status });
    logEvent('debug', 'resource', 'resource loaded', { requestId, ...scope, mime, bytes: bytes.byteLength });
    // Copies the buffer into a plain Uint8Array of its own, which may not be said of a Buffer that
    // is a view on a larger block of memory.
    return { ok: true, mime, etag: headers.etag ?? '', bytes: new Uint8Array(bytes) };
  }

  /** Null on every failure. */
  async inspect(binding: WindowBinding, scope: ResourceScope): Promise<ProjectResourceInspection | null> {
    // Covers the hub, the connection, reading and JSON.parse alike, so a caller needs no error
    // handling of its own but can't learn the reason from the result.
    try {
      const { answer, log } = await this.post(binding, 'inspect', 'InspectProjectResource', scope);
      const { statusCode: status } = answer;
      const text = await readText(answer);
      if (!isSuccess(answer)) {
        log({ status, error: text.slice(0, LOGGED_REFUSAL_LENGTH) });
        return null;
      }
      log({ status });
      return readInspectPayload(JSON.parse(text));
    } catch {
      return null;
    }
  }

  /**
   * Resolves as soon as the answer has begun, whatever its status. The caller must check the
   * status and read the body.
   */
  private async post(binding: WindowBinding, action: string, method: string, scope: ResourceScope) {
    await this.rpc.requireHub(binding);
    const { connection } = binding;
    // The same id goes to the daemon as x-request-id and into the log entries, which lets the two
    // sides be matched.
    const requestId = newRequestId('resource');
    const path = `/api/v1/projects/resources/${action}`;
    const url = daemonAddress(connection, path);
    const startedAt = performance.now();
    const answer = await sendDaemonRequest(connection, {
      method: 'POST',
      path,
      body: scope,
      headers: { 'x-request-id': requestId },
    });
    // The duration is taken when this is called, not when the answer begins. Callers that log
    // after reading the body therefore include the transfer in it.
    const log = (outcome: HttpExchange) => {
      const durationMs = Math.round(performance.now() - startedAt);
      logHttpExchange('resource', { requestId, method, url, durationMs, ...outcome });
    };
    return { answer, requestId, log };
  }
}
