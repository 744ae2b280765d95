import type { PageTransport } from '../shared/api/page_transport';
import { createBridgeObject } from './bridge_object';
import { migrateTessarinRendererStorage } from './renderer_storage_migration';

/** The desktop runs this script as the body of a function with this parameter. */
declare const platformTransport: PageTransport;

try {
  migrateTessarinRendererStorage(window.localStorage);
  Object.defineProperty(window, 'reraviziVesktop', {
    value: createBridgeObject(platformTransport, window.location),
    enumerable: true,
  });
} catch (error) {
  // Without its old settings in place the page must not write new ones over them, so it gets no bridge.
  console.error(error);
}
