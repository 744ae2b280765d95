import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { messageOf } from '../../../shared/api/failure';
import { parseRecord } from '../../../shared/api/json_record';
import { AgentBrowser } from '../../bizservice/browser/agent_browser';
import {
  authorizeBrowserRequest,
  generateBrowserControlToken,
  removeBrowserRuntimeFile,
  writeBrowserRuntimeFile,
} from '../../bizservice/browser/control_access';
import type { InAppBrowserOrchestrator } from '../../bizservice/browser/in_app_browser_orchestrator';
import { withoutCredentials } from '../../common/proxy_credentials';
import { runControlRoute } from './control_routes';

interface BrowserControlOptions {
  dataDir: string;
  /** The browser of the primary window, while there is one. */
  getBrowser(): InAppBrowserOrchestrator | undefined;
  /** Shows the browser's screen in that window. */
  presentBrowser(): void;
  /** No page of the browser may reach the endpoint that drives it. */
  protectPort(port: number): void;
}

const HOST = '127.0.0.1';

/** Whatever agents learn of pages leaves here, and no password that an address holds leaves with it. */
function answer(response: ServerResponse, status: number, value?: unknown): void {
  if (value === undefined) response.writeHead(status).end();
  else {
    const text = JSON.stringify(withoutCredentials(value));
    response.writeHead(status, { 'content-type': 'application/json' }).end(text);
  }
}

/**
 * Lets programs outside drive the browser of the primary window, above all the daemon's agents. Only who can read
 * the runtime file knows where it listens and with which token.
 */
export class BrowserControlServer {
  private server: Server | undefined;
  private token: string | undefined;
  private readonly runtimeDir: string;

  constructor(private readonly options: BrowserControlOptions) {
    this.runtimeDir = join(options.dataDir, 'runtime');
  }

  /** Completes when the endpoint can be found. Further calls change nothing, except after a failure. */
  async start(): Promise<void> {
    if (this.server) return;
    const server = createServer((request, response) => void this.handle(request, response));
    this.server = server;
    try {
      await this.publish(server);
    } catch (error) {
      if (this.server === server) this.stop();
      throw error;
    }
  }

  stop(): void {
    this.server?.close();
    this.server?.closeAllConnections();
    this.server = undefined;
    this.token = undefined;
    removeBrowserRuntimeFile(this.runtimeDir);
  }

  private async publish(server: Server): Promise<void> {
    const bearerToken = generateBrowserControlToken();
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(0, HOST, resolve);
    });
    const address = server.address();
    if (this.server !== server || typeof address !== 'object' || !address) return;
    this.token = bearerToken;
    this.options.protectPort(address.port);
    writeBrowserRuntimeFile(this.runtimeDir, {
      host: HOST,
      port: address.port,
      pid: process.pid,
      bearerToken,
    });
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!authorizeBrowserRequest(request, response, this.token)) return;
    const browser = this.options.getBrowser();
    if (request.method !== 'POST') {
      answer(response, 404);
      return;
    }
    if (!browser) {
      answer(response, 503);
      return;
    }
    try {
      const path = new URL(request.url ?? '/', `http://${HOST}`).pathname;
      const body = parseRecord(await text(request)) ?? {};
      const result = await runControlRoute(path, new AgentBrowser(browser), body);
      if (result === undefined) answer(response, 404);
      else answer(response, 200, result);
      if (result !== undefined && ['/open', '/goto'].includes(path) && body.presentToUser === true)
        this.options.presentBrowser();
    } catch (error) {
      answer(response, 400, { error: messageOf(error) });
    }
  }
}
