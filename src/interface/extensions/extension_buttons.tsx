/*
 * Offers the changes that fit the state of one extension and hands them to the shared
 * `extensionActions`. What is shown follows from the store's list of installed extensions, so the
 * buttons change once an action has read that list back. The `running` state is shared by all
 * extensions: while it is set, the buttons of each are disabled, but only those of its subject
 * tell of progress. Removal goes through a dialog first, whose open state is local.
 */
import { useStore } from '@nanostores/react';
import { useState } from 'react';
import type { ExtensionBundle } from '../../shared/api/extension_records';
import { isCorePackage } from '../../shared/package_ids';
import { Button } from '../design/button';
import { ConfirmDialog } from '../design/confirm_dialog';
import { handFocusTo } from '../design/focus_handover';
import { daemonStatus } from '../stores/daemon_status_store';
import { extensionActions } from './extension_actions';
import { describeBundle, isBundleInstalled, isUpdatable } from './extension_bundle';
import { useExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';

interface ExtensionButtonsProps {
  bundle: ExtensionBundle;
  /**
   * Labels both the remove button and the confirming button of the dialog.
   */
  removeText: string;
  /**
   * Called after a removal that succeeded, not after one that failed or was refused.
   */
  onRemoved?(): void;
}

/** Update, install and remove, as far as the extension allows each. One of them runs at a time. */
export function ExtensionButtons({ bundle, removeText, onRemoved }: ExtensionButtonsProps) {
  const texts = useExtensionTexts();
  const [isAsking, setAsking] = useState(false);
  const { installed } = useStore(extensionsStore.state);
  const { running } = useStore(extensionActions.state);
  // Without it nobody knows what is installed, and nobody could install anything.
  const isConnected = useStore(daemonStatus)?.state === 'connected';
  const { bundleId, availableVersion = '' } = bundle;
  // The update button can stand beside the remove button, but install and remove exclude each
  // other through this value.
  const isInstalled = isBundleInstalled(bundle, installed);
  const { name } = describeBundle(bundle);
  /** Several extensions stand side by side with the same buttons. */
  const say = (text: string) => ({ 'aria-label': `${text}: ${name}`, children: text });
  /** A button that has done its work makes room for the opposite one. */
  const handFocusOn = () => handFocusTo(`remove-bundle-${bundleId}`, `install-bundle-${bundleId}`);
  // The subject has to match too, or the buttons of the other extensions would also say that they
  // are working.
  const isRunning = (action: string) => running?.action === action && running.subject === bundleId;
  return (
    <>
      {isUpdatable(bundle, installed) && (
        <Button
          size="sm"
          testid={`update-bundle-${bundleId}`}
          disabled={running !== null}
          onClick={() => extensionActions.installBundle(bundle).then(handFocusOn)}
          {...say(isRunning('install') ? texts.updating : texts.update(availableVersion))}
        />
      )}
      {!isInstalled && isConnected && (
        <Button
          size="sm"
          testid={`install-bundle-${bundleId}`}
          disabled={running !== null}
          onClick={() => extensionActions.installBundle(bundle).then(handFocusOn)}
          {...say(isRunning('install') ? texts.installing : texts.install)}
        />
      )}
      {isInstalled && !isCorePackage(bundleId) && (
        <Button
          variant="outline"
          size="sm"
          testid={`remove-bundle-${bundleId}`}
          disabled={running !== null}
          onClick={() => setAsking(true)}
          {...say(isRunning('remove') ? texts.removing : removeText)}
        />
      )}
      <ConfirmDialog
        open={isAsking}
        title={texts.removeTitle(name)}
        question={texts.removeQuestion}
        action={removeText}
        testids={{ dialog: 'remove-bundle-dialog', confirm: 'remove-bundle-confirm' }}
        onConfirm={async () => {
          // Closes before the removal starts, so that the wait shows on the remove button and not
          // in an open dialog.
          setAsking(false);
          // `removeBundle` doesn't throw on failure: it resolves to false, also when another
          // action is running, and leaves the error text in the state's `outcome`.
          if (await extensionActions.removeBundle(bundle)) onRemoved?.();
          // Runs after a failure as well, when the remove button is still there to take the focus.
          handFocusOn();
        }}
        onClose={() => setAsking(false)}
        onCloseAutoFocus={handFocusOn}
      />
    </>
  );
}
