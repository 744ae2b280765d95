import { useStore } from '@nanostores/react';
import type { ExtensionBundle } from '../../shared/api/extension_records';
import { Button } from '../design/button';
import { extensionActions } from './extension_actions';
import { isBundleInstalled, isUpdatable } from './extension_bundle';
import { useExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';
import { isCorePackage } from './package_ids';

interface ExtensionButtonsProps {
  bundle: ExtensionBundle;
  removeText: string;
  onRemoved?(): void;
}

/** Update, install and remove, as far as the extension allows each. One of them runs at a time. */
export function ExtensionButtons({ bundle, removeText, onRemoved }: ExtensionButtonsProps) {
  const texts = useExtensionTexts();
  const { installed } = useStore(extensionsStore.state);
  const { running } = useStore(extensionActions.state);
  const { bundleId, availableVersion = '' } = bundle;
  const isInstalled = isBundleInstalled(bundle, installed);
  const isRunning = (action: string) => running?.action === action && running.subject === bundleId;
  return (
    <>
      {isUpdatable(bundle, installed) && (
        <Button
          size="sm"
          testid={`update-bundle-${bundleId}`}
          disabled={running !== null}
          onClick={() => extensionActions.installBundle(bundle)}
        >
          {isRunning('install') ? texts.updating : texts.update(availableVersion)}
        </Button>
      )}
      {!isInstalled && (
        <Button
          size="sm"
          testid={`install-bundle-${bundleId}`}
          disabled={running !== null}
          onClick={() => extensionActions.installBundle(bundle)}
        >
          {isRunning('install') ? texts.installing : texts.install}
        </Button>
      )}
      {isInstalled && !isCorePackage(bundleId) && (
        <Button
          variant="outline"
          size="sm"
          testid={`remove-bundle-${bundleId}`}
          disabled={running !== null}
          onClick={async () => {
            if (await extensionActions.removeBundle(bundle)) onRemoved?.();
          }}
        >
          {isRunning('remove') ? texts.removing : removeText}
        </Button>
      )}
    </>
  );
}
