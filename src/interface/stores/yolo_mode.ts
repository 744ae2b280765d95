import { notify, toastError } from '../design/notify';
import { formatMessage } from '../texts/message_formatter';
import { setYoloModeEnabled } from './space_settings_store';

/** Switches whether tools run without approval and tells the user what now holds; answers whether it worked. */
export async function setYoloModeWithToast(enabled: boolean): Promise<boolean> {
  try {
    const { toolPolicy } = await setYoloModeEnabled(enabled);
    const text = toolPolicy?.yoloModeEnabled ? 'yoloEnabledToast' : 'yoloDisabledToast';
    notify.success(formatMessage(`settings.space.${text}`));
    return true;
  } catch (error) {
    toastError(error);
    return false;
  }
}
