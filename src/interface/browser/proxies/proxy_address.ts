import type { BrowserProxyPreset } from '../../../shared/api/browser_records';

/** Where a preset's proxy listens, without its login. */
export const formatProxyAddress = ({ scheme, host, port }: BrowserProxyPreset) =>
  `${scheme}://${host}:${port}`;
