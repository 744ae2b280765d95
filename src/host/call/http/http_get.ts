import { type ClientRequest, get as getPlain, type IncomingMessage } from 'node:http';
import { get as getSecure } from 'node:https';
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';

/** For each address of a host but the last. A first packet that got lost is sent again after a second. */
setDefaultAutoSelectFamilyAttemptTimeout(1500);

const MAX_REDIRECTS = 5;
const MAX_TEXT_BYTES = 1024 * 1024;

const failureTexts = {
  address: (subject: string) => `Invalid address: ${subject}`,
  protocol: (subject: string) => `Protocol not allowed: ${subject}`,
  redirects: () => 'Too many redirects.',
  silence: (subject: string) => `No data for ${subject} ms.`,
  size: (subject: string) => `The answer is longer than ${subject} bytes.`,
};

/** Why a download was given up here; callers may say it in their own words. */
export class HttpFailure extends Error {
  constructor(
    readonly reason: keyof typeof failureTexts,
    readonly subject = '',
  ) {
    super(failureTexts[reason](subject));
  }
}

interface HttpGetOptions {
  /** The request fails when nothing moves for this time. */
  idleLimitMs: number;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** With the colon. Holds for redirects too. */
  protocols?: readonly string[];
}

interface HttpAnswer {
  status: number;
  /** 0 when the server names no length. */
  contentLength: number;
  /** The caller's to read or to destroy. */
  body: IncomingMessage;
}

/** Follows redirects, up to five, and answers whatever comes at their end. */
export async function httpGet(address: string, options: HttpGetOptions): Promise<HttpAnswer> {
  let url = address;
  for (let redirects = 0; ; redirects += 1) {
    const body = await requestOnce(url, options);
    const { statusCode: status = 0, headers } = body;
    if (status < 300 || status > 399 || !headers.location) {
      const length = Number(headers['content-length']);
      return { status, contentLength: Number.isSafeInteger(length) ? length : 0, body };
    }
    body.destroy();
    if (redirects === MAX_REDIRECTS) throw new HttpFailure('redirects');
    if (!URL.canParse(headers.location, url)) throw new HttpFailure('address', headers.location);
    url = new URL(headers.location, url).href;
  }
}

/** For short answers: a longer one than a mebibyte fails. */
export async function httpGetText(
  address: string,
  options: HttpGetOptions,
): Promise<{ status: number; text: string }> {
  const { status, body } = await httpGet(address, options);
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of body as AsyncIterable<Buffer>) {
    length += chunk.length;
    if (length > MAX_TEXT_BYTES) throw new HttpFailure('size', String(MAX_TEXT_BYTES));
    chunks.push(chunk);
  }
  return { status, text: Buffer.concat(chunks).toString('utf8') };
}

async function requestOnce(address: string, options: HttpGetOptions): Promise<IncomingMessage> {
  const { idleLimitMs, headers, signal, protocols = ['http:', 'https:'] } = options;
  if (!URL.canParse(address)) throw new HttpFailure('address', address);
  const url = new URL(address);
  if (!protocols.includes(url.protocol)) throw new HttpFailure('protocol', url.protocol);
  const get = url.protocol === 'https:' ? getSecure : getPlain;
  return new Promise((resolve, reject) => {
    let running: ClientRequest | IncomingMessage;
    const request = get(url, { headers, signal, timeout: idleLimitMs }, (response) => {
      running = response;
      resolve(response);
    });
    running = request;
    request.on('timeout', () => running.destroy(new HttpFailure('silence', String(idleLimitMs))));
    // An address with several numbers fails with one error for each, and no text of its own.
    request.on('error', (error) => reject(error instanceof AggregateError ? error.errors[0] : error));
  });
}
