import { type Dispatcher, fetch as fetchThrough, ProxyAgent, Socks5ProxyAgent } from 'undici';

export interface ProxiedFetch {
  fetch: typeof fetch;
  close(): Promise<void>;
}

/** A `fetch` for texts whose requests go through a proxy; its connections last until it is closed. */
export function openProxiedFetch(proxy: string): ProxiedFetch {
  const dispatcher: Dispatcher = /^socks/i.test(proxy) ? new Socks5ProxyAgent(proxy) : new ProxyAgent(proxy);
  return {
    fetch: (input, { method, headers, body, signal } = {}) =>
      fetchThrough(input instanceof Request ? input.url : input, {
        method,
        headers: [...new Headers(headers)],
        body: typeof body === 'string' ? body : undefined,
        signal,
        dispatcher,
      }),
    close: () => dispatcher.destroy(),
  };
}
