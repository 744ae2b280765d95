import type { PageTransport } from '../shared/api/page_transport';
import { createBridgeObject } from './bridge_object';
import { migrateTessarinRendererStorage } from './renderer_storage_migration';

/** The desktop runs this script as the body of a function with this parameter. */
declare const platformTransport: PageTransport;

/** Nothing where an administrator lets pages store nothing. */
function findStorage(): Storage | undefined {
  try {
    return window.localStorage;
  } catch {
    return undefined;
  }
}

function openBridge(): void {
  try {
    const storage = findStorage();
    if (storage) migrateTessarinRendererStorage(storage);
    Object.defineProperty(window, 'reraviziVesktop', {
      value: createBridgeObject(platformTransport, window.location),
      enumerable: true,
    });
  } catch (error) {
    // Without its old settings in place the page must not write new ones over them, so it gets no bridge.
    console.error(error);
  }
}

// Just before the page's modules run. In a document's first moment the browser can give it an empty storage, and would
// leave it at that.
document.addEventListener('readystatechange', openBridge, { once: true });
