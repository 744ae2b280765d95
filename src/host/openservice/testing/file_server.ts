/*
 * Serves files from memory over HTTP for tests and notes the requested URLs; start has to resolve
 * before there is an address to ask, and stop also drops connections that are still open.
 */
import { createServer, type ServerResponse } from 'node:http';

type ServedFile = string | Buffer | ((response: ServerResponse) => void);

/** A web server on this machine with the files that a test puts there. */
export class FileServer {
  readonly files = new Map<string, ServedFile>();
  readonly requests: string[] = [];
  private readonly server = createServer((request, response) => {
    const path = request.url ?? '';
    this.requests.push(path);
    // The key is the raw request URL, query included, so '/a?x=1' isn't found under '/a'. A
    // function must end the response itself.
    const file = this.files.get(path);
    if (typeof file === 'function') file(response);
    else if (file === undefined) response.writeHead(404).end();
    else response.end(file);
  });

  /** Answers the server's address. */
  async start(): Promise<string> {
    await new Promise<void>((resolve) => this.server.listen(0, '127.0.0.1', resolve));
    const address = this.server.address();
    if (typeof address !== 'object' || address === null) throw new Error('The server has no port.');
    return `http://127.0.0.1:${address.port}`;
  }

  stop(): void {
    this.server.closeAllConnections();
    this.server.close();
  }
}
