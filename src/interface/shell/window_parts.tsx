/*
 * Gathers what surrounds the pages, such as layers, badges, header buttons and side panels, into
 * the one `WindowParts` object. The components are only named here and drawn by whoever receives
 * them. `start` sets up the relay and the rich content and then starts the window's services,
 * whose removal it answers.
 */
import { createBrowserRelayClient } from '../data/browser_relay_client';
import { setBrowserRelayTransport } from '../data/browser_relay_operations';
import { AppToaster } from '../design/app_toaster';
import { ElementTipLayer } from '../design/element_tip_layer';
import { UnsavedWorkDialog } from '../design/leave_question';
import { DebugModeBadge } from '../diagnostics/debug_mode_badge';
import { DebugModeHost } from '../diagnostics/debug_mode_host';
import { ExtensionSidebarList } from '../extensions/extension_sidebar_list';
import { extensionsStore } from '../extensions/extensions_store';
import { sidePanels } from '../rich_content/side_panels';
import { SpeechQuestion } from '../rich_content/speaking/speech_question';
import { ApplicationMenu } from './application_menu';
import type { WindowParts } from './areas';
import { DaemonButton } from './daemon_button';
import { EnvBadge } from './env_badge';
import { HeaderQuickNav } from './header_quick_nav';
import { installRichContent } from './install_rich_content';
import { startWindowServices } from './window_services';

/**
 * The host is told to draw no badge, as `Badges` has the `DebugModeBadge`.
 */
function Layers() {
  return (
    <>
      <ApplicationMenu />
      <AppToaster />
      <ElementTipLayer />
      <DebugModeHost showBadge={false} />
      <UnsavedWorkDialog />
      <SpeechQuestion />
    </>
  );
}

function Badges() {
  return (
    <>
      <EnvBadge />
      <DebugModeBadge />
    </>
  );
}

export const windowParts: WindowParts = {
  Layers,
  Badges,
  DaemonButton,
  HeaderQuickNav,
  sidePanels,
  extensionList: { SideList: ExtensionSidebarList, showCatalogue: extensionsStore.showCatalogue },
  // If this throws, the shell's `startParts` forgets its attempt and a later call comes here
  // again, so these lines may run more than once.
  start(context) {
    setBrowserRelayTransport(createBrowserRelayClient());
    installRichContent();
    // The same `sidePanels` that the object above exposes, so the services and the shell's
    // `closePreview` work on one instance.
    return startWindowServices(context, sidePanels);
  },
};
