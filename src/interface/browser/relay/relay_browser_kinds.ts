/*
 * Gives a browser kind its display name, with 'Browser' for a kind the table lacks.
 */
import type { RelayBrowserKind } from '../../../shared/api/browser_relay_records';

const NAMES: Readonly<Record<string, string>> = {
  chrome: 'Chrome',
  edge: 'Edge',
  arc: 'Arc',
  brave: 'Brave',
  chromium: 'Chromium',
};

export const describeRelayBrowserKind = (kind: RelayBrowserKind): string => NAMES[kind] ?? 'Browser';
