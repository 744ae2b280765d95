/*
 * Carries the host's traffic to the daemon over HTTP in three ways. A single call goes from
 * `invoke` through `call`, which sends, logs and checks it, to `mapRpcResult`. A stream with
 * arguments gets a request of its own, while streams without them share one event stream, whose
 * events `dispatchEvent` hands to the owner and then to the subscribers by name. `start` has to
 * see the daemon answer a probe before it opens the event stream, and `isStopped` keeps late
 * answers and new subscriptions from reviving a stopped channel.
 */
import type { OutgoingHttpHeaders } from 'node:http';
import { Failure, hostFailures } from '../../../shared/api/failure';
import { isRecord, type JsonRecord, parseRecord, recordOf } from '../../../shared/api/json_record';
import { type HttpExchange, logHttpExchange, newRequestId } from '../../common/logger';
import { daemonTexts } from '../../common/texts/daemon_texts';
import { languageHeader } from '../../common/texts/host_texts';
import { type ConnectFrame, END_STREAM_FLAG, encodeEnvelope } from './connect_envelope';
import { isSuccess, readText, sendConnectRequest, startConnectStreamRequest } from './connect_request';
import { ConnectRpcError } from './connect_rpc_error';
import type {
  ChannelState,
  ConnectChannelRequest,
  OwnedDaemonChannel,
  StreamHandlers,
  StreamSubscription,
} from './daemon_channel';
import { EventStream } from './event_stream';
import { hubEventNameOf } from './hub_event_name';
import { sendChange } from './lost_answer';
import { rpcNameOf } from './rpc_method';
import { mapRpcResult } from './rpc_result';

const SERVICE = 'tessarin.v1.hostservice';
const EVENT_STREAM_NAME = 'StreamEvents';
/** These can be repeated at will. */
const READING_CALL = /^(Get|List|Preview)/;
/**
 * A successful call is logged only from this duration on; refused and failed calls are logged
 * however short they were.
 */
const SLOW_CALL_MS = 1000;
/** Longer than for other prompt answers: a daemon that has just started has much to do. */
const START_LIMIT_MS = 15_000;
/**
 * Shortens only the log entry; the thrown error keeps the whole text.
 */
const MAX_LOGGED_DETAIL_LENGTH = 300;

/** One connection's link to the daemon: single calls, server streams and the daemon's own events. */
export class ConnectRpcChannel implements OwnedDaemonChannel {
  private currentState: ChannelState = 'Disconnected';
  /**
   * Kept apart from the state, since 'Disconnected' also holds before the first start, when a
   * subscription may already open the event stream.
   */
  private isStopped = false;
  private readonly eventHandlers = new Map<string, Set<(payload: unknown) => void>>();
  private readonly eventStream: EventStream;

  constructor(private readonly request: ConnectChannelRequest) {
    this.eventStream = new EventStream({
      // Builds the request anew at every opening, so a reopened stream carries the access token
      // that is valid then.
      open: (handlers) =>
        startConnectStreamRequest({ ...this.streamRequest(EVENT_STREAM_NAME, {}), ...handlers }),
      probe: () => this.probe(),
      onEvent: (event) => this.dispatchEvent(event),
      onReconnecting: (reason) => request.onReconnecting(reason),
      onReconnected: () => request.onReconnected(),
    });
  }

  get state(): ChannelState {
    return this.currentState;
  }

  async start(): Promise<void> {
    // Only 'Connected' returns early; a call during 'Connecting' sends a probe of its own.
    if (this.currentState === 'Connected') return;
    this.isStopped = false;
    this.currentState = 'Connecting';
    try {
      // A failed probe puts the state back and reaches the caller, and the event stream is not
      // opened by this start.
      await this.probe();
    } catch (error) {
      this.currentState = 'Disconnected';
      throw error;
    }
    // `stop` may have run while the probe was out; without this check the channel would report
    // 'Connected' and open the stream after all.
    if (this.isStopped) {
      this.currentState = 'Disconnected';
      return;
    }
    this.currentState = 'Connected';
    this.eventStream.open();
  }

  /** Ends the event stream; calls and server streams under way belong to their callers. */
  async stop(): Promise<void> {
    // Makes a pending `start` give up and keeps later subscriptions from opening the event stream,
    // until `start` resets it.
    this.isStopped = true;
    this.currentState = 'Disconnected';
    this.eventStream.close();
  }

  async invoke(methodName: string, argument?: unknown, limitMs?: number): Promise<unknown> {
    if (limitMs === undefined) return this.call(methodName, argument);
    // One signal serves the request itself and the questions that `sendChange` asks after a lost
    // answer, so these get no fresh limit.
    const signal = AbortSignal.timeout(limitMs);
    try {
      return await this.call(methodName, argument, signal);
    } catch (error) {
      // The signal decides, not the kind of error: whatever fails before the limit passes
      // unchanged, and whatever is thrown after it counts as no answer.
      if (!signal.aborted) throw error;
      const message = `${methodName}: the daemon has not answered within ${limitMs} ms.`;
      throw new Failure(message, {
        code: hostFailures.notAnswering,
        explanation: daemonTexts().notAnswering,
      });
    }
  }

  private async call(methodName: string, argument: unknown, signal?: AbortSignal): Promise<unknown> {
    // Everything below goes by the daemon's name, so 'ListProjectsAsync' is sent, logged and
    // tested as 'GetProjects'; only `mapRpcResult` gets the host's name, which it translates
    // itself.
    const rpcName = rpcNameOf(methodName);
    const url = this.urlOf(rpcName);
    // The same id goes into the header and the log, so that an entry can be matched to its
    // request.
    const requestId = newRequestId('rpc');
    const startedAt = performance.now();
    const logExchange = (outcome: HttpExchange) => {
      const durationMs = Math.round(performance.now() - startedAt);
      logHttpExchange('connect_rpc', { requestId, method: rpcName, url, durationMs, ...outcome });
    };

    // Takes the headers as a parameter because `sendChange` adds its key to them before sending.
    const send = (headers: OutgoingHttpHeaders) =>
      sendConnectRequest({ url, headers, body: JSON.stringify(requestBody(rpcName, argument)), signal });
    const headers = { ...this.headers('application/json'), 'x-request-id': requestId };
    const { daemonUrl } = this.request.endpoint;
    // Reading calls are sent plainly because repeating them does no harm. Others, such as
    // 'RegisterProject', go through `sendChange`, which asks for a lost answer instead of sending
    // the change again.
    const sending = READING_CALL.test(rpcName)
      ? send(headers)
      : sendChange({ daemonUrl, path: `/${SERVICE}/${rpcName}`, headers, signal }, send);
    const response = await sending.catch((error: Error) => {
      logExchange({ error: error.message });
      throw error;
    });
    const status = response.statusCode ?? 0;
    if (!isSuccess(response)) {
      const rawDetail = await readText(response);
      logExchange({
        status,
        errorCode: errorCodeOf(rawDetail),
        error: rawDetail.slice(0, MAX_LOGGED_DETAIL_LENGTH),
      });
      throw new ConnectRpcError({ rpcMethod: rpcName, status, rawDetail, isStream: false });
    }
    // Measured before the body is read, so the time for reading a long answer doesn't count.
    if (performance.now() - startedAt >= SLOW_CALL_MS) logExchange({ status });
    const text = await readText(response);
    // An empty body stands for an empty record, since `JSON.parse` would throw on it.
    return mapRpcResult(methodName, text === '' ? {} : JSON.parse(text));
  }

  /** A stream without an argument listens to the daemon's own events and never ends by itself. */
  openStream(methodName: string, argument?: unknown) {
    const rpcName = rpcNameOf(methodName);
    // An argument of `{}` or none at all means listening to events, as does the event stream's own
    // name with any argument. A record with at least one field opens a separate request.
    const isCall = rpcName !== EVENT_STREAM_NAME && isRecord(argument) && Object.keys(argument).length > 0;
    return {
      subscribe: (handlers: StreamHandlers): StreamSubscription =>
        isCall
          ? this.openCallStream(rpcName, argument, handlers)
          : this.subscribeToEvents([methodName, rpcName], handlers),
    };
  }

  private probe(): Promise<unknown> {
    return this.invoke('GetDaemonInfoAsync', undefined, START_LIMIT_MS);
  }

  /**
   * Runs one server stream on its own request. Frames go to `next` until one with the end flag
   * settles the outcome: an `error` record in it means failure, anything else completion.
   */
  private openCallStream(
    rpcName: string,
    argument: JsonRecord,
    handlers: StreamHandlers,
  ): StreamSubscription {
    const onFrame = ({ flags, text }: ConnectFrame) => {
      // A frame without text has nothing to deliver, and parsing it would throw.
      if (text === '' || this.isStopped) return;
      const value: unknown = JSON.parse(text);
      if (!(flags & END_STREAM_FLAG)) {
        handlers.next(value);
        return;
      }
      // Cancelled before the outcome is reported, as a subscriber may hear only one. `cancel` is
      // assigned when `startConnectStreamRequest` returns, so an end frame must not be delivered
      // from within that call.
      cancel();
      const error = isRecord(value) ? value.error : undefined;
      if (isRecord(error)) {
        const rawDetail = JSON.stringify(error);
        // The status is 200 because the HTTP answer itself had succeeded; the failure came in the
        // stream's last frame. The record is turned back into text because the error class parses
        // it itself.
        handlers.error?.(new ConnectRpcError({ rpcMethod: rpcName, status: 200, rawDetail, isStream: true }));
      } else {
        handlers.complete?.();
      }
    };
    const cancel = startConnectStreamRequest({
      ...this.streamRequest(rpcName, argument),
      onFrame,
      onEnd: () => handlers.complete?.(),
      onError: (error) => handlers.error?.(error),
      whenReady: () => handlers.whenReady?.(),
    });
    return { dispose: cancel };
  }

  private subscribeToEvents(eventNames: string[], handlers: StreamHandlers): StreamSubscription {
    // A new function for every subscription, so that the same handlers can subscribe twice and
    // disposing of one leaves the other in place.
    const handler = (payload: unknown) => handlers.next(payload);
    for (const eventName of eventNames) {
      const registered = this.eventHandlers.get(eventName) ?? new Set();
      // Registers under the host's name and the daemon's: 'StreamEventsAsync' is thus also found
      // as 'StreamEvents', the name for whole events. Where both names are equal, the set keeps
      // the handler once.
      this.eventHandlers.set(eventName, registered.add(handler));
    }
    // Works before `start` too, and does nothing while the stream is open.
    if (!this.isStopped) this.eventStream.open();
    return {
      dispose: () => {
        // Removes just this handler; the shared stream stays open for the others.
        for (const eventName of eventNames) this.eventHandlers.get(eventName)?.delete(handler);
      },
    };
  }

  private dispatchEvent(event: JsonRecord): void {
    const names = [event.event, event.eventType, event.type, event.method];
    // The first field that holds a string wins. `{ type: 'queue_updated', data: { n: 1 } }` has no
    // `event` or `eventType`, so it becomes 'QueueUpdated' with the payload `{ n: 1 }`.
    const rawName = names.find((name) => typeof name === 'string');
    try {
      // Events without a name and the 'connected' greeting skip the named handlers but still reach
      // those who listen to whole events.
      if (rawName && rawName !== 'connected') {
        const eventName = hubEventNameOf(rawName);
        // A `data` field counts even when it is null; without one the whole event is the payload.
        const payload = 'data' in event ? event.data : event;
        this.request.onHubEvent(eventName, payload);
        for (const handler of this.eventHandlers.get(eventName) ?? []) handler(payload);
      }
      for (const handler of this.eventHandlers.get(EVENT_STREAM_NAME) ?? []) handler(event);
    } catch (error) {
      // One event that its receiver cannot take must not cost the window all later ones.
      console.error('[connect_rpc] event handler failed:', error);
    }
  }

  private streamRequest(rpcName: string, argument: JsonRecord) {
    return {
      rpcName,
      url: this.urlOf(rpcName),
      headers: this.headers('application/connect+json'),
      body: encodeEnvelope(argument),
    };
  }

  private urlOf(rpcName: string): string {
    return `${this.request.endpoint.daemonUrl.replace(/\/$/, '')}/${SERVICE}/${rpcName}`;
  }

  private headers(contentType: string): OutgoingHttpHeaders {
    return {
      'Content-Type': contentType,
      'Connect-Protocol-Version': '1',
      ...languageHeader(),
      Authorization: `Bearer ${this.request.accessToken() || this.request.endpoint.token}`,
    };
  }
}

export function createConnectRpcChannel(request: ConnectChannelRequest): ConnectRpcChannel {
  return new ConnectRpcChannel(request);
}

function requestBody(rpcName: string, argument: unknown): JsonRecord {
  const body = recordOf(argument);
  // Other calls send their argument as it is. This one is cut down to two text fields: `{
  // rootPath: '/a', x: 1 }` becomes `{ path: '/a', name: '' }`.
  if (rpcName !== 'RegisterProject') return body;
  const path = [body.path, body.rootPath, body.root_path].find((value) => typeof value === 'string');
  return { path: path ?? '', name: typeof body.name === 'string' ? body.name : '' };
}

function errorCodeOf(rawDetail: string): string | undefined {
  const detail = parseRecord(rawDetail);
  // A null `errorCode` falls through to `code`, and a number is logged as text, 13 as '13'.
  const code = detail?.errorCode ?? detail?.code;
  return code === undefined || code === null ? undefined : String(code);
}
