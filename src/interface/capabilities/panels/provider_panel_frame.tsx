/*
 * Loads the page of an extension's panel, shows it in a sealed frame and connects it to the
 * functions that answer its requests. The load starts again when the provider, driver or entry
 * changes. Each load of the frame makes a new connection after a short wait, and that connection
 * reads the newest props through a ref, so a render doesn't have to reconnect it.
 */
import { useEffect, useRef, useState } from 'react';
import { trimmed } from '../../../shared/api/json_value';
import { invokeProviderPanelAction, loadProviderPanel } from '../../data/provider_operations';
import { getDocumentTheme } from '../../design/document_theme';
import { LoadingLine } from '../../design/loading_line';
import { formatErrorMessage } from '../../design/notify';
import { usePageTurn } from '../../resources/page_turns';
import { ScriptedFrame } from '../../resources/scripted_frame';
import { PausedPage } from '../../rich_content/renderers/paused_page';
import { sealExtensionDocument } from '../../rich_content/renderers/sealed_document';
import { useCapabilityTexts } from '../capability_texts';
import { attachPanelPort } from './panel_port';
import { createPanelRequests, type PanelModelWrite, type ProviderPanelDescriptor } from './provider_panel';

/**
 * A descriptor with another version isn't loaded at all; the user gets a message with its number.
 */
const API_VERSION = 1;
/** A panel has no word for it that it listens, and many begin to only a while after they have loaded. */
const LISTENING_MS = 300;

interface ProviderPanelFrameProps {
  panel: ProviderPanelDescriptor;
  onSaveModelConfig(write: PanelModelWrite): Promise<unknown>;
}

const getLook = () => ({ locale: document.documentElement.lang || 'zh-CN', theme: getDocumentTheme() });

/** The page with which an extension configures one of its providers, shut off from everything else. */
export function ProviderPanelFrame({ panel, onSaveModelConfig }: ProviderPanelFrameProps) {
  const texts = useCapabilityTexts();
  const { driverId, providerInstanceId, entry, apiVersion } = panel;
  // Null while loading. An empty `html` or `error` still counts as an outcome, and each gets a
  // text of its own below.
  const [loaded, setLoaded] = useState<{ html: string } | { error: string } | null>(null);
  const isSupported = apiVersion === API_VERSION;

  useEffect(() => {
    if (!isSupported) return;
    // Belongs to one run of the effect: an answer that arrives after the provider changed is
    // dropped and can't overwrite the newer one.
    let isCurrent = true;
    const show = (result: typeof loaded) => {
      if (isCurrent) setLoaded(result);
    };
    loadProviderPanel({ driverId, providerInstanceId, entry }).then(
      ({ html }) => show({ html: trimmed(html) }),
      (error) => show({ error: formatErrorMessage(error, '') }),
    );
    // Also clears what was loaded, so the former panel doesn't stay visible while the next one is
    // fetched.
    return () => {
      isCurrent = false;
      setLoaded(null);
    };
  }, [isSupported, driverId, providerInstanceId, entry]);

  // The connection outlives many renders. Were `panel` captured directly, its requests would be
  // checked against the descriptor from the time the frame loaded.
  const latest = useRef({ panel, onSaveModelConfig });
  useEffect(() => {
    latest.current = { panel, onSaveModelConfig };
  });
  // Holds whatever undoes the current state: first the cancelling of the timer, then the closing
  // of the port.
  const disconnect = useRef<(() => void) | null>(null);
  // The ref is read at unmount and not at mount, so this ends the connection that exists by then.
  useEffect(() => () => disconnect.current?.(), []);
  /** A page that loads itself anew gets a new port. */
  function connect(frame: HTMLIFrameElement): void {
    // Runs before the new timer is set, so one frame never has two ports answering or two timers
    // waiting.
    disconnect.current?.();
    const answer = createPanelRequests({
      getPanel: () => latest.current.panel,
      getLook,
      saveModelConfig: (write) => latest.current.onSaveModelConfig(write),
      invokeAction: invokeProviderPanelAction,
    });
    // When it fires, it replaces the cancelling function set below with the one that closes the
    // port. The timer can't fire before that assignment, as the current code runs to its end
    // first.
    const timer = setTimeout(() => {
      disconnect.current = attachPanelPort(frame, answer);
    }, LISTENING_MS);
    disconnect.current = () => clearTimeout(timer);
  }

  // The version comes first, since an unsupported panel is never loaded and would otherwise seem
  // to be loading forever. Null means no problem so far, including while loading.
  function describeProblem(): string | null {
    if (!isSupported) return texts.panelUnsupported(apiVersion);
    if (!loaded) return null;
    if ('error' in loaded) return loaded.error || texts.panelFailed;
    return loaded.html === '' ? texts.panelEmpty : null;
  }
  const problem = describeProblem();
  const turn = usePageTurn('sealed', true, true);
  // Set only for a page with content; with a problem or during loading it is null, and neither the
  // frame nor the paused page is drawn.
  const html = !problem && loaded && 'html' in loaded ? loaded.html : null;
  return (
    <div data-testid="driver-panel-host" data-panel-entry={entry} className="flex flex-col gap-item-gap">
      {problem && (
        <div className="flex flex-col gap-stack text-xs">
          <p role="alert" data-testid="driver-panel-error" className="select-text text-destructive-text">
            {problem}
          </p>
          <p className="text-muted-foreground">{texts.panelOptional}</p>
        </div>
      )}
      {!problem && html === null && <LoadingLine>{texts.panelLoading}</LoadingLine>}
      {html !== null && !turn.mayShow && <PausedPage onShow={turn.takeTurn} />}
      {html !== null && turn.mayShow && (
        <ScriptedFrame
          title={texts.panelTitle}
          data-testid="driver-panel-frame"
          html={sealExtensionDocument(html)}
          onLoad={connect}
          className="h-chart min-h-empty-sm w-full resize-y rounded-lg border border-border-subtle bg-white"
        />
      )}
      <p className="text-muted-foreground text-xs">{texts.panelSandboxed}</p>
    </div>
  );
}
