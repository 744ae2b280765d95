import type { BrowserProxyPresetDto } from '../../../shared/api/browser_records';

/** Where a preset's proxy listens, without its login. */
export const formatProxyAddress = ({ scheme, host, port }: BrowserProxyPresetDto) =>
  `${scheme}://${host}:${port}`;
