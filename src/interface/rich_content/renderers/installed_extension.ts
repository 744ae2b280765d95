import { isCorePackage, packageKey } from '../../../shared/package_ids';
import { listInstalledExtensions } from '../../data/extension_operations';
import { onUnannouncedChange } from '../../data/unannounced_changes';
import { onPossibleChange } from '../../stores/window_news';

/** Whether the extension is installed and switched on: its page may have outlived it. */
export async function isExtensionActive(pluginId: string): Promise<boolean> {
  if (isCorePackage(pluginId)) return true;
  const installed = await listInstalledExtensions();
  return installed.some(({ id, isActive }) => packageKey(id) === packageKey(pluginId) && isActive !== false);
}

/** Tells whenever that may have changed, until the returned function is called. */
export function followExtension(pluginId: string, listener: (isActive: boolean) => void): () => void {
  let isFollowing = true;
  const look = () =>
    isExtensionActive(pluginId).then(
      (isActive) => isFollowing && listener(isActive),
      () => {}, // Nobody knows, and the next change asks again.
    );
  const removals = [onPossibleChange(look), onUnannouncedChange(look)];
  return () => {
    isFollowing = false;
    for (const remove of removals) remove();
  };
}
