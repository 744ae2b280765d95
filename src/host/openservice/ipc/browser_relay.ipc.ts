/*
 * Connects a window's relay requests to two helpers: the exporter, which holds the token, the port
 * and the extension's files, and the broker, which passes changes on to the daemon. Whatever
 * alters the token or port goes to the exporter first and to the broker second, so that the broker
 * is told the new values. Requests about status and tabs go straight to the broker over the
 * window's own connection.
 */
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { browserRelayBridge } from '../../../shared/api/bridge/browser_relay.bridge';
import type { BrowserRelayConfig, BrowserRelayExportResult } from '../../../shared/api/browser_relay_records';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import type { RelayBroker } from '../../bizservice/browser/relay_broker';
import type { RelayExtensionExporter } from '../../bizservice/browser/relay_extension_exporter';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { expandHome } from '../../common/data_dir';
import { trimmedText } from '../dto/request_checks';
import type { IpcGate } from './gate';
import type { IpcHostCapabilities } from './handler_ports';

interface BrowserRelayIpcOptions {
  gate: IpcGate;
  host: IpcHostCapabilities;
  relayExporter: RelayExtensionExporter;
  relayBroker: RelayBroker;
}

/** A positive whole number, also as a text. */
function readTabId(input: unknown): number | undefined {
  const { tabId } = recordOf(input);
  // Number('') is 0 and Number('abc') is NaN, so a blank text is left unconverted and the next
  // line rejects both. ' 7 ' becomes 7, whereas '1.5', 0 and -3 give undefined.
  const id = typeof tabId === 'string' && tabId.trim() ? Number(tabId) : tabId;
  return typeof id === 'number' && Number.isInteger(id) && id > 0 ? id : undefined;
}

const readBrowser = (input: unknown) => ({
  connectionId: trimmedText(input, 'connectionId'),
  browserId: trimmedText(input, 'browserId'),
});

/** Lets the user's own browser serve agents: its pairing, its extension and the tabs that it shares. */
export function registerBrowserRelayIpc(options: BrowserRelayIpcOptions): void {
  const { gate, host, relayExporter: exporter, relayBroker: broker } = options;

  async function tellBroker(
    { connection }: WindowBinding,
    config: BrowserRelayConfig,
  ): Promise<BrowserRelayConfig> {
    // The config is an argument, so the exporter has already made its change when this runs. If
    // the exporter throws, as it does for port 80, the broker isn't told anything.
    await broker.reloadIfConnected(connection);
    return config;
  }
  /** Whoever reads the settings first makes the token, which the broker has to know before anybody pairs with it. */
  async function withToken<Value>({ connection }: WindowBinding, read: () => Value): Promise<Value> {
    // The hash has to be taken before read runs, since read may be what creates the token.
    // Comparing hashes afterwards limits the reload to a real change, and the value is returned
    // only after that reload has finished.
    const earlier = exporter.getTokenSha256();
    const value = read();
    if (exporter.getTokenSha256() !== earlier) await broker.reloadIfConnected(connection);
    return value;
  }

  gate.handle(browserRelayBridge.getStatus, ({ connection }) => broker.getStatus(connection));
  gate.handle(browserRelayBridge.getConfig, (binding) => withToken(binding, () => exporter.getConfig()));
  // Both entries give the same answer, the full pairing information.
  for (const entry of [browserRelayBridge.revealToken, browserRelayBridge.getPairingInfo])
    gate.handle(entry, (binding) => withToken(binding, () => exporter.getPairingInfo()));
  gate.handle(browserRelayBridge.rotateToken, (binding) => tellBroker(binding, exporter.rotateToken()));
  // The port may come bare, as 2000, or as { port: 2000 }. Its range is left to the exporter to
  // check.
  gate.handle(browserRelayBridge.updatePort, async (binding, input) =>
    tellBroker(binding, exporter.updatePort(isRecord(input) ? input.port : input)),
  );

  gate.handle(browserRelayBridge.exportExtension, async (binding, input) => {
    const { chooseDirectory, overwrite } = recordOf(input);
    let targetDir = expandHome(trimmedText(input, 'targetDir'));
    // A named directory skips the dialog. With neither a directory nor chooseDirectory set to
    // true, the empty target goes on to the exporter.
    if (!targetDir && chooseDirectory === true) {
      const { canceled, filePaths } = await host.showOpenDialog(binding.window, {
        title: 'Select Browser Relay Extension Directory',
        properties: ['openDirectory', 'createDirectory'],
      });
      if (canceled || !filePaths[0]) return describeCancelledExport();
      targetDir = filePaths[0];
    }
    // Exporting can be the first use of the token, so it runs under withToken like the readings
    // above.
    return withToken(binding, () =>
      exporter.exportExtension({
        targetDir,
        overwrite: typeof overwrite === 'boolean' ? overwrite : undefined,
      }),
    );
  });
  gate.handle(browserRelayBridge.revealExportDir, (_binding, input) => {
    const named = expandHome(typeof input === 'string' ? input : trimmedText(input, 'targetDir'));
    // A named folder wins over the last export. It is made absolute before the check, so the path
    // that is tested is also the one that is shown.
    const folder = resolve(named || exporter.getLastExportDir());
    if (!existsSync(folder)) return false;
    host.showItemInFolder(folder);
    return true;
  });

  gate.handle(browserRelayBridge.activateTab, async ({ connection }, input) => {
    const tabId = readTabId(input);
    // Zero is no valid id, so this plain falsy check catches just the undefined that readTabId
    // gives for bad input.
    if (!tabId) return { ok: false, error: 'Invalid relay tabId' };
    return broker.changeTabs(connection, 'activate', { tabId, ...readBrowser(input) });
  });
  // The tab is optional here, unlike in activateTab, because a request may detach everything with
  // all set to true.
  gate.handle(browserRelayBridge.detachTab, ({ connection }, input) =>
    broker.changeTabs(connection, 'detach', {
      tabId: readTabId(input),
      ...readBrowser(input),
      all: recordOf(input).all === true,
    }),
  );
}

/**
 * Gives a cancelled export the same fields as a finished one, so the caller can read them without
 * checks. The fixed error code is what tells the two apart.
 */
function describeCancelledExport(): BrowserRelayExportResult {
  return {
    ok: false,
    sourceDir: '',
    targetDir: '',
    copiedFiles: [],
    exportedAt: new Date().toISOString(),
    error: 'EXPORT_CANCELED',
  };
}
