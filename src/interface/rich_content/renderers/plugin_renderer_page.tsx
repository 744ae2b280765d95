/*
 * Hands the window of extension renderers and the way back to the page shared by renderer windows.
 */
import type { RoutedPageProps } from '../../navigation/routes';
import { pluginRendererWindow } from './renderer_window';
import { RendererWindowPage } from './renderer_window_page';

export default function PluginRendererPage({ onBack }: RoutedPageProps) {
  return <RendererWindowPage rendererWindow={pluginRendererWindow} onBack={onBack} />;
}
