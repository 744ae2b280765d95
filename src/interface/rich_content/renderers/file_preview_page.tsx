/*
 * Hands the window of the file preview and the way back to the page shared by renderer windows.
 */
import type { RoutedPageProps } from '../../navigation/routes';
import { filePreviewWindow } from './renderer_window';
import { RendererWindowPage } from './renderer_window_page';

export default function FilePreviewPage({ onBack }: RoutedPageProps) {
  return <RendererWindowPage rendererWindow={filePreviewWindow} onBack={onBack} />;
}
