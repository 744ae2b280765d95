import { firePageEvent, pageEvents } from '../stores/page_events';

const EVENT = 'tessarin:provider-models-changed';

/** Tells the screens of this window that a provider offers other models now. */
export function announceProviderModels(providerName: string): void {
  firePageEvent(pageEvents, EVENT, { providerName });
}

export function onProviderModelsChanged(listener: () => void): () => void {
  pageEvents.addEventListener(EVENT, listener);
  return () => pageEvents.removeEventListener(EVENT, listener);
}
