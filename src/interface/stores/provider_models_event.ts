import { firePageEvent, pageEvents } from './page_events';

const EVENT = 'tessarin:provider-models-changed';

/** Tells the screens of this window that a provider offers other models now. */
export function announceProviderModels(providerName: string): void {
  firePageEvent(pageEvents, EVENT, { providerName });
}

/** The user wants to see what there is now. */
export const readModelsAgain = (): void => firePageEvent(pageEvents, EVENT, {});

export function onProviderModelsChanged(listener: () => void): () => void {
  pageEvents.addEventListener(EVENT, listener);
  return () => pageEvents.removeEventListener(EVENT, listener);
}
