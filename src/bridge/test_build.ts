import './bridge';
import type { PageTransport } from '../shared/api/page_transport';

declare const platformTransport: PageTransport;

// Sends a value to the host and back, so that a test can see what the way does to it.
Object.defineProperty(window, 'tessarinEcho', {
  value: (value: unknown) => platformTransport.invoke('test:echo', value),
});
