import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { Agent, type Dispatcher, fetch, ProxyAgent, type Response, Socks5ProxyAgent } from 'undici';
import { recordOf } from '../../shared/api/json_record';
import { BrokenOff } from './broken_off';

/** Small computers need minutes to read a long conversation before they say a word. */
const LONGEST_SILENCE_MS = 30 * 60_000;
const MOST_REDIRECTS = 5;
const MIB = 1024 * 1024;
/** A line holds one piece of an answer, or a whole list of models. */
const LONGEST_LINE = 8 * MIB;
/** Services wrap each word in some hundred characters. */
const LONGEST_ANSWER = 64 * MIB;
const LINE_FEED = 10;

/** The body as it comes, until a line or all of it is longer than any honest answer. */
function limitBody({ body }: Response): ReadableStream<Uint8Array> | null {
  if (!body) return null;
  let total = 0;
  let line = 0;
  const check = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      total += chunk.length;
      const lineEnd = chunk.lastIndexOf(LINE_FEED);
      line = lineEnd === -1 ? line + chunk.length : chunk.length - lineEnd - 1;
      if (total > LONGEST_ANSWER || line > LONGEST_LINE) {
        throw new BrokenOff({ kind: 'endless' }, 'The answer has no end.');
      }
      controller.enqueue(chunk);
    },
  });
  return body.pipeThrough(check);
}

const UNKNOWN_MAKER = /^(SELF_SIGNED|DEPTH_ZERO_SELF_SIGNED|UNABLE_TO_(GET_ISSUER|VERIFY_LEAF))/;

/** With a proxy nothing else is connected to directly. What that answers of the service's own address is no fault of it. */
const PROXY_FAILED =
  /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|E\w+UNREACH|UND_ERR_(CONNECT_TIMEOUT|PRX_CONN|SOCKS5_(?!REPLY)))|Proxy response|SOCKS5 authentication/;

/** Says whose fault it is that there is no connection, as far as the user can do something about it. */
function explainFailure(error: unknown, proxy: string | null): never {
  const cause = error instanceof Error ? error.cause : null;
  const { code, message } = recordOf(cause);
  if (proxy !== null && PROXY_FAILED.test(`${code} ${message} ${recordOf(recordOf(cause).cause).message}`)) {
    // Without the password that may stand before it.
    const address = new URL(proxy).host;
    throw new BrokenOff({ kind: 'proxy', address }, `The proxy ${address} gives no connection.`);
  }
  if (typeof code === 'string' && UNKNOWN_MAKER.test(code)) {
    throw new BrokenOff({ kind: 'certificate' }, 'The certificate is not trusted.');
  }
  if (typeof code === 'string' && /^(CERT_|ERR_TLS_CERT)/.test(code)) {
    const detail = String(message);
    throw new BrokenOff({ kind: 'failed', status: null, detail, isUnsafe: true }, detail);
  }
  throw error;
}

export interface ServiceFetch {
  fetch: typeof globalThis.fetch;
  close(): Promise<void>;
}

/** For each address of a host but the last. A first packet that got lost is sent again after a second. */
setDefaultAutoSelectFamilyAttemptTimeout(1500);

const patience = { headersTimeout: LONGEST_SILENCE_MS, bodyTimeout: LONGEST_SILENCE_MS };

/** Keeps its connections for the next question. */
const direct = new Agent(patience);

const openProxy = (proxy: string): Dispatcher =>
  /^socks/i.test(proxy)
    ? new Socks5ProxyAgent(proxy.replace(/^socks5h/i, 'socks5'), patience)
    : new ProxyAgent({ uri: proxy, ...patience });

/** A `fetch` for requests that carry a provider's key. Closing it ends what is still under way. */
export function openServiceFetch(proxy: string | null): ServiceFetch {
  const dispatcher = proxy === null ? direct : openProxy(proxy);
  const ending = new AbortController();

  async function ask(input: string | URL | Request, init: RequestInit = {}): Promise<globalThis.Response> {
    let url = new URL(input instanceof Request ? input.url : input);
    for (let redirects = 0; ; redirects += 1) {
      const response = await fetch(url, {
        method: init.method,
        headers: [...new Headers(init.headers)],
        body: typeof init.body === 'string' ? init.body : undefined,
        signal: init.signal ? AbortSignal.any([init.signal, ending.signal]) : ending.signal,
        redirect: 'manual',
        dispatcher,
      }).catch((error: unknown) => explainFailure(error, proxy));
      const { status, headers } = response;
      const location = headers.get('location');
      if (status < 300 || status > 399 || location === null || redirects === MOST_REDIRECTS) {
        return new globalThis.Response(limitBody(response), { status, headers: [...headers] });
      }
      await response.body?.cancel();
      const next = new URL(location, url);
      // Whoever stands there would get the key and the conversation.
      if (next.origin !== url.origin) {
        const { origin: address } = next;
        throw new BrokenOff({ kind: 'moved', address }, `The service sends its callers on to ${address}.`);
      }
      url = next;
    }
  }

  return {
    fetch: ask,
    async close() {
      ending.abort();
      if (dispatcher !== direct) await dispatcher.destroy();
    },
  };
}
