import type { BrowserProxyPresetDto } from '../../../shared/api/browser_records';

/** A proxy's address without its login. */
export const formatProxyAddress = ({ scheme, host, port }: BrowserProxyPresetDto) =>
  `${scheme}://${host}:${port}`;
