import type { IncomingMessage } from 'node:http';
import { Failure } from '../../../shared/api/failure';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { isSuccess } from '../../call/connect_rpc/connect_request';
import {
  type DaemonRequest,
  readBoundedBody,
  sendDaemonRequest,
} from '../../call/daemon_http/daemon_request';
import { refusalText } from '../dto/daemon_refusal.dto';
import { trimmedText } from '../dto/request_checks';

const MAXIMUM_BYTES = 8 * 1024 * 1024;

interface RequestFailures {
  /** Stands in brackets before every failure, so that the page can tell them apart. */
  code: string;
  /** In the language of the moment. */
  texts(): { unreachable: string; tooLarge: string };
  /** The members of a refusal that may hold its reason. */
  reasons: readonly string[];
}

/** Requests for what an extension brought along: its answers are not trusted to be small. */
export class BoundedRequests {
  constructor(private readonly failures: RequestFailures) {}

  failure(text: string, status?: number): Failure {
    const { code } = this.failures;
    return new Failure(`[${code}] ${text}`, { code, status, explanation: text });
  }

  /** The trimmed members, each of which has to be there. */
  requireTexts<Name extends string>(input: unknown, ...names: Name[]): Record<Name, string> {
    const texts = names.map((name) => {
      const text = trimmedText(input, name);
      if (text === '') throw this.failure(`${name} is required`);
      return [name, text];
    });
    return Object.fromEntries(texts);
  }

  /** The segments as a path; one that would lead elsewhere is refused. */
  pathOf(...segments: string[]): string {
    if (segments.some((segment) => segment === '.' || segment === '..')) {
      throw this.failure('The path must not contain "." or ".." segments.');
    }
    return segments.map(encodeURIComponent).join('/');
  }

  /** Doesn't wait for a connection: without one it fails at once. */
  async ask(
    { connection }: WindowBinding,
    request: DaemonRequest,
  ): Promise<{ text: string; contentType: string }> {
    let answer: IncomingMessage;
    try {
      answer = await sendDaemonRequest(connection, request);
    } catch {
      throw this.failure(this.failures.texts().unreachable);
    }
    const body = await readBoundedBody(answer, MAXIMUM_BYTES);
    if (!body) throw this.failure(this.failures.texts().tooLarge);
    const text = new TextDecoder().decode(body);
    if (!isSuccess(answer)) {
      const refusal = { status: answer.statusCode ?? 0, text };
      throw this.failure(refusalText(refusal, this.failures.reasons, { showsBody: true }), refusal.status);
    }
    return { text, contentType: answer.headers['content-type'] ?? 'text/plain; charset=utf-8' };
  }
}
