/*
 * Reads the installed extensions of a daemon over HTTP, and over its RPC hub when HTTP brings no
 * success. list waits for the hub and then joins a running read or starts one; read makes the two
 * attempts and decides which failure the caller sees. The map of running reads is the only shared
 * state and no cache, since an entry leaves it as soon as its read settles.
 */
import type { InstalledExtensionDto } from '../../../shared/api/extension_records';
import { Failure } from '../../../shared/api/failure';
import { recordOf } from '../../../shared/api/json_record';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { askDaemon } from '../../call/daemon_http/daemon_request';
import { refusalDetails } from '../dto/daemon_refusal.dto';
import { toInstalledExtensionDto } from '../dto/installed_extension.dto';
import type { DaemonRpc } from './handler_ports';

/**
 * Accepts a bare array, an extensions array or an items array, in this order; an answer without
 * one gives an empty list.
 */
function readList(answer: unknown): InstalledExtensionDto[] {
  const { extensions, items } = recordOf(answer);
  return ([answer, extensions, items].find(Array.isArray) ?? []).map(toInstalledExtensionDto);
}

/** The installed extensions of each daemon; windows that ask at the same time share one read. */
export class InstalledExtensions {
  private readonly readsInFlight = new Map<string, Promise<InstalledExtensionDto[]>>();

  constructor(private readonly rpc: Pick<DaemonRpc, 'requireHub'>) {}

  async list(binding: WindowBinding): Promise<InstalledExtensionDto[]> {
    await this.rpc.requireHub(binding);
    const { daemonUrl, token } = binding.connection;
    // The token belongs to the key, so windows with different tokens on one daemon never share an
    // answer.
    const key = `${daemonUrl}\0${token}`;
    const running = this.readsInFlight.get(key);
    if (running) return running;
    // No await stands between the lookup and the set, so two callers cannot both miss. A failed
    // read is removed too, and the next call tries again.
    const read = this.read(binding).finally(() => this.readsInFlight.delete(key));
    this.readsInFlight.set(key, read);
    return read;
  }

  private async read(binding: WindowBinding): Promise<InstalledExtensionDto[]> {
    // A failed connection becomes an answer with status 0, so it takes the same way to the hub as
    // a refusal.
    const answer = await askDaemon(binding.connection, { path: '/api/v1/extensions' }).catch(
      (error: unknown) => ({ isSuccess: false, status: 0, text: '', error }),
    );
    if (answer.isSuccess) return readList(JSON.parse(answer.text));
    try {
      const hub = await this.rpc.requireHub(binding);
      return readList(await hub.invoke('ListInstalledExtensionsAsync', {}));
    } catch {
      // A daemon that knows neither the address nor the call has no extensions.
      if (answer.status === 404) return [];
      // The caller sees the failure of the HTTP attempt, not that of the hub call after it.
      if ('error' in answer) throw answer.error;
      const message = `Failed to list installed extensions (${answer.status}): ${answer.text}`;
      throw new Failure(message, refusalDetails(answer));
    }
  }
}
