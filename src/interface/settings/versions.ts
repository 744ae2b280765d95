/*
 * Shapes the two versions into display text, as a pair or as one line for the sidebar.
 */
import type { FormatMessage } from '../texts/message_formatter';

export interface Versions {
  client: string | null;
  isConnected: boolean;
  kernel: string | null;
}

/** The versions of client and daemon as the user reads them. */
export function describeVersions({ client, isConnected, kernel }: Versions, t: FormatMessage) {
  // A version of blanks counts as unknown, like null; ' 1.2 ' is shown as '1.2'.
  const known = (version: string | null) => version?.trim() || t('settings.space.kernelUnknown');
  return {
    client: known(client),
    kernel: isConnected ? known(kernel) : t('settings.space.kernelDisconnected'),
  };
}

export const formatClientKernelLine = (versions: Versions, t: FormatMessage): string =>
  t('settings.space.sidebarClientKernel', describeVersions(versions, t));
