import type { RoutedPageProps } from '../../shell/areas';
import { pluginRendererWindow } from './renderer_window';
import { RendererWindowPage } from './renderer_window_page';

export default function PluginRendererPage({ onBack }: RoutedPageProps) {
  return <RendererWindowPage rendererWindow={pluginRendererWindow} onBack={onBack} />;
}
