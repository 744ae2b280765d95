/*
 * Turns a refused call or a broken stream into a `Failure` with a readable message. The
 * constructor parses the raw detail once for its code and message, and keeps the text unparsed
 * beside them.
 */
import { Failure } from '../../../shared/api/failure';
import { parseRecord } from '../../../shared/api/json_record';
import { textOrUndefined } from '../../../shared/api/json_value';

interface RefusedCall {
  rpcMethod: string;
  status: number;
  /** The answer's body, or the error record of a stream's last frame, as received. */
  rawDetail: string;
  isStream: boolean;
}

/** The daemon refused a call or broke off a stream. */
export class ConnectRpcError extends Failure {
  override readonly name = 'ConnectRpcError';
  readonly serverMessage: string | undefined;
  readonly rpcMethod: string;
  readonly rawDetail: string;
  readonly isStream: boolean;

  constructor({ rpcMethod, status, rawDetail, isStream }: RefusedCall) {
    const detail = parseRecord(rawDetail);
    const code = textOrUndefined(detail?.code);
    const serverMessage = textOrUndefined(detail?.message);
    const prefix = isStream ? `${rpcMethod} stream failed:` : `Connect ${rpcMethod} failed:`;
    const codeLabel = code === undefined ? '' : ` [${code}]`;
    // For 'GetProjects', status 404 and `{"code":"not_found","message":"No project"}` this reads
    // "Connect GetProjects failed: HTTP 404 [not_found] No project". Without a message the raw
    // text takes its place, and trimming removes the space that an empty one leaves.
    super(`${prefix} HTTP ${status}${codeLabel} ${serverMessage ?? rawDetail}`.trim(), {
      status,
      code,
      explanation: serverMessage,
    });
    this.serverMessage = serverMessage;
    this.rpcMethod = rpcMethod;
    this.rawDetail = rawDetail;
    this.isStream = isStream;
  }
}
