import { openInAppBrowserTab } from '../data/browser_operations';
import { toastError } from '../design/notify';

/** For an address that the user has clicked: without a tab for it, as when its proxy can't be used, they hear why. */
export async function openWebPage(address: string): Promise<void> {
  try {
    const result = await openInAppBrowserTab(address);
    if (result?.error) throw new Error(result.error);
  } catch (failure) {
    toastError(failure);
  }
}
