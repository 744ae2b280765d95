/*
 * Answers the page's requests for cutloom files by forwarding them to the daemon's HTTP routes.
 * Each handler normalises its input, waits for the hub, sends one request and turns the answer
 * into a record, null or a media result. The JSON resources share one request helper that rejects
 * on a refusal or a malformed body. Media differs: bad input and daemon refusals come back as
 * values with an error code, so the caller has to look at ok.
 */
import type { IncomingMessage } from 'node:http';
import { cutloomBridge } from '../../../shared/api/bridge/cutloom.bridge';
import {
  CUTLOOM_MEDIA_MAX_BYTES,
  CUTLOOM_PROJECT_FILE,
  CUTLOOM_STATUS_FILE,
  type CutloomMedia,
} from '../../../shared/api/cutloom_records';
import { Failure, messageOf } from '../../../shared/api/failure';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { isSuccess, readText } from '../../call/connect_rpc/connect_request';
import {
  declaredLength,
  queryOf,
  readBoundedBody,
  sendDaemonRequest,
} from '../../call/daemon_http/daemon_request';
import { normalizeCutloomRelativePath, normalizeCutloomTeamId } from '../dto/cutloom.dto';
import { describeDaemonFailure } from '../dto/daemon_refusal.dto';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

const ROUTE = '/api/v1/cutloom';

const failure = (errorCode: string, message: string): CutloomMedia => ({ ok: false, errorCode, message });
const tooLarge = (detail = '') =>
  failure('PAYLOAD_TOO_LARGE', `Cutloom media exceeds ${CUTLOOM_MEDIA_MAX_BYTES} byte limit${detail}.`);

/**
 * Words for a refused request, taken from the body where it can be read. A body that breaks off
 * counts as empty, so the status line still gives a message and the read error doesn't hide the
 * refusal.
 */
async function describe(answer: IncomingMessage): Promise<string> {
  const text = await readText(answer).catch(() => '');
  return describeDaemonFailure(text, answer.statusMessage || `HTTP ${answer.statusCode}`);
}

/** A clip as the page can take it; only a daemon that doesn't answer at all is a failure of the request. */
async function readMedia(answer: IncomingMessage, path: string): Promise<CutloomMedia> {
  const { statusCode, headers } = answer;
  if (statusCode === 404) {
    // The body isn't wanted, but Node keeps the socket busy until the response is consumed, so it
    // is drained.
    answer.resume();
    return failure('NOT_FOUND', `Cutloom media not found: ${path}`);
  }
  if (!isSuccess(answer)) {
    return failure(statusCode === 413 ? 'PAYLOAD_TOO_LARGE' : 'DAEMON_ERROR', await describe(answer));
  }
  // The declared length only serves the message. The limit itself is enforced while reading, since
  // a body may come without a length: one declared as 67108865 is named in the refusal, one that
  // merely grows too large is refused without a number.
  const declared = declaredLength(answer);
  const bytes = await readBoundedBody(answer, CUTLOOM_MEDIA_MAX_BYTES);
  if (!bytes) return tooLarge(declared > CUTLOOM_MEDIA_MAX_BYTES ? ` (declared: ${declared})` : '');
  return {
    ok: true,
    mime: headers['content-type'] ?? UNKNOWN_MEDIA_TYPE,
    byteLength: bytes.byteLength,
    dataBase64: bytes.toString('base64'),
  };
}

/** Files that the video editing of a project group has written into its folder. */
export function registerCutloomIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  /** Nothing when there is no such file, or an empty one. */
  const requestCutloomJson = async (
    binding: WindowBinding,
    resource: 'project' | 'status' | 'manifest',
    query: Record<string, string>,
  ): Promise<JsonRecord | null> => {
    // Comes before the connection is used; if the hub can't be had, this rejects and no HTTP
    // request goes out.
    await rpc.requireHub(binding);
    const path = `${ROUTE}/${resource}${queryOf(query)}`;
    const answer = await sendDaemonRequest(binding.connection, { path });
    if (answer.statusCode === 404) {
      answer.resume();
      return null;
    }
    if (!isSuccess(answer)) {
      // Carries the HTTP status along with the message, so that a caller can tell refusals apart
      // without parsing text.
      throw new Failure(await describe(answer), { status: answer.statusCode });
    }
    const text = await readText(answer);
    if (text.trim() === '') return null;
    let value: unknown;
    try {
      value = JSON.parse(text);
    } catch {
      throw new Error('Daemon returned invalid JSON for cutloom resource.');
    }
    // Arrays, numbers and a literal null are valid JSON but no record, and are refused here; '[]'
    // for a project is one such case.
    if (!isRecord(value)) throw new Error(`Daemon returned a non-object cutloom ${resource}.`);
    return value;
  };

  gate.handle(cutloomBridge.getCutloomProject, (binding, input) =>
    requestCutloomJson(binding, 'project', {
      teamId: normalizeCutloomTeamId(input),
      path: normalizeCutloomRelativePath(input, CUTLOOM_PROJECT_FILE),
    }),
  );
  gate.handle(cutloomBridge.getCutloomStatus, (binding, input) =>
    requestCutloomJson(binding, 'status', {
      teamId: normalizeCutloomTeamId(input),
      path: normalizeCutloomRelativePath(input, CUTLOOM_STATUS_FILE),
    }),
  );
  gate.handle(cutloomBridge.getCutloomManifest, async (binding, input) => {
    const teamId = normalizeCutloomTeamId(input);
    // A missing or empty manifest becomes an empty object, so the page gets both keys as null.
    // Each part is checked by itself: { project: {}, status: 'x' } keeps the project and makes the
    // status null.
    const { project, status } = (await requestCutloomJson(binding, 'manifest', { teamId })) ?? {};
    return { project: isRecord(project) ? project : null, status: isRecord(status) ? status : null };
  });
  gate.handle(cutloomBridge.getCutloomMedia, async (binding, input) => {
    let query: { teamId: string; path: string };
    // Only the normalising is inside the try. Its errors become an INVALID_ARGUMENT value, whereas
    // a failing hub or connection below still rejects. No default file is passed here, so a
    // missing path is an error.
    try {
      query = { teamId: normalizeCutloomTeamId(input), path: normalizeCutloomRelativePath(input) };
    } catch (error) {
      return failure('INVALID_ARGUMENT', messageOf(error));
    }
    await rpc.requireHub(binding);
    const answer = await sendDaemonRequest(binding.connection, { path: `${ROUTE}/media${queryOf(query)}` });
    // Passes the normalised path, so a NOT_FOUND message names what was really asked for.
    return readMedia(answer, query.path);
  });
}
